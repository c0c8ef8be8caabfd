// A number that tells whether a page still has the pixels that it had.
#pragma once

#include "img.h"

// Of all that the eye sees: size, depth, palette, pixels. 0 when the image cannot be read.
uint64_t pixel_sum(CImage &image);
