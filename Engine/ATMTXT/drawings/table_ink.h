// What stands in a table and was not read.
#pragma once

#include "ATMTXT/drawings/ink_cells.h"
#include "ATMTXT/page.h"

namespace atm {

struct TableInk {
    bool isDrawing = false;    // a chart or a plan whose lines or names look like a table
    std::vector<RECT> inCells; // pictures, bars, handwriting
};

// `inch` in cells.
TableInk ink_of_table(const Zone &table, const Page &page, Cells cells, int inch);

} // namespace atm
