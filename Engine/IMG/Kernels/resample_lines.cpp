// A line in another width: picking, repeating or merging pixels.
#include <algorithm>

#include "IMG/Kernels/bits.h"
#include "IMG/Kernels/nibbles.h"
#include "IMG/Kernels/spread.h"
#include "qvkit/kernels.h"

namespace {

// Calls use(copy) with the way to copy a pixel of this depth: copy(to, from), with rising destinations from dstX on.
template <class Use>
void with_copy(uint8_t *dst, int32_t dstX, const uint8_t *src, int32_t depth, Use use)
{
    if (depth == 1) {
        bits::Writer writer(dst, dstX);
        use([&](int32_t, int32_t from) { writer.put(uint64_t{bits::is_black(src, from)} << 63, 1); });
        writer.finish();
    } else if (depth == 4) {
        use([=](int32_t to, int32_t from) { nibbles::put(dst, to, nibbles::get(src, from)); });
    } else if (depth == 8) {
        use([=](int32_t to, int32_t from) { dst[to] = src[from]; });
    } else if (depth == 24) {
        use([=](int32_t to, int32_t from) { std::copy_n(src + 3 * ptrdiff_t{from}, 3, dst + 3 * ptrdiff_t{to}); });
    } else if (depth == 25) {
        use([=](int32_t to, int32_t from) {
            const uint8_t *pixel = src + 3 * ptrdiff_t{from};
            std::reverse_copy(pixel, pixel + 3, dst + 3 * ptrdiff_t{to});
        });
    }
}

// The even pixels of a word, packed into its upper half.
uint64_t pack_even(uint64_t word)
{
    word &= 0xAAAAAAAAAAAAAAAA;
    word = (word | word << 1) & 0xCCCCCCCCCCCCCCCC;
    word = (word | word << 2) & 0xF0F0F0F0F0F0F0F0;
    word = (word | word << 4) & 0xFF00FF00FF00FF00;
    word = (word | word << 8) & 0xFFFF0000FFFF0000;
    return (word | word << 16) & 0xFFFFFFFF00000000;
}

// Groups of 2, 4 or 8 pixels, 56 source pixels at a time: a pixel is black when its group has a black one.
void merge_equal_groups(bits::Writer &writer, const bits::Window &window, uint64_t flip, int32_t x, int32_t dstWidth,
                        int32_t group)
{
    constexpr int32_t STEP = 56;
    for (int32_t left = dstWidth; left > 0; left -= STEP / group, x += STEP) {
        uint64_t word = window.from(x) ^ flip;
        for (int32_t size = group; size > 1; size /= 2)
            word = pack_even(word | word << 1);
        int32_t count = std::min(left, STEP / group);
        writer.put((word ^ flip) & first_bits(count), count);
    }
}

void fill(uint8_t *line, int32_t from, int32_t to, bool black)
{
    const auto edge = [=](uint8_t &byte, uint8_t mask) { byte = uint8_t(black ? byte | mask : byte & ~mask); };
    bits::for_span(line, from, to, edge,
                   [=](uint8_t *bytes, ptrdiff_t size) { std::fill_n(bytes, size, black ? 0xFF : 0); });
}

// Calls use(start, end) for the runs of black among `width` pixels from srcX on: most of a page is white.
template <class Use>
void each_run(const bits::Window &window, int32_t srcX, int32_t width, uint64_t flip, Use use)
{
    const auto end_of_run = [&](int32_t x) {
        for (int32_t length = bits::Window::WIDTH; length == bits::Window::WIDTH && x < width; x += length)
            length = std::min(std::countl_one(window.from(srcX + x) ^ flip), bits::Window::WIDTH);
        return std::min(x, width);
    };
    for (int32_t x = 0; x < width;) {
        const int32_t known = std::min(width - x, bits::Window::WIDTH),
                      white = std::countl_zero((window.from(srcX + x) ^ flip) & first_bits(known));
        if (white >= known) {
            x += known;
            continue;
        }
        const int32_t start = x + white;
        x = end_of_run(start);
        use(start, x);
    }
}

// Groups of any size, which differ by one pixel; group k ends at the rounded place (k + 1) * srcWidth / dstWidth. Each run of
// black colours the groups that it touches.
void merge_groups(uint8_t *dst, int32_t dstX, int32_t dstWidth, const bits::Window &window, int32_t srcX,
                  int32_t srcWidth, uint64_t flip)
{
    const auto group_at = [=](int32_t x) {
        return dstX + int32_t((int64_t{dstWidth} * (2 * int64_t{x} + 1) - 1) / (2 * int64_t{srcWidth}));
    };
    fill(dst, dstX, dstX + dstWidth, flip != 0);
    each_run(window, srcX, srcWidth, flip,
             [&](int32_t start, int32_t end) { fill(dst, group_at(start), group_at(end - 1) + 1, flip == 0); });
}

// Pixel k ends at the rounded place (k + 1) * dstWidth / srcWidth.
void replicate_bits(uint8_t *dst, int32_t dstX, int32_t dstWidth, const uint8_t *src, int32_t srcX, int32_t srcWidth)
{
    const auto place = [=](int32_t x) {
        return dstX + int32_t((2 * int64_t{dstWidth} * x + srcWidth) / (2 * int64_t{srcWidth}));
    };
    fill(dst, dstX, dstX + dstWidth, false);
    each_run(bits::Window(src, srcX + srcWidth), srcX, srcWidth, 0,
             [&](int32_t start, int32_t end) { fill(dst, place(start), place(end), true); });
}

// The same for pairs that fill whole bytes on both sides: each byte comes from two. The plain loop becomes vector
// instructions.
void merge_pairs(uint8_t *__restrict dst, const uint8_t *__restrict src, int32_t bytes, uint16_t flip)
{
    for (int32_t i = 0; i < bytes; i++) {
        uint16_t pair = uint16_t(bits::load_pair(src + 2 * i) ^ flip);
        pair = (pair | pair << 1) & 0xAAAA;
        pair = (pair | pair << 1) & 0xCCCC;
        pair = (pair | pair << 2) & 0xF0F0;
        dst[i] = uint8_t(pair | pair >> 12) ^ uint8_t(flip);
    }
}

// Whole destination bytes of groups of 2, 4 or 8 pixels.
void merge_bytes(uint8_t *dst, const uint8_t *src, int32_t bytes, uint16_t flip, int32_t group)
{
    if (group == 2)
        return merge_pairs(dst, src, bytes, flip);
    constexpr int32_t STEP = 256;
    uint8_t half[2 * STEP];
    for (; bytes > 0; bytes -= STEP, dst += STEP, src += STEP * group) {
        const int32_t count = std::min(bytes, STEP);
        merge_bytes(half, src, 2 * count, flip, group / 2);
        merge_pairs(dst, half, count, flip);
    }
}

} // namespace

void SampleLine(uint8_t *dst, int32_t dstX, int32_t dstWidth, const uint8_t *src, int32_t srcX, int32_t srcWidth,
                int32_t depth)
{
    if (dstWidth < 1)
        return;
    with_copy(dst, dstX, src, depth, [=](auto copy) {
        Spread groups(srcWidth, dstWidth);
        int32_t from = srcX + srcWidth / dstWidth / 2;
        for (int32_t i = 0; i < dstWidth; i++) {
            copy(dstX + i, from);
            from += groups.next();
        }
    });
}

void ReplicateLine(uint8_t *dst, int32_t dstX, int32_t dstWidth, const uint8_t *src, int32_t srcX, int32_t srcWidth,
                   int32_t depth)
{
    if (srcWidth < 1)
        return;
    if (depth == 1)
        return replicate_bits(dst, dstX, dstWidth, src, srcX, srcWidth);
    if (depth != 4 && depth != 8 && depth != 24)
        depth = 25;
    with_copy(dst, dstX, src, depth, [=](auto copy) {
        Spread groups(dstWidth, srcWidth);
        int32_t to = dstX;
        for (int32_t i = 0; i < srcWidth; i++)
            for (int32_t count = groups.next(); count > 0; count--)
                copy(to++, srcX + i);
    });
}

void ShrinkBitsLine(uint8_t *dst, int32_t dstX, int32_t dstWidth, const uint8_t *src, int32_t srcX, int32_t srcWidth,
                    int32_t mode)
{
    if (dstWidth < 1)
        return;
    // All pixels of a group are black when none is white, so the second mode looks at the inverted line.
    const uint64_t flip = mode ? ~uint64_t{0} : 0;
    const bits::Window window(src, srcX + srcWidth);
    if (int32_t group = srcWidth / dstWidth; srcWidth % dstWidth == 0 && (group == 2 || group == 4 || group == 8)) {
        if (dstX % 8 == 0 && srcX % 8 == 0) {
            const int32_t bytes = dstWidth / 8;
            merge_bytes(dst + dstX / 8, src + srcX / 8, bytes, uint16_t(flip), group);
            dstX += 8 * bytes;
            srcX += 8 * bytes * group;
            dstWidth -= 8 * bytes;
        }
        if (dstWidth > 0) {
            bits::Writer writer(dst, dstX);
            merge_equal_groups(writer, window, flip, srcX, dstWidth, group);
            writer.finish();
        }
        return;
    }
    merge_groups(dst, dstX, dstWidth, window, srcX, srcWidth, flip);
}
