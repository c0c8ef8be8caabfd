// Labels and their values: rows that are read across, however far the two stand apart.
//
// "Born" and a date, a year and what happened then, an item and its price. All sections of a page that share the edge at
// which their values begin are judged together, so one of a single row is found as well, and headings may stand in
// between.
#pragma once

#include <vector>

#include "DECOMP/real_pages/rows.h"

namespace decomp {

struct Context;

// The areas of such rows, from top to bottom.
std::vector<RECT> FindLabelRows(const Context &, const PageRows &);

} // namespace decomp
