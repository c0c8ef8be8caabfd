// A page as it was scanned. One in black and white but for a few places, such as a stamp, becomes a sharp picture of the whole
// and small ones over it; any other is one picture.
#pragma once

#include <vector>

#include "pdf_images.h"

struct Scan {
    Surface picture; // null when the image cannot be read
    std::vector<RECT> others;
};

Scan scan_of(HIMG image);
