// Erosion and dilation of whole 1-bit bitmaps by a pixel's neighbours. Beyond the edges all is white.
#pragma once

#include "IMG/pixel_rows.h"

enum class Neighbours { Four, Eight };

void erode(const BitmapView &page, Neighbours neighbours);
void dilate(const BitmapView &page, Neighbours neighbours);
