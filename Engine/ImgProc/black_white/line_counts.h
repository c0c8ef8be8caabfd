// Black pixels of every line of an area, as 16- or 32-bit counts.
#pragma once

#include "IMG/pixel_rows.h"

template <class Count>
void count_lines(const BitmapView &pixels, const RECT &area, Count *counts)
{
    for (int y = area.top; y < area.bottom; ++y)
        *counts++ = Count(black_pixels(pixels, {area.left, y, area.right, y + 1}));
}
