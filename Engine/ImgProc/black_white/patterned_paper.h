// Paper with a pale pattern all over: the waves of certificates and cheques, squares to write on, stripes.
//
// A cell that holds nothing but the pattern is cut between it and the paper, and comes out black. Seen as a whole, the page
// tells: what is everywhere, in one shade, and far paler than the print is ground. So are the fibres of recycled paper.
#pragma once

#include <cstdint>
#include <vector>

#include "ImgProc/black_white/even_grounds.h"

struct PaperPattern {
    std::vector<uint8_t>
        thresholds;          // one for each cell, line by line, between the print and the pattern; none for other paper
    bool even = false;       // fibres have several shades, as photographs have
    bool everywhere = false; // hardly a part of the page is without it
    double shade = 0;        // share of the paper's level
};

PaperPattern find_pattern(const std::vector<CutCell> &cells, int columns);
