// Filters of 3 by 3 pixels that work only in the noisy blocks of a page.
//
// All of them run through filter_rows: it walks the rows of blocks, passes over those without a block to filter,
// and gives a rule the lines above, at and below the current one as they were before the filter. The filters of
// the despeckle chain are bit formulas for 64 pixels at a time; any other filter comes as a table of 512 entries.

#include <algorithm>

#include "ImgProc/cleaning/despeckle_steps.h"

namespace {

constexpr uint64_t ONES = 0x0101010101010101;

// 255 in every byte that is 0.
uint64_t zero_bytes(uint64_t word)
{
    const uint64_t high = ~(((word & 0x7F * ONES) + 0x7F * ONES) | word) & 0x80 * ONES;
    return (high >> 7) * 255;
}

// Adds the bytes of two words, each by itself.
uint64_t add_bytes(uint64_t a, uint64_t b) { return ((a & 0x7F * ONES) + (b & 0x7F * ONES)) ^ ((a ^ b) & 0x80 * ONES); }

// What a filter sees beyond the page's edges.
enum class Edge {
    Repeat, // white above and left, the last line and the last pixel again below and right
    Column  // white left and right, black above and below
};

void load_row(PixelRows &rows, const BitmapView &page, int y, Edge edge)
{
    if (y < 0 || y >= page.height) {
        if (edge == Edge::Column)
            rows.fill(y, ~uint64_t(0));
        else if (y < 0)
            rows.fill(y, 0);
        else
            std::copy_n(rows[y - 1], rows.words() + 1, rows[y]);
        return;
    }
    rows.load(y, page.line(y));
    if (edge == Edge::Repeat)
        rows.repeat_last(y);
}

// Blocks of a row for which `wanted` holds, as 255 in their byte of each word.
template <class Wanted>
bool select_blocks(const BitmapView &map, int row, Wanted wanted, std::vector<uint64_t> &selected)
{
    const uint8_t *blocks = map.line(row);
    uint64_t any = 0;
    for (size_t i = 0; i < selected.size(); ++i) {
        selected[i] = wanted(load_word(blocks + 8 * i, map.width - 8 * int(i)));
        any |= selected[i];
    }
    return any != 0;
}

// Calls work(y, i, selected) for each word of the lines whose blocks are wanted; rows y - 1 to y + 1 are loaded.
template <class Wanted, class Work>
void filter_rows(const BitmapView &map, const BitmapView &page, Edge edge, PixelRows &rows, Wanted wanted, Work work)
{
    std::vector<uint64_t> selected(rows.words());
    bool loaded = false; // the rows around the next line, from the blocks above
    for (int row = 0; row < map.height; ++row) {
        if (!select_blocks(map, row, wanted, selected)) {
            loaded = false;
            continue;
        }
        const int top = row * 8, bottom = std::min(top + 8, page.height);
        if (!loaded) {
            load_row(rows, page, top - 1, edge);
            load_row(rows, page, top, edge);
        }
        for (int y = top; y < bottom; ++y) {
            load_row(rows, page, y + 1, edge);
            for (int i = 0; i < rows.words(); ++i)
                if (selected[i])
                    work(y, i, selected[i]);
        }
        loaded = true;
    }
}

void put_selected(const BitmapView &bitmap, int y, int i, uint64_t pixels, uint64_t selected)
{
    uint8_t *bytes = bitmap.line(y) + 8 * i;
    const int count = (bitmap.width + 7) / 8 - 8 * i;
    store_word(bytes, (load_word(bytes, count) & ~selected) | (pixels & selected), count);
}

void clear_mask(const BitmapView &map, const BitmapView &mask)
{
    for (int y = 0; y < mask.height; ++y)
        for (int x = 0; x < map.width; ++x)
            if (map.line(y / 8)[x] == BlockClean)
                mask.line(y)[x] = 0;
}

// Filters the blocks of one class. With a mask the pixels that fall away are told there, and the blocks turn
// black where `blacken` asks for it.
template <class Filter>
void filter_class(const BitmapView &map, const BitmapView &page, const BitmapView *mask, uint8_t blockClass, Edge edge,
                  bool blacken, Filter filter)
{
    if (page.width < 3 || page.height < 3)
        return;
    PixelRows rows(page.width);
    if (mask)
        clear_mask(map, *mask);
    filter_rows(
        map, page, edge, rows, [&](uint64_t blocks) { return zero_bytes(blocks ^ blockClass * ONES); },
        [&](int y, int i, uint64_t selected) {
            const uint64_t result = filter(rows[y - 1], rows[y], rows[y + 1], i, selected) & rows.inside(i);
            if (mask)
                put_selected(*mask, y, i, ~result & rows.inside(i), selected);
            put_selected(page, y, i, mask && blacken ? rows.inside(i) : result, selected);
        });
}

// Adds the black results in every flagged block to its byte.
template <class Filter>
void count_results(const BitmapView &map, const BitmapView &page, Filter filter)
{
    if (page.width < 3 || page.height < 3)
        return;
    PixelRows rows(page.width);
    filter_rows(
        map, page, Edge::Repeat, rows, [](uint64_t blocks) { return (blocks >> 7 & ONES) * 255; },
        [&](int y, int i, uint64_t selected) {
            const uint64_t result = filter(rows[y - 1], rows[y], rows[y + 1], i, selected) & rows.inside(i) & selected;
            if (!result)
                return;
            uint8_t *blocks = map.line(y / 8) + 8 * i;
            const int count = map.width - 8 * i;
            store_word(blocks, add_bytes(load_word(blocks, count), bits_in_bytes(result)), count);
        });
}

// The filter by a table, for the bytes selected. White and black surroundings need no look at single pixels.
uint64_t look_up(const uint8_t *table, const uint64_t *up, const uint64_t *here, const uint64_t *down, int i,
                 uint64_t selected)
{
    uint64_t result = 0;
    for (int byte = 0; byte < 8; ++byte) {
        const int shift = 56 - byte * 8;
        if (!(selected >> shift & 1))
            continue;
        // Ten pixels of each line: the byte and its neighbours.
        auto window = [&](const uint64_t *row) {
            const uint64_t right = shift ? row[i] >> (shift - 1) & 1 : row[i + 1] >> 63;
            const uint64_t left = byte ? row[i] >> (shift + 8) & 1 : row[i - 1] & 1;
            return unsigned(left << 9 | (row[i] >> shift & 255) << 1 | right);
        };
        const unsigned above = window(up), middle = window(here), below = window(down);
        unsigned pixels = 0;
        if ((above | middle | below) == 0) {
            pixels = table[0];
        } else if ((above & middle & below) == 0x3FF) {
            pixels = table[511];
        } else {
            for (int bit = 7; bit >= 0; --bit)
                pixels |= table[(above >> bit & 7) << 6 | (middle >> bit & 7) << 3 | (below >> bit & 7)] & 1u << bit;
        }
        result |= uint64_t(pixels) << shift;
    }
    return result;
}

struct ByTable {
    const uint8_t *table;
    uint64_t operator()(const uint64_t *up, const uint64_t *here, const uint64_t *down, int i, uint64_t selected) const
    {
        return look_up(table, up, here, down, i, selected);
    }
};

// Pixels of a line that are black with both neighbours.
uint64_t triple(const uint64_t *row, int i) { return row[i] & left_of(row, i) & right_of(row, i); }

// Black pixels that lie in no 2 by 3 or 3 by 2 rectangle of ink at the middle of its long side.
uint64_t thin(const uint64_t *up, const uint64_t *here, const uint64_t *down, int i, uint64_t)
{
    const uint64_t column = up[i] & here[i] & down[i];
    const uint64_t right = right_of(up, i) & right_of(here, i) & right_of(down, i);
    const uint64_t left = left_of(up, i) & left_of(here, i) & left_of(down, i);
    return here[i] & ~((column & (left | right)) | (triple(here, i) & (triple(up, i) | triple(down, i))));
}

uint64_t square_corner(const uint64_t *, const uint64_t *here, const uint64_t *down, int i, uint64_t)
{
    return here[i] & right_of(here, i) & down[i] & right_of(down, i);
}

uint64_t in_square(const uint64_t *up, const uint64_t *here, const uint64_t *down, int i, uint64_t)
{
    const uint64_t upper = up[i] & ((left_of(up, i) & left_of(here, i)) | (right_of(up, i) & right_of(here, i)));
    const uint64_t lower = down[i] & ((left_of(down, i) & left_of(here, i)) | (right_of(down, i) & right_of(here, i)));
    return here[i] & (upper | lower);
}

} // namespace

bool count_thin_pixels(const BitmapView &map, const BitmapView &page)
{
    bool flagged = false;
    for (int y = 0; y < map.height && !flagged; ++y)
        flagged =
            std::any_of(map.line(y), map.line(y) + map.width, [](uint8_t block) { return block >= BlockFlagged; });
    if (flagged)
        count_results(map, page, thin);
    return flagged;
}

void clean_lightly(const BitmapView &map, const BitmapView &page, const BitmapView *mask)
{
    filter_class(map, page, mask, BlockLight, Edge::Repeat, true, square_corner);
}

void open_lightly(const BitmapView &map, const BitmapView &page, const BitmapView *mask)
{
    filter_class(map, page, mask, BlockLight, Edge::Repeat, true, in_square);
}

void clean_strongly(const BitmapView &map, const BitmapView &page, const BitmapView *mask)
{
    filter_class(map, page, mask, BlockStrong, Edge::Column, false,
                 [](const uint64_t *up, const uint64_t *here, const uint64_t *down, int i, uint64_t) {
                     return triple(up, i) & triple(here, i) & triple(down, i);
                 });
}

// The eroded lines are needed around every block, so that this one walks the whole page. It leaves the first and the
// last byte of each line alone and empties the first three lines.
void open_strongly(const BitmapView &map, const BitmapView &page, const BitmapView *mask)
{
    if (page.width < 9 || page.height < 9)
        return;
    if (mask)
        clear_mask(map, *mask);
    PixelRows rows(page.width), eroded(page.width);
    auto load = [&](int y) {
        load_row(rows, page, y + 1, Edge::Column);
        for (int i = 0; i < rows.words(); ++i)
            eroded[y][i] = triple(rows[y - 1], i) & triple(rows[y], i) & triple(rows[y + 1], i);
    };
    load_row(rows, page, -1, Edge::Column);
    load_row(rows, page, 0, Edge::Column);
    load(0);
    std::vector<uint64_t> selected(rows.words());
    const int lastByte = (page.width - 1) / 8;
    for (int y = 0; y < page.height; ++y) {
        if (y + 1 < page.height)
            load(y + 1);
        else
            eroded.fill(y + 1, 0);
        select_blocks(
            map, y / 8, [](uint64_t blocks) { return zero_bytes(blocks ^ BlockStrong * ONES); }, selected);
        selected.front() &= ~uint64_t(0) >> 8;
        selected[lastByte / 8] &= ~(uint64_t(255) << (56 - lastByte % 8 * 8));
        for (int i = 0; i < rows.words(); ++i) {
            uint64_t result = 0;
            for (int line = y - 1; line <= y + 1; ++line)
                result |= eroded[line][i] | left_of(eroded[line], i) | right_of(eroded[line], i);
            result &= rows.inside(i);
            if (mask)
                put_selected(*mask, y, i, ~result & rows.inside(i), selected[i]);
            put_selected(page, y, i, result, selected[i]);
        }
        if (y < 3)
            std::fill(page.line(y) + 1, page.line(y) + lastByte, uint8_t(0));
    }
}

void filter_blocks(const BitmapView &map, const BitmapView &page, const BitmapView *mask, const uint8_t *table,
                   bool counting)
{
    if (counting)
        count_results(map, page, ByTable{table});
    else
        filter_class(map, page, mask, BlockLight, Edge::Repeat, true, ByTable{table});
}

void filter_page(const BitmapView &page, const uint8_t *table)
{
    if (page.width < 3 || page.height < 3)
        return;
    PixelRows rows(page.width);
    load_row(rows, page, -1, Edge::Repeat);
    load_row(rows, page, 0, Edge::Repeat);
    for (int y = 0; y < page.height; ++y) {
        load_row(rows, page, y + 1, Edge::Repeat);
        for (int i = 0; i < rows.words(); ++i)
            put_selected(page, y, i,
                         look_up(table, rows[y - 1], rows[y], rows[y + 1], i, ~uint64_t(0)) & rows.inside(i),
                         ~uint64_t(0));
    }
}
