// From dots to Braille cells.
//
// All cells of a zone lie on one grid: dots at a fixed distance, cells at another. Both are measured, so the print may have
// any size. Where the other side of the paper shows through, its dots are smaller, and are left out.
#pragma once

#include "zone_reader.h"

namespace braille {

struct Cell {
    uint8_t dots; // bit 0 is dot 1; 0 an empty cell
    zones::Place place;
};
using CellLine = std::vector<Cell>; // without empty cells at its ends

std::vector<CellLine> find_cells(const zones::Zone &zone);

} // namespace braille
