// Finds blocks with specks and with dither.
//
// A speck is black ink of at most 2 by 2 pixels that touches nothing beyond. Dither shows as many changes from
// pixel to pixel for the ink there is. Both are found for 64 pixels at a time; counts are kept for each byte of
// a word, that is for each block.

#include "ImgProc/despeckle_steps.h"

#include <algorithm>
#include <vector>

namespace {

// What the lines of one row of blocks have shown so far, a byte for each block.
struct BlockRow {
    explicit BlockRow(int words) : specks(words), ink(words), changes(words) {}
    std::vector<uint64_t> specks, ink, changes;
};

class NoiseFinder {
public:
    NoiseFinder(const BitmapView &map, const BitmapView &page)
        : m_map(map), m_page(page), m_rows(page.width), m_blocks(m_rows.words()), m_windows(m_rows.words() + 1),
          m_carried(m_rows.words())
    {
    }

    void run()
    {
        for (int y = 0; y < 3; ++y)
            m_rows.load(y, m_page.line(y));
        for (int y = 2; y <= m_page.height - 2; ++y) {
            m_rows.load(y + 1, m_page.line(y + 1));
            findSpecks(y);
            countChanges(y);
            if (y % 8 == 7)
                closeBlocks(y / 8, true);
        }
        if ((m_page.height - 1) % 8 != 0)
            closeBlocks((m_page.height - 2) / 8, false);
    }

private:
    // Windows of 2 by 2 pixels on lines y - 1 and y; each is held at the place of its right column.
    void findSpecks(int y)
    {
        const uint64_t *above = m_rows[y - 2], *upper = m_rows[y - 1], *lower = m_rows[y], *below = m_rows[y + 1];
        const int words = m_rows.words();
        uint64_t *__restrict windows = m_windows.data();
        for (int i = 0; i < words; ++i) {
            const uint64_t upperLeft = left_of(upper, i), lowerLeft = left_of(lower, i);
            const uint64_t beforeUpper = upper[i] >> 2 | upper[i - 1] << 62;
            const uint64_t beforeLower = lower[i] >> 2 | lower[i - 1] << 62;
            const uint64_t touching = (upperLeft & (left_of(above, i) | beforeUpper)) |
                                      (upper[i] & (above[i] | right_of(upper, i))) |
                                      (lowerLeft & (left_of(below, i) | beforeLower)) |
                                      (lower[i] & (below[i] | right_of(lower, i)));
            windows[i] = (upperLeft | upper[i] | lowerLeft | lower[i]) & ~touching;
        }
        windows[0] &= ~(uint64_t(1) << 63);
        windows[words - 1] &= m_rows.inside(words - 1);

        uint64_t *__restrict specks = m_blocks.specks.data(), *__restrict carried = m_carried.data();
        for (int i = 0; i < words; ++i) {
            const uint64_t either = windows[i] | right_of(windows, i);
            specks[i] |= carried[i] | (upper[i] & either);
            carried[i] = lower[i] & either;
        }
    }

    void countChanges(int y)
    {
        const uint64_t *up = m_rows[y - 1], *here = m_rows[y], *down = m_rows[y + 1];
        const int words = m_rows.words();
        uint64_t *__restrict ink = m_blocks.ink.data(), *__restrict changes = m_blocks.changes.data();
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
        changes[words - 1] = last + count(words - 1, m_rows.inside(words - 1));
    }

    // Marks the blocks of a row and begins the next.
    void closeBlocks(int row, bool complete)
    {
        uint8_t *marks = m_map.line(row);
        for (int x = 0; x < m_map.width; ++x) {
            const int shift = 56 - x % 8 * 8;
            if (m_blocks.specks[x / 8] >> shift & 255)
                marks[x] = BlockMarked;
            const int ink = int(m_blocks.ink[x / 8] >> shift & 255);
            const int changes = int(m_blocks.changes[x / 8] >> shift & 255);
            if (complete && x > 0 && ink < 62 && (65 - ink) / 2 + 1 < changes)
                marks[x] = 5 * ink + 1 < 3 * changes ? BlockMarked | BlockDithered : BlockMarked;
        }
        for (std::vector<uint64_t> *counts : {&m_blocks.specks, &m_blocks.ink, &m_blocks.changes})
            std::fill(counts->begin(), counts->end(), 0);
    }

    const BitmapView m_map, m_page;
    PixelRows m_rows;
    BlockRow m_blocks;
    std::vector<uint64_t> m_windows, m_carried;
};

} // namespace

void mark_noise(const BitmapView &map, const BitmapView &page)
{
    if (page.width >= 4 && page.height >= 4)
        NoiseFinder(map, page).run();
}
