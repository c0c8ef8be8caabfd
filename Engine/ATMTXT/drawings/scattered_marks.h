// The marks of a chart of dots. Nothing may join them, and many were read as letters or as a table.
#pragma once

#include "ATMTXT/drawings/ink_cells.h"
#include "ATMTXT/page.h"

namespace atm {

// Around marks of one size that stand in no rows, of a page with all its ink. Cells.
std::vector<RECT> find_scattered_marks(Cells cells, CImage &bits, const Page &page, int inch);

} // namespace atm
