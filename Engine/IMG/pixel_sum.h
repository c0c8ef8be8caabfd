// A number that tells whether a page still has the pixels that it had.
#pragma once

#include "img.h"

// Of all that the eye sees: size, depth, palette, pixels. 0 when the image cannot be read. Pixels that jobs share with a page
// stay as they are, and are summed up once.
uint64_t pixel_sum(CImage &image);
