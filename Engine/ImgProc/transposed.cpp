// Works on squares of 64 by 64 pixels: their halves change places, then the halves of the quarters, and so on.

#include "transposed.h"

#include <algorithm>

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

Transposed::Transposed(const BitmapView &page)
{
    const int words = (page.height + 63) / 64, bytes = (page.width + 7) / 8;
    m_words.resize(size_t(words) * ((page.width + 63) / 64 * 64));
    uint64_t square[64];
    for (int top = 0; top < page.height; top += 64)
        for (int left = 0; left < page.width; left += 64) {
            const int lines = std::min(64, page.height - top);
            for (int y = 0; y < lines; ++y)
                square[y] = load_pixels(page.line(top + y) + left / 8, bytes - left / 8);
            std::fill(square + lines, square + 64, 0);
            transpose_square(square);
            for (int x = 0; x < 64; ++x)
                store_pixels(reinterpret_cast<uint8_t *>(&m_words[size_t(left + x) * words + top / 64]), square[x]);
        }
    m_pixels = {reinterpret_cast<uint8_t *>(m_words.data()), page.height, page.width, std::ptrdiff_t(words) * 8};
}
