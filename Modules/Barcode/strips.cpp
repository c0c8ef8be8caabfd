/*
 * Counts colour changes in small tiles of the zone and turns groups of bar-like tiles into
 * rectangles. The constructor walks through the lines once; strips() then only judges the counts,
 * once for each direction, joins passing tiles by a flood fill and drops short groups. The zone
 * must not be empty and must lie within the page, since its bytes are copied straight from the
 * page's lines.
 */
#include "strips.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "bit_words.h"

namespace {

constexpr int WORD = 64;

struct Tile {
    uint32_t across = 0, along = 0; // edges that a line through the tile, and a column, meets
};

class Tiles {
public:
    Tiles(const CImage &page, const RECT &zone)
        : zone_(zone), side_(page.XRes() >= 400   ? 64
                             : page.XRes() >= 200 ? 32
                                                  : 16),
          columns_((zone.right - zone.left / 8 * 8 + side_ - 1) / side_),
          rows_((zone.bottom - zone.top + side_ - 1) / side_), tiles_(size_t(columns_) * size_t(rows_))
    {
        count(page);
    }

    // Tiles that hang together, as rectangles of the page.
    std::vector<Strip> strips(bool upright)
    {
        std::vector<Strip> found;
        // Tiles that passed and are in no group yet. No tile passes for both directions, since
        // each count would have to be at most 0.4 of the other.
        std::vector<char> open(tiles_.size());
        for (size_t i = 0; i < tiles_.size(); ++i)
            open[i] = has_bars(tiles_[i], upright);
        for (int row = 0; row < rows_; ++row)
            for (int column = 0; column < columns_; ++column)
                if (open[index(column, row)]) {
                    const RECT tiles = take(open, column, row, upright);
                    if (is_large(tiles, upright))
                        found.push_back({on_page(tiles), upright});
                }
        return found;
    }

private:
    size_t index(int column, int row) const { return size_t(row) * size_t(columns_) + size_t(column); }

    // Bits outside the zone are white.
    void read_line(const CImage &page, int y, std::vector<uint64_t> &words) const
    {
        // The copy starts at a whole byte, so up to seven pixels left of the zone come along and
        // are masked: with left 13, first is 1 and the top 5 bits of that byte are cleared.
        const int first = zone_.left / 8, bytes = (zone_.right + 7) / 8 - first;
        auto *copy = reinterpret_cast<uint8_t *>(words.data());
        words.back() = 0; // the only one that may not be filled
        std::memcpy(copy, page.GetLineAddress(y) + first, size_t(bytes));
        copy[0] &= uint8_t(0xFF >> zone_.left % 8);
        if (zone_.right % 8)
            copy[bytes - 1] &= uint8_t(0xFF00 >> zone_.right % 8);
        for (uint64_t &word : words)
            word = first_bit_highest(word);
    }

    void count(const CImage &page)
    {
        std::vector<uint64_t> words(size_t(columns_ * side_ + WORD - 1) / WORD), above = words;
        // The first line is compared with itself, so the zone's upper border makes no edges.
        read_line(page, zone_.top, above);
        const int parts = WORD / side_;
        for (int y = zone_.top; y < zone_.bottom; ++y) {
            read_line(page, y, words);
            Tile *const row = &tiles_[index(0, (y - zone_.top) / side_)];
            uint64_t before = 0;
            for (size_t i = 0; i < words.size(); ++i) {
                // Each pixel against its left neighbour and the one above; before carries the last
                // pixel of the previous word over the word border.
                const uint64_t across = words[i] ^ (words[i] >> 1 | before << 63), along = words[i] ^ above[i];
                before = words[i];
                if (!(across | along))
                    continue;
                for (int part = 0; part < parts && int(i) * parts + part < columns_; ++part) {
                    // The two shifts leave just the bits of one tile: with side_ 16, part 1 goes
                    // up by 16 and down by 48.
                    const int shift = part * side_, rest = WORD - side_;
                    row[int(i) * parts + part].across += uint32_t(std::popcount(across << shift >> rest));
                    row[int(i) * parts + part].along += uint32_t(std::popcount(along << shift >> rest));
                }
            }
            std::swap(above, words);
        }
    }

    // At least three edges in four lines. Bars that lean by ten degrees have a sixth of their edges along them; noise
    // adds some.
    bool has_bars(const Tile &tile, bool upright) const
    {
        // With tiles of 32 pixels, 24 edges across are enough, and then at most 9 along. For lying
        // bars the counts swap roles.
        const uint32_t across = upright ? tile.across : tile.along, along = upright ? tile.along : tile.across;
        return 4 * int(across) >= 3 * side_ && 10 * along <= 4 * across;
    }

    // A wide gap may hide one tile between bars.
    RECT take(std::vector<char> &open, int column, int row, bool upright) const
    {
        const int reachX = upright ? 2 : 1, reachY = upright ? 1 : 2;
        RECT all{column, row, column + 1, row + 1};
        std::vector<POINT> todo{{column, row}};
        open[index(column, row)] = 0;
        while (!todo.empty()) {
            const POINT at = todo.back();
            todo.pop_back();
            all = {std::min(all.left, at.x), std::min(all.top, at.y), std::max(all.right, at.x + 1),
                   std::max(all.bottom, at.y + 1)};
            for (int y = std::max(0, at.y - reachY); y <= std::min(rows_ - 1, at.y + reachY); ++y)
                for (int x = std::max(0, at.x - reachX); x <= std::min(columns_ - 1, at.x + reachX); ++x)
                    if (open[index(x, y)]) {
                        // Closed when it is put on the list, not when it is taken off, so no tile
                        // gets there twice.
                        open[index(x, y)] = 0;
                        todo.push_back({x, y});
                    }
        }
        return all;
    }

    // The shortest codes are half an inch long.
    bool is_large(const RECT &tiles, bool upright) const
    {
        return (upright ? tiles.right - tiles.left : tiles.bottom - tiles.top) >= 3;
    }

    RECT on_page(const RECT &tiles) const
    {
        const int left = zone_.left / 8 * 8;
        // The grid begins at a byte border, perhaps left of the zone, and ends with whole tiles,
        // so all sides but the top are cut.
        return {std::max(zone_.left, left + tiles.left * side_), zone_.top + tiles.top * side_,
                std::min(zone_.right, left + tiles.right * side_),
                std::min(zone_.bottom, zone_.top + tiles.bottom * side_)};
    }

    // Initialised in this order, which must stay: the numbers of tiles need side_, and tiles_
    // needs both numbers.
    const RECT zone_;
    const int side_; // of a tile, about a tenth of an inch
    const int columns_, rows_;
    std::vector<Tile> tiles_;
};

} // namespace

std::vector<Strip> find_strips(const CImage &page, const RECT &zone)
{
    Tiles tiles(page, zone);
    std::vector<Strip> strips = tiles.strips(true);
    for (const Strip &strip : tiles.strips(false))
        strips.push_back(strip);
    // Stable, so that of strips with the same top the upright ones stay first.
    std::stable_sort(strips.begin(), strips.end(),
                     [](const Strip &a, const Strip &b) { return a.rect.top < b.rect.top; });
    return strips;
}
