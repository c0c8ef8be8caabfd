// Frames around words and numbers: links, buttons, the name of a key.
//
// Their sides would be read as brackets and strokes, and their letters as one with them.
#pragma once

#include "lines/ink.h"

namespace reading {

// Takes frames around what is no higher than a line of text out of the ink, and answers where their strokes were.
std::vector<Box> take_out_frames(Ink &ink);

// Takes the dashed sides of coupons and tickets out, and dotted ones of cells, which would be read as strokes and colons, and
// answers where their dashes were.
std::vector<Box> take_out_dashed_sides(Ink &ink);

} // namespace reading
