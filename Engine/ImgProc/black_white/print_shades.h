// How light print is beside its paper, in each cell of a page.
#pragma once

#include <cstdint>
#include <vector>

#include "ImgProc/black_white/even_grounds.h"

constexpr double PALE_PRINT = 0.6; // shares of the paper's level: ink is darker

// Its level: that of most cells.
int usual_paper(const std::vector<CutCell> &cells);

// As a share of the paper's level.
double shade(const CellRating &cell);

// One threshold for each cell, at this share of its paper's level. Dark panels keep theirs: they have white print.
std::vector<uint8_t> thresholds_at(double share, const std::vector<CutCell> &cells);

// Half a line of it, and more.
bool has_pale_print(const std::vector<CutCell> &cells);
