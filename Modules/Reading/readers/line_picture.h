// A text line as the networks want to see it: level, at their height, its ink at -127 and its paper at 127.
#pragma once

#include "lines/line_shape.h"
#include "network.h"

struct Pix;

namespace reading {

struct SeenLine {
    Grid pixels;
    float left, scale; // the page's x of a column: left + scale * column
    int top, bottom;   // on the page
};

// That part of a grey picture, all in its own pixels. What reaches beyond the picture is white.
SeenLine see_part(Pix *picture, const Box &part, int height);

// `larger` is the size of the picture against the page, whose point (left, top) is its first pixel. Words that stand far
// apart come one by one: the networks know no wide white paper.
std::vector<SeenLine> see_line(Pix *picture, int left, int top, float larger, const LineShape &shape, int height);

} // namespace reading
