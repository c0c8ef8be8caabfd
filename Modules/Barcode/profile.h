// The bars of a strip as widths, measured over its whole height.
//
// A single line of pixels through a code knows its bars only to a pixel, and has its noise. So the strip is cut into a few
// bands, and each band's pixels are added up along the bars, whose slope is found first: where the bars lean, neighbouring
// lines tell where an edge lies between two pixels.
#pragma once

#include <vector>

#include "strips.h"

// White and black in turn, from white to white, in pixels.
struct Widths {
    std::vector<float> runs;
    RECT band; // on the page, with its white margins
    bool upright;
    float start = 0; // where the first run begins: x of the page when upright, else y
};

// `page` is the image that was searched or the one it was made from; `factor` leads from it to the searched one.
std::vector<Widths> measure_bars(CImage &page, float factor, const Strip &strip, const RECT &zone);
