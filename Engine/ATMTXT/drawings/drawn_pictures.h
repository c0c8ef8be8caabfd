// Charts, plans and maps among the pictures of a page: few shades with paper between them, where photographs have many and none.
#pragma once

#include "ATMTXT/pixels.h"

namespace atm {

class DrawnPictures {
public:
    DrawnPictures(CImage &image, int resolution);

    bool is_drawn(const RECT &picture) const;

    // The rectangle, and the areas in other shades than the paper that go on at its sides: slices and bars that are too pale to be
    // seen in black and white.
    RECT with_pale_parts(RECT drawing) const;

private:
    bool goes_on(const RECT &strip) const;

    const Pixels pixels_;
    const RECT all_;
    const int resolution_;
    int paper_ = 0; // its shade
};

} // namespace atm
