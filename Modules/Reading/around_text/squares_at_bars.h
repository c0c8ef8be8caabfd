// Thin squares that a black bar covers in part, as on forms where something was blacked out.
//
// What is left of a square hangs on the bar, so that both are one blob.
#pragma once

#include "lines/ink.h"

namespace reading {

struct SquareAtBar {
    Box frame; // the whole square, the hidden part with it
    Box bar;   // with its frayed edges
};

// `thick`: pixels, what the sides of a bar and of a square have at least.
std::vector<SquareAtBar> find_squares_at_bar(const Ink &ink, const Blob &blob, int thick);

// The runs of a blob, without what lies in a box.
std::vector<Run> runs_outside(std::span<const Run> runs, const Box &box);

} // namespace reading
