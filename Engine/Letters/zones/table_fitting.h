// A new table among the zones that are there.
#pragma once

#include "Letters/zones/zone_groups.h"

namespace letters {

// Cuts the text zones around a table and adds it as the last zone; letters follow. False, and nothing is changed, when
// text beside the table belongs to its rows, or a zone would fall to pieces.
bool fit_table(CImage &, CZone &table);

} // namespace letters
