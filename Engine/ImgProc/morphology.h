// Erosion and dilation of whole 1-bit bitmaps by a pixel's neighbours. Beyond the edges all is white.
#ifndef MORPHOLOGY_H
#define MORPHOLOGY_H

#include "pixel_rows.h"

enum class Neighbours { Four, Eight };

void erode(const Bitmap &page, Neighbours neighbours);
void dilate(const Bitmap &page, Neighbours neighbours);

#endif
