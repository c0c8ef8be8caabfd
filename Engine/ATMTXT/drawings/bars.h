// Bars of charts: nothing may join them but the line that they stand on, and some were read as letters.
#pragma once

#include "ATMTXT/drawings/ink_cells.h"
#include "ATMTXT/page.h"

namespace atm {

// The letters of a page; those that are bars have no size.
std::vector<LETTER> without_bars(CImage &image, CImage &bits, const Page &page);

// Strokes side by side on one line, equally thick and not equally long, become one. `inch` in cells.
std::vector<Stroke> with_joined_bars(std::vector<Stroke> strokes, int inch);

} // namespace atm
