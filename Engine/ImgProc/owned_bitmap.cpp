// Transposing works on squares of 64 by 64 pixels: their halves change places, then the halves of the quarters, and so
// on.

#include "ImgProc/owned_bitmap.h"

#include <algorithm>

OwnedBitmap::OwnedBitmap(int width, int height, int bitsPerLine)
    : BitmapView{nullptr, width, height, (bitsPerLine + 63) / 64 * 8}, bytes_(size_t(stride) * size_t(height) + 8)
{
    bits = bytes_.data();
}

namespace {

void transpose_square(uint64_t rows[64])
{
    uint64_t right = 0xFFFFFFFF; // the right half of every block of the current size
    for (int half = 32; half; half /= 2, right ^= right << half)
        for (int y = 0; y < 64; y = (y + half + 1) & ~half) {
            const uint64_t moved = (rows[y] ^ rows[y + half] >> half) & right;
            rows[y] ^= moved;
            rows[y + half] ^= moved << half;
        }
}

} // namespace

OwnedBitmap transpose(const BitmapView &from)
{
    OwnedBitmap turned(from.height, from.width, from.height);
    transpose(from, turned);
    return turned;
}

void transpose(const BitmapView &from, const OwnedBitmap &to)
{
    const int bytes = (from.width + 7) / 8;
    uint64_t square[64];
    for (int top = 0; top < from.height; top += 64)
        for (int left = 0; left < from.width; left += 64) {
            const int lines = std::min(64, from.height - top), columns = std::min(64, from.width - left);
            for (int y = 0; y < lines; ++y)
                square[y] = load_word(from.line(top + y) + left / 8, bytes - left / 8);
            std::fill(square + lines, square + 64, 0);
            transpose_square(square);
            for (int x = 0; x < columns; ++x)
                store_word(to.line(left + x) + top / 8, square[x]);
        }
}
