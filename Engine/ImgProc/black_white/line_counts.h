// Black pixels of every line of an area, as 16- or 32-bit counts.
#pragma once

#include "ImgProc/pixel_rows.h"
#include "kernels.h"

template <class Count>
void count_lines(const BitmapView &pixels, const RECT &area, Count *counts)
{
    for (int y = area.top; y < area.bottom; ++y)
        *counts++ = Count(CountBlackPixels(BitCountTable, pixels.line(y), 0, area.left, 0, area.right - area.left, 1));
}
