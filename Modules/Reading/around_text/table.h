// Tables: their ruling lines, and their text column by column.
//
// A cell's text is read with the cells above and below it, as the text of a narrow column, so that nothing beside it
// mixes in. Afterwards the lines that stand side by side are one line again.
#pragma once

#include "lines/ink.h"
#include "print/zones.h"

namespace reading {

// Takes the ruling lines between the cells from the page, and dark grounds; answers where the lines were.
std::vector<Box> clean_cells(Bitmap &page, const std::vector<TableCell> &cells, int resolution);

// The ink of each column, from left to right, without what is left of ruling lines. A cell that is wider than those
// around it is a column of its own. Each piece of ink lies in one column only, that of the nearest cell.
std::vector<Ink> share_ink(const Ink &ink, const std::vector<TableCell> &cells, int resolution);

// Lines of all columns, from top to bottom; those at the same height become one.
std::vector<ReadLine> join_columns(std::vector<ReadLine> lines);

} // namespace reading
