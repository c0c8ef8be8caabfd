// Square codes that libzxing does not see: small ones whose dots ran together, and Aztec codes beside something else.
//
// QR, Data Matrix and Aztec codes are squares of known numbers of cells, some of which are always the same. So each square
// blob is measured from its outline, and cut into each number of cells that there is; where the fixed cells are right, the
// code is drawn anew. One that still cannot be read is damaged.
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

struct Square {
    BlackWhite image; // upright, with a white margin
    uint32_t format;  // CODE_QR, CODE_DATA_MATRIX or CODE_AZTEC
    RECT place;       // of the code in the image that it was found in
};

std::vector<Square> find_squares(const BlackWhite &image, const std::vector<RECT> &blobs);
