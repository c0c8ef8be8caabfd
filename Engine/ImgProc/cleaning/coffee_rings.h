// A cup leaves a ring on paper, paler than print and far wider than its strokes. On a black-and-white page it would be black, and
// so would the letters in it.
//
// The sheet is looked at in cells, whose lightest pixels are paper or stain: print hides neither. What is darker paper along a
// circle is a ring.
#pragma once

#include <vector>

#include "ImgProc/cleaning/sheet.h"

// Cells of a sheet, as many to an inch in both directions.
struct CellGrid {
    static constexpr int PER_INCH = 20;

    int size; // pixels
    int across, down;
    std::vector<uint8_t> lightest, darkest;

    explicit CellGrid(const Sheet &sheet);
    size_t at(int x, int y) const { return size_t(y) * size_t(across) + size_t(x); }
};

// The cells on the whole circle of each ring, or arc of one, that runs through print.
std::vector<std::vector<POINT>> find_rings(const CellGrid &cells);
