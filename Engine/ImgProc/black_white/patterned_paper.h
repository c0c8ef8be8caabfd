// Paper with a pale pattern all over: the waves of certificates and cheques, squares to write on, stripes.
//
// A cell that holds nothing but the pattern is cut between it and the paper, and comes out black. Seen as a whole, the page
// tells: what is everywhere, in one shade, and far paler than the print is ground.
#pragma once

#include <cstdint>
#include <vector>

#include "ImgProc/black_white/even_grounds.h"

// One for each cell, line by line, between the print and the pattern. Empty for other paper.
std::vector<uint8_t> thresholds_below_pattern(const std::vector<CutCell> &cells, int columns);
