// Finds blocks with specks and with dither.
//
// A speck is black ink of at most 2 by 2 pixels that touches nothing beyond. Dither shows as many changes from
// pixel to pixel for the ink there is. Both are found for 64 pixels at a time; counts are kept for each byte of
// a word, that is for each block.

#include <algorithm>
#include <vector>

#include "ImgProc/cleaning/despeckle_steps.h"

namespace {

// What the lines of one row of blocks have shown so far, a byte for each block.
struct BlockRow {
    explicit BlockRow(int words) : specks(words), ink(words), changes(words) {}
    std::vector<uint64_t> specks, ink, changes;
};

class NoiseFinder {
public:
    NoiseFinder(const BitmapView &map, const BitmapView &page)
        : map_(map), page_(page), rows_(page.width), blocks_(rows_.words()), windows_(rows_.words() + 1),
          carried_(rows_.words())
    {
    }

    void run()
    {
        for (int y = 0; y < 3; ++y)
            rows_.load(y, page_.line(y));
        for (int y = 2; y <= page_.height - 2; ++y) {
            rows_.load(y + 1, page_.line(y + 1));
            find_specks(y);
            count_changes(y);
            if (y % 8 == 7)
                close_blocks(y / 8, true);
        }
        if ((page_.height - 1) % 8 != 0)
            close_blocks((page_.height - 2) / 8, false);
    }

private:
    // Windows of 2 by 2 pixels on lines y - 1 and y; each is held at the place of its right column.
    void find_specks(int y)
    {
        const uint64_t *above = rows_[y - 2], *upper = rows_[y - 1], *lower = rows_[y], *below = rows_[y + 1];
        const int words = rows_.words();
        uint64_t *__restrict windows = windows_.data();
        for (int i = 0; i < words; ++i) {
            const uint64_t upperLeft = left_of(upper, i), lowerLeft = left_of(lower, i);
            const uint64_t beforeUpper = left_of(upper, i, 2);
            const uint64_t beforeLower = left_of(lower, i, 2);
            const uint64_t touching =
                (upperLeft & (left_of(above, i) | beforeUpper)) | (upper[i] & (above[i] | right_of(upper, i))) |
                (lowerLeft & (left_of(below, i) | beforeLower)) | (lower[i] & (below[i] | right_of(lower, i)));
            windows[i] = (upperLeft | upper[i] | lowerLeft | lower[i]) & ~touching;
        }
        windows[0] &= ~(uint64_t(1) << 63);
        windows[words - 1] &= rows_.inside(words - 1);

        uint64_t *__restrict specks = blocks_.specks.data(), *__restrict carried = carried_.data();
        for (int i = 0; i < words; ++i) {
            const uint64_t either = windows[i] | right_of(windows, i);
            specks[i] |= carried[i] | (upper[i] & either);
            carried[i] = lower[i] & either;
        }
    }

    void count_changes(int y)
    {
        const uint64_t *up = rows_[y - 1], *here = rows_[y], *down = rows_[y + 1];
        const int words = rows_.words();
        uint64_t *__restrict ink = blocks_.ink.data(), *__restrict changes = blocks_.changes.data();
        const uint64_t last = changes[words - 1];
        auto count = [&](int i, uint64_t inside) {
            const uint64_t across = (here[i] ^ left_of(here, i)) & (here[i] ^ right_of(here, i)) & inside;
            const uint64_t along = (here[i] ^ up[i]) & (here[i] ^ down[i]);
            return bits_in_bytes(across) + bits_in_bytes(along);
        };
        for (int i = 0; i < words; ++i) {
            ink[i] += bits_in_bytes(here[i]);
            changes[i] += count(i, ~uint64_t(0));
        }
        changes[words - 1] = last + count(words - 1, rows_.inside(words - 1));
    }

    // Marks the blocks of a row and begins the next.
    void close_blocks(int row, bool complete)
    {
        uint8_t *marks = map_.line(row);
        for (int x = 0; x < map_.width; ++x) {
            const int shift = 56 - x % 8 * 8;
            if (blocks_.specks[x / 8] >> shift & 255)
                marks[x] = BlockMarked;
            const int ink = int(blocks_.ink[x / 8] >> shift & 255);
            const int changes = int(blocks_.changes[x / 8] >> shift & 255);
            if (complete && x > 0 && ink < 62 && (65 - ink) / 2 + 1 < changes)
                marks[x] = 5 * ink + 1 < 3 * changes ? BlockMarked | BlockDithered : BlockMarked;
        }
        for (std::vector<uint64_t> *counts : {&blocks_.specks, &blocks_.ink, &blocks_.changes})
            std::fill(counts->begin(), counts->end(), 0);
    }

    const BitmapView map_, page_;
    PixelRows rows_;
    BlockRow blocks_;
    std::vector<uint64_t> windows_, carried_;
};

} // namespace

void mark_noise(const BitmapView &map, const BitmapView &page)
{
    if (page.width >= 4 && page.height >= 4)
        NoiseFinder(map, page).run();
}
