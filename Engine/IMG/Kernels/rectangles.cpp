// Rectangles, and filling or counting the pixels of one in a 1-bit bitmap.
#include <algorithm>

#include "IMG/Kernels/bits.h"
#include "qvkit/kernels.h"
#include "rects.h"

// Does arithmetic on rectangles, and sets, inverts, counts or clears the pixels of a rectangle or
// span in a bitmap of one bit per pixel. The pixel functions go line by line, treating partly
// covered bytes at the edges through a mask and the whole bytes between them in bulk. SpanMasks
// must fill a record before ClearSpan uses it; the record holds no line address, so one serves
// many lines.
int32_t RIntersectRect(RECT *out, const RECT *a, const RECT *b)
{
    *out = Intersect(*a, *b);
    return !Empty(*out);
}

int32_t RUnionRect(RECT *out, const RECT *a, const RECT *b)
{
    // The hull is complete before out is written, so out may be the same rectangle as a or b.
    const RECT hull = Hull(*a, *b);
    *out = Empty(hull) ? RECT{} : hull;
    // The answer is 1 even for an empty hull, unlike RIntersectRect.
    return 1;
}

int32_t RIsRectEmpty(const RECT *r) { return Empty(*r); }
int32_t RContainsRect(const RECT *a, const RECT *b) { return Contains(*a, *b); }
int32_t ROverlapRect(const RECT *a, const RECT *b) { return Overlap(*a, *b); }
int64_t RectArea(const RECT *r) { return Area(*r); }

void SetRectBits(uint8_t *bits, int32_t stride, int32_t x, int32_t y, int32_t width, int32_t height)
{
    if (width < 1)
        return;
    for (int32_t line = y; line < y + height; line++)
        bits::for_span(
            bits::line_at(bits, line, stride), x, x + width, [](uint8_t &byte, uint8_t mask) { byte |= mask; },
            [](uint8_t *first, size_t count) { std::memset(first, 0xFF, count); });
}

void InvertRectBits(uint8_t *bits, int32_t stride, int32_t x, int32_t y, int32_t width, int32_t height)
{
    if (width < 1)
        return;
    for (int32_t line = y; line < y + height; line++)
        bits::for_span(
            bits::line_at(bits, line, stride), x, x + width, [](uint8_t &byte, uint8_t mask) { byte ^= mask; },
            [](uint8_t *first, size_t count) {
                for (size_t i = 0; i < count; i++)
                    first[i] = uint8_t(~first[i]);
            });
}

// The table bitCounts is indexed by a masked edge byte, so it needs an entry for each value up to
// 255.
int32_t CountBlackPixels(const uint8_t *bitCounts, const uint8_t *bits, int32_t stride, int32_t x, int32_t y,
                         int32_t width, int32_t height)
{
    if (width < 1)
        return 0;
    int32_t count = 0;
    for (int32_t line = y; line < y + height; line++)
        bits::for_span(
            bits::line_at(bits, line, stride), x, x + width,
            [&](uint8_t byte, uint8_t mask) { count += bitCounts[byte & mask]; },
            [&](const uint8_t *first, size_t size) { count += bits::count(first, size); });
    return count;
}

void SpanMasks(SpanRecord *span)
{
    int32_t x0 = span->x0, x1 = span->x1;
    span->firstByte = x0 >> 3;
    // Negative when both ends share a byte: x0 = 2 and x1 = 6 give 0 - 1 = -1.
    int32_t middle = (x1 >> 3) - ((x0 + 8) >> 3);
    span->middleBytes = std::max(middle, 0);
    uint8_t first = bits::first_mask(x0), last = bits::last_mask(x1);
    // One byte must satisfy both masks; the emptied last mask makes the low half of keep 0xFF.
    if (middle < 0) {
        first &= last;
        last = 0;
    }
    span->keep = uint16_t(uint8_t(~first) << 8 | uint8_t(~last));
}

void ClearSpan(const SpanRecord *span, uint8_t *line)
{
    uint8_t *byte = line + span->firstByte;
    *byte++ &= uint8_t(span->keep >> 8);
    std::memset(byte, 0, size_t(span->middleBytes));
    // With 0xFF there is nothing to clear, so the byte after the middle is not even read.
    if (uint8_t keep = uint8_t(span->keep); keep != 0xFF)
        byte[span->middleBytes] &= keep;
}
