// Column bands: vertical stacks of working blocks that share a free span of the page.
//
// A band is a record in the upper region of the block table:
//   rect          around its members
//   inner         left and right: the free span that all members share; top and bottom as rect, until bands are paired
//   seq, link2    its first member and their number
//   type          BAND; COLUMN or SPANNING when a member is
//   active        GRIDDED when a member is
// A member's seq is the next member, -1 at the end, and its link2 is the band.
#pragma once

#include <vector>

#include "DECOMP/page/page.h"

namespace decomp {

std::vector<int> BandMembers(const Context &, const Block &band); // from top to bottom
// Blocks made of the same rows: each takes what stands beside it and becomes `type`, or a table when one of them is.
// The blocks that are left are the members of the band. True when any took another.
bool MergeRows(Context &, int band, std::vector<int> blocks, char type);

} // namespace decomp
