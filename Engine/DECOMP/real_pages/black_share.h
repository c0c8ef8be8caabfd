// How much of an area of the page is black, from 0 to 1. What lies beside the page does not count.
#pragma once

#include "DECOMP/context.h"
#include "img.h"
#include "imgproc.h"
#include "rects.h"

namespace decomp {

inline double BlackShare(const Context &c, const RECT &area)
{
    const RECT r = Intersect(area, c.image->Bounds());
    uint32_t levels[256] = {};
    return !Empty(r) && ImageHistogram(c.image, &r, levels) ? double(levels[1]) / double(Area(r)) : 0;
}

} // namespace decomp
