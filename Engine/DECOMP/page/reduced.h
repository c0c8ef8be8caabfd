// Operations on reduced bitmaps: building them, testing, clearing and widening parts of them.
//
// One reduced pixel stands for 4 by 4 page pixels (4 by 2 on fax pages) and is set when any of them is black.
// Rectangles are clipped to the bitmap, except where rows are handed over as they lie.
#pragma once

#include "DECOMP/page/context.h"

namespace decomp {

// The page as a reduced bitmap, four page pixels across and reduceY down for each of its own.
ReducedBitmap ReducePage(const uint8_t *page, int bytesPerLine, int pageWidth, int pageHeight, int reduceY);

bool AnyInk(const ReducedBitmap &, const RECT &);
int CountInk(const ReducedBitmap &, const RECT &);
// The first column of the rectangle that has ink, and the one behind the last. Without any, its right side and its left one.
int FirstInk(const ReducedBitmap &, const RECT &);
int LastInk(const ReducedBitmap &, const RECT &);
void ClearRect(ReducedBitmap &, const RECT &);
void FillRect(ReducedBitmap &, const RECT &);

// Every set pixel spreads to its four neighbours.
ReducedBitmap DilateCross(const ReducedBitmap &);
// Without what is thinner than 2 * `half` + 1 pixels.
ReducedBitmap Opened(const ReducedBitmap &, int half);

inline RECT ToPage(const Context &c, const RECT &r)
{
    return {r.left * c.reduceX, r.top * c.reduceY, r.right * c.reduceX, r.bottom * c.reduceY};
}

// All reduced pixels that a rectangle of the page touches.
inline RECT ToReduced(const Context &c, const RECT &r)
{
    return {r.left / c.reduceX, r.top / c.reduceY, (r.right + c.reduceX - 1) / c.reduceX,
            (r.bottom + c.reduceY - 1) / c.reduceY};
}

} // namespace decomp
