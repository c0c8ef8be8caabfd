// A 1-bit or deeper bitmap that lives by itself, and one with rows and columns exchanged, so that vertical things can
// be searched like horizontal ones.
#pragma once

#include <vector>

#include "IMG/pixel_rows.h"

// Its first line comes first, and lines fill whole words.
class OwnedBitmap : public BitmapView {
public:
    OwnedBitmap(int width, int height, int bitsPerLine);
    OwnedBitmap(const OwnedBitmap &other) : BitmapView(other), bytes_(other.bytes_) { bits = bytes_.data(); }
    OwnedBitmap(OwnedBitmap &&) = default;

private:
    std::vector<uint8_t> bytes_;
};

// Pixel (x, y) of the new 1-bit bitmap is pixel (y, x) of the old one.
OwnedBitmap transpose(const BitmapView &from);
void transpose(const BitmapView &from, const OwnedBitmap &to);
