// Tinted sheets, coloured panels and bars: even grounds that are no white paper.
//
// Local thresholds know nothing of a cell without print but what its neighbours tell. So a part of such a ground may turn
// black and another white, and lie over the print like a picture. Seen as a whole, the print on it says which is right.
#pragma once

#include <cstdint>
#include <vector>

#include "ImgProc/black_white/cell_rating.h"

struct CutCell {
    CellRating rated;
    int threshold; // that it was cut at
};

// One for each cell, line by line; 0 where its own is right. Empty when all are.
std::vector<uint8_t> thresholds_on_grounds(const std::vector<CutCell> &cells, int columns);
