// Rows are combined in words of 64 pixels; only the ends of a rectangle need masks. A word may reach into the next
// row, whose pixels it writes back as they were; ReducedBitmap has room behind its last row.
#include <bit>
#include <cstring>

#include "DECOMP/page/page.h"
#include "bit_words.h"

namespace decomp {

namespace {

// f(byte offset in the row, mask of the pixels that belong to left..right) for every word of a row.
template <class F>
void each_word(int left, int right, F f)
{
    for (int x = left & ~7; x < right; x += 64) {
        uint64_t mask = ~uint64_t(0);
        if (x < left)
            mask >>= left - x;
        if (right - x < 64)
            mask &= first_bits(right - x);
        f(x >> 3, mask);
    }
}

// One bit for every four: 64 page pixels become the 16 highest bits.
uint64_t squeeze(uint64_t word)
{
    word |= word << 2;
    word |= word << 1;
    word &= 0x8888888888888888u;
    word = (word | word << 3) & 0xC0C0C0C0C0C0C0C0u;
    word = (word | word << 6) & 0xF000F000F000F000u;
    word = (word | word << 12) & 0xFF000000FF000000u;
    return (word | word << 24) & 0xFFFF000000000000u;
}

} // namespace

ReducedBitmap ReducePage(const uint8_t *page, int bytesPerLine, int pageWidth, int pageHeight, int reduceY)
{
    const int width = pageWidth / 4, height = pageHeight / reduceY;
    ReducedBitmap reduced(width, height);
    const int bytes = (width + 1) / 2; // of a page line that count
    std::vector<uint8_t> line(size_t(bytes) + 8);
    for (int y = 0; y < height; ++y) {
        const uint8_t *source = page + ptrdiff_t(y) * reduceY * bytesPerLine;
        std::memcpy(line.data(), source, size_t(bytes));
        for (int k = 1; k < reduceY; ++k) {
            source += bytesPerLine;
            for (int i = 0; i < bytes; ++i)
                line[size_t(i)] |= source[i];
        }
        if (width % 2)
            line[size_t(bytes) - 1] &= 0xF0;
        uint8_t *out = reduced.row(y);
        for (int i = 0; i < bytes; i += 8) {
            const uint64_t word = squeeze(load_word(line.data() + i));
            *out++ = uint8_t(word >> 56);
            *out++ = uint8_t(word >> 48);
        }
    }
    return reduced;
}

bool AnyInk(const ReducedBitmap &bitmap, const RECT &rect)
{
    const RECT r = Intersect(rect, bitmap.rect());
    for (int y = r.top; y < r.bottom; ++y) {
        const uint8_t *row = bitmap.row(y);
        uint64_t found = 0;
        each_word(r.left, r.right, [&](int at, uint64_t mask) { found |= load_word(row + at) & mask; });
        if (found)
            return true;
    }
    return false;
}

namespace {

// f(place of the word's first pixel, ink of all rows) for words from left to right.
template <class F>
void each_inked_word(const ReducedBitmap &bitmap, const RECT &rect, F f)
{
    const RECT r = Intersect(rect, bitmap.rect());
    each_word(r.left, r.right, [&](int at, uint64_t mask) {
        uint64_t ink = 0;
        for (int y = r.top; y < r.bottom; ++y)
            ink |= load_word(bitmap.row(y) + at);
        if (ink & mask)
            f(8 * at, ink & mask);
    });
}

} // namespace

int FirstInk(const ReducedBitmap &bitmap, const RECT &rect)
{
    int first = rect.right;
    each_inked_word(bitmap, rect, [&](int x, uint64_t ink) { first = std::min(first, x + std::countl_zero(ink)); });
    return first;
}

int LastInk(const ReducedBitmap &bitmap, const RECT &rect)
{
    int end = rect.left;
    each_inked_word(bitmap, rect, [&](int x, uint64_t ink) { end = x + 64 - std::countr_zero(ink); });
    return end;
}

int CountInk(const ReducedBitmap &bitmap, const RECT &rect)
{
    const RECT r = Intersect(rect, bitmap.rect());
    int count = 0;
    for (int y = r.top; y < r.bottom; ++y) {
        const uint8_t *row = bitmap.row(y);
        each_word(r.left, r.right, [&](int at, uint64_t mask) { count += std::popcount(load_word(row + at) & mask); });
    }
    return count;
}

void ClearRect(ReducedBitmap &bitmap, const RECT &rect)
{
    const RECT r = Intersect(rect, bitmap.rect());
    for (int y = r.top; y < r.bottom; ++y) {
        uint8_t *row = bitmap.row(y);
        each_word(r.left, r.right, [&](int at, uint64_t mask) { store_word(row + at, load_word(row + at) & ~mask); });
    }
}

void FillRect(ReducedBitmap &bitmap, const RECT &rect)
{
    const RECT r = Intersect(rect, bitmap.rect());
    for (int y = r.top; y < r.bottom; ++y) {
        uint8_t *row = bitmap.row(y);
        each_word(r.left, r.right, [&](int at, uint64_t mask) { store_word(row + at, load_word(row + at) | mask); });
    }
}

bool RectHasInk(const Context &c, const RECT &r)
{
    const int x = r.left / c.reduceX, y = r.top / c.reduceY;
    return AnyInk(c.reduced, {x, y, x + Width(r) / c.reduceX, y + Height(r) / c.reduceY});
}

ReducedBitmap DilateCross(const ReducedBitmap &bitmap)
{
    ReducedBitmap wide(bitmap.width(), bitmap.height());
    for (int y = 0; y < bitmap.height(); ++y) {
        const uint8_t *row = bitmap.row(y), *above = bitmap.row(y - 1), *below = bitmap.row(y + 1);
        uint8_t *out = wide.row(y);
        each_word(0, bitmap.width(), [&](int at, uint64_t mask) {
            const uint64_t word = load_word(row + at);
            const uint64_t fromLeft = word >> 1 | uint64_t(row[at - 1]) << 63;
            const uint64_t fromRight = word << 1 | row[at + 8] >> 7;
            const uint64_t ink = (word | fromLeft | fromRight | load_word(above + at) | load_word(below + at)) & mask;
            store_word(out + at, ink); // what lies beyond the mask is white or not written yet
        });
    }
    return wide;
}

namespace {

// Pixels beyond the right edge stay white.
void invert(ReducedBitmap &bitmap)
{
    for (int y = 0; y < bitmap.height(); ++y) {
        uint8_t *const row = bitmap.row(y);
        each_word(0, bitmap.width(), [&](int at, uint64_t mask) { store_word(row + at, load_word(row + at) ^ mask); });
    }
}

} // namespace

// On most pages nothing is left after two or three rounds.
ReducedBitmap Opened(const ReducedBitmap &bitmap, int half)
{
    ReducedBitmap opened = bitmap;
    for (int i = 0; i < half && AnyInk(opened, opened.rect()); ++i) {
        invert(opened);
        opened = DilateCross(opened);
        invert(opened);
    }
    for (int i = 0; i < half && AnyInk(opened, opened.rect()); ++i)
        opened = DilateCross(opened);
    return opened;
}

} // namespace decomp
