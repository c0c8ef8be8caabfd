// Cameras and scanners that sharpen their pictures draw a rim around print that is lighter than its paper. On grey paper the rim
// would pass for the paper, and the paper for a watermark, or for a tint with white print.
#pragma once

#include "img.h"

bool has_halos(CImage *page); // of 8 or 24 bits
void clear_halos(CImage &greys);
