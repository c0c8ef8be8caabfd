// The last lines of a 1-bit image as 64-bit words, for filters that look at a pixel's neighbours.
//
// The leftmost pixel is the highest bit of the first word, so that a whole word of pixels meets its left or right
// neighbours by one shift. What lies beyond the line is white. Four lines are kept; line y takes the place of
// line y - 4.
#pragma once

#include <cstdint>
#include <vector>

#include "bit_words.h"
#include "qvkit/kernels.h"
#include "rects.h"

// A plain bitmap; the stride is negative when the first line lies last in memory.
struct BitmapView {
    uint8_t *bits = nullptr;
    int width = 0, height = 0;
    std::ptrdiff_t stride = 0;

    uint8_t *line(int y) const { return bits + y * stride; }
};

// Of a 1-bit bitmap, in an area that lies on it.
inline int64_t black_pixels(const BitmapView &page, const RECT &area)
{
    return CountBlackPixels(BitCountTable, page.bits, int32_t(page.stride), area.left, area.top, Width(area),
                            Height(area));
}

// Black among the outermost pixels: all around white print, and little around the fattest black letters.
inline int64_t black_sides(const BitmapView &pixels, const RECT &r)
{
    return black_pixels(pixels, {r.left, r.top, r.right, r.top + 1}) +
           black_pixels(pixels, {r.left, r.bottom - 1, r.right, r.bottom}) +
           black_pixels(pixels, {r.left, r.top, r.left + 1, r.bottom}) +
           black_pixels(pixels, {r.right - 1, r.top, r.right, r.bottom});
}

// What lies beside the bitmap is left out.
inline void blacken(const BitmapView &page, const RECT &area)
{
    const RECT r = Intersect(area, {0, 0, page.width, page.height});
    for (int y = r.top; y < r.bottom; ++y)
        for (int x = r.left; x < r.right; ++x)
            page.line(y)[x / 8] |= uint8_t(0x80 >> x % 8);
}

class PixelRows {
public:
    static constexpr int KEPT = 4;

    explicit PixelRows(int width)
        : width_(width), words_((width + 63) / 64), pitch_(words_ + 2), data_(size_t(pitch_) * KEPT)
    {
    }

    uint64_t *operator[](int y) { return data_.data() + (y & (KEPT - 1)) * pitch_ + 1; }
    int words() const { return words_; }
    // The pixels of word i that lie inside the line.
    uint64_t inside(int i) const { return i + 1 < words_ || width_ % 64 == 0 ? ~uint64_t(0) : first_bits(width_ % 64); }

    void load(int y, const uint8_t *line)
    {
        uint64_t *row = (*this)[y];
        const int bytes = (width_ + 7) / 8, whole = bytes / 8;
        for (int i = 0; i < whole; ++i)
            row[i] = load_word(line + 8 * i);
        if (bytes % 8)
            row[whole] = load_word(line + 8 * whole, bytes % 8);
        row[words_ - 1] &= inside(words_ - 1);
        row[words_] = 0;
    }

    void store(int y, uint8_t *line)
    {
        const uint64_t *row = (*this)[y];
        const int bytes = (width_ + 7) / 8, whole = bytes / 8;
        for (int i = 0; i < whole; ++i)
            store_word(line + 8 * i, row[i]);
        if (bytes % 8)
            store_word(line + 8 * whole, row[whole], bytes % 8);
    }

    void fill(int y, uint64_t pixels)
    {
        uint64_t *row = (*this)[y];
        for (int i = 0; i < words_; ++i)
            row[i] = pixels & inside(i);
        row[words_] = 0;
    }

    // The pixel right of the line repeats its last one.
    void repeat_last(int y)
    {
        uint64_t *row = (*this)[y];
        const uint64_t last = row[(width_ - 1) / 64] >> (63 - (width_ - 1) % 64) & 1;
        row[width_ / 64] |= last << (63 - width_ % 64);
    }

private:
    int width_, words_, pitch_;
    std::vector<uint64_t> data_; // a white word before and after each row
};
