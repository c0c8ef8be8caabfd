// Aztec codes that libzxing does not see: small ones whose dots ran together, and those that lie beside something else.
//
// An Aztec code is a square of known numbers of cells around rings that are always the same. So each square blob is measured
// from its outline, and cut into each number of cells that there is; where the rings are right, the cells are drawn anew.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "zovtypes.h"

struct BlackWhite {
    std::vector<uint8_t> pixels; // 0 black, 255 white
    int width = 0, height = 0;
    bool is_black(int x, int y) const { return pixels[size_t(y) * size_t(width) + size_t(x)] == 0; }
};

struct Redrawn {
    BlackWhite image; // upright, with a white margin
    RECT place;       // of the code in the image that it was found in
};

std::vector<Redrawn> redraw_aztec(const BlackWhite &image, const std::vector<RECT> &blobs);
