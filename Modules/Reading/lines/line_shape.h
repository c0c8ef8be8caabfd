// Where a text line runs, and how large its letters are: told from its blobs, before anything is read.
#pragma once

#include "lines/lines.h"

namespace reading {

struct LineShape {
    float slope = 0, offset = 0; // the baseline, at x: offset + slope * x
    float capital = 0;           // height of a capital
    float top = 0, bottom = 0;   // of all ink, from the baseline; up is negative

    float baseline(float x) const { return offset + slope * x; }
};

// One shape for each line. Lines that show a single height of letters are compared with the others.
std::vector<LineShape> measure_lines(const Ink &ink, std::span<const TextLine> lines);

// Of a letter that stands alone.
LineShape measure_capital(const Box &letter);

} // namespace reading
