// Colour images with a palette of their own.
#pragma once

#include "img.h"

// Makes an 8-bit image of a 24-bit one. Up to 256 colours stay exactly what they are; more are reduced. Answers the
// number of colours, 0 for a failure.
int32_t reduce_to_palette(CImage &out, CImage &image);
