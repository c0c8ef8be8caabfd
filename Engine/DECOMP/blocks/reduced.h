// Operations on reduced bitmaps: building them, testing, clearing and widening parts of them.
//
// One reduced pixel stands for 4 by 4 page pixels (4 by 2 on fax pages) and is set when any of them is black.
// Rectangles are clipped to the bitmap, except where rows are handed over as they lie.
#pragma once

#include "DECOMP/context.h"

namespace decomp {

// The page as a reduced bitmap, four page pixels across and reduceY down for each of its own.
ReducedBitmap ReducePage(const uint8_t *page, int bytesPerLine, int pageWidth, int pageHeight, int reduceY);

bool AnyInk(const ReducedBitmap &, const RECT &);
int CountInk(const ReducedBitmap &, const RECT &);
void ClearRect(ReducedBitmap &, const RECT &);
void FillRect(ReducedBitmap &, const RECT &);
// Adds (keeps only) the pixels that other has inside the rectangle.

// Every set pixel spreads to its four neighbours.
ReducedBitmap DilateCross(const ReducedBitmap &);

} // namespace decomp
