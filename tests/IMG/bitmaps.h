// Plain 1-bit bitmaps for the tests of the kernels, and the way to Leptonica, which knows the right answers.
//
// Lines have no spare bytes, so that a sanitizer sees a kernel that reads behind the last pixel.
#pragma once

#include <cstdint>
#include <leptonica/allheaders.h>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "zovtypes.h"

struct PixDeleter {
    void operator()(Pix *pix) const { pixDestroy(&pix); }
};
using PixPtr = std::unique_ptr<Pix, PixDeleter>;

struct Bitmap {
    int width, height, stride;
    std::vector<uint8_t> bits;

    Bitmap(int width, int height, int depth = 1)
        : width(width), height(height), stride((width * depth + 7) / 8), bits(size_t(stride) * height)
    {
    }

    // Drawn with 'X' or '#' for black.
    explicit Bitmap(const std::vector<std::string> &rows) : Bitmap(int(rows[0].size()), int(rows.size()))
    {
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
                if (rows[y][x] != '.' && rows[y][x] != ' ')
                    set(x, y);
    }

    uint8_t *line(int y) { return bits.data() + size_t(y) * stride; }
    const uint8_t *line(int y) const { return bits.data() + size_t(y) * stride; }
    bool black(int x, int y) const { return line(y)[x >> 3] >> (7 - (x & 7)) & 1; }
    void set(int x, int y) { line(y)[x >> 3] |= uint8_t(0x80 >> (x & 7)); }
    RECT all() const { return {0, 0, width, height}; }
};

// A page of noise: `share` of the pixels are black; the bits behind the last pixel of a line are noise too.
inline Bitmap noise(std::mt19937 &random, int width, int height, double share)
{
    Bitmap bitmap(width, height);
    std::bernoulli_distribution black(share);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < bitmap.stride * 8; x++)
            if (black(random))
                bitmap.set(x, y);
    return bitmap;
}

// Leptonica keeps lines as words with the leftmost pixel in the highest bit.
inline PixPtr to_pix(const Bitmap &bitmap, int depth = 1)
{
    PixPtr pix(pixCreate(bitmap.width, bitmap.height, depth));
    for (int y = 0; y < bitmap.height; y++) {
        l_uint32 *line = pixGetData(pix.get()) + size_t(y) * pixGetWpl(pix.get());
        for (int i = 0; i < bitmap.stride; i++)
            SET_DATA_BYTE(line, i, bitmap.line(y)[i]);
    }
    pixSetPadBits(pix.get(), 0);
    return pix;
}

inline Bitmap from_pix(Pix *pix)
{
    Bitmap bitmap(pixGetWidth(pix), pixGetHeight(pix), pixGetDepth(pix));
    for (int y = 0; y < bitmap.height; y++) {
        l_uint32 *line = pixGetData(pix) + size_t(y) * pixGetWpl(pix);
        for (int i = 0; i < bitmap.stride; i++)
            bitmap.line(y)[i] = GET_DATA_BYTE(line, i);
    }
    return bitmap;
}
