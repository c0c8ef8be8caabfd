// Rectangles, and filling or counting the pixels of one in a 1-bit bitmap.
#include <algorithm>

#include "IMG/Kernels/bits.h"
#include "kernels.h"

int32_t RIntersectRect(RECT *out, const RECT *a, const RECT *b)
{
    *out = {std::max(a->left, b->left), std::max(a->top, b->top), std::min(a->right, b->right),
            std::min(a->bottom, b->bottom)};
    if (!RIsRectEmpty(out))
        return 1;
    *out = {};
    return 0;
}

int32_t RUnionRect(RECT *out, const RECT *a, const RECT *b)
{
    if (RIsRectEmpty(a))
        *out = RIsRectEmpty(b) ? RECT{} : *b;
    else if (RIsRectEmpty(b))
        *out = *a;
    else
        *out = {std::min(a->left, b->left), std::min(a->top, b->top), std::max(a->right, b->right),
                std::max(a->bottom, b->bottom)};
    return 1;
}

int32_t RIsRectEmpty(const RECT *r) { return r->right <= r->left || r->bottom <= r->top; }

int32_t RContainsRect(const RECT *a, const RECT *b)
{
    return a->left <= b->left && a->top <= b->top && a->right >= b->right && a->bottom >= b->bottom;
}

int32_t ROverlapRect(const RECT *a, const RECT *b)
{
    RECT common;
    return !RIsRectEmpty(a) && !RIsRectEmpty(b) && RIntersectRect(&common, a, b);
}

int64_t RectArea(const RECT *r) { return (int64_t{r->bottom} - r->top) * (int64_t{r->right} - r->left); }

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
    int32_t middle = (x1 >> 3) - ((x0 + 8) >> 3);
    span->middleBytes = std::max(middle, 0);
    uint8_t first = bits::first_mask(x0), last = bits::last_mask(x1);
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
    if (uint8_t keep = uint8_t(span->keep); keep != 0xFF)
        byte[span->middleBytes] &= keep;
}
