// Text set side by side in one block: two addresses, the authors of a paper, notices, the columns of an index.
//
// The same picture, words in columns, is a table when the right column answers the left one line by line: names and
// prices, dates and what happened. What the columns look like tells the two apart.
#pragma once

#include <vector>

#include "DECOMP/context.h"

namespace decomp {

// The parts of a text block, or of a table without ruling lines, in reading order. None when it is to be read line by
// line, or has no columns at all.
std::vector<RECT> PartsSideBySide(const Context &, const Block &);
std::vector<RECT> ColumnsSideBySide(const Context &, const Block &); // however far apart two of them stand

} // namespace decomp
