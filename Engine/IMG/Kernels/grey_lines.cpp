// Shrinking to grey: sums for each destination column, and pixels made of them; arithmetic on whole grey lines.
#include <algorithm>
#include <array>

#include "IMG/Kernels/bits.h"
#include "IMG/Kernels/nibbles.h"
#include "IMG/Kernels/spread.h"
#include "qvkit/kernels.h"

namespace {

// The black pixels in each group of 2 or 4 pixels, for every byte.
template <int group>
constexpr auto GROUP_COUNTS = [] {
    // Pixel i is bit 7 - i, so group 0 is the leftmost. 0xB0 has 1, 2, 0, 0 black pixels in groups
    // of 2 and 3, 0 in groups of 4.
    std::array<std::array<int16_t, 8 / group>, 256> counts{};
    for (int byte = 0; byte < 256; byte++)
        for (int i = 0; i < 8; i++)
            counts[byte][i / group] += int16_t(byte >> (7 - i) & 1);
    return counts;
}();

// Takes the black pixels of whole source bytes off the sums of their groups.
template <int group>
void subtract_bytes(int16_t *__restrict sums, const uint8_t *src, int32_t bytes)
{
    for (int32_t i = 0; i < bytes; i++, sums += 8 / group)
        for (int k = 0; k < 8 / group; k++)
            sums[k] -= GROUP_COUNTS<group>[src[i]][k];
}

// Black pixels are taken off rather than added, so a sum that began at 0 ends as minus the number
// of black pixels in its cell. The Emit functions for 1-bit sources count on that sign.
void subtract_black(int16_t *sums, int32_t dstWidth, const uint8_t *src, int32_t srcX, int32_t srcWidth)
{
    const int32_t group = srcWidth / dstWidth;
    // The table serves when each column takes exactly 2 or 4 pixels and the span begins on a byte
    // border; anything else goes bit by bit below.
    if (srcWidth % dstWidth == 0 && srcX % 8 == 0 && (group == 2 || group == 4)) {
        const int32_t bytes = srcWidth / 8;
        (group == 2 ? subtract_bytes<2> : subtract_bytes<4>)(sums, src + srcX / 8, bytes);
        // What does not fill a byte is left to the loop below: 20 pixels to 10 columns take 2
        // bytes for 8 columns, and 4 pixels for 2 columns remain.
        sums += 8 / group * bytes;
        dstWidth -= 8 / group * bytes;
        srcX += 8 * bytes;
        srcWidth -= 8 * bytes;
        if (dstWidth == 0)
            return;
    }
    const bits::Window window(src, srcX + srcWidth);
    Spread groups(srcWidth, dstWidth);
    uint64_t word = 0;
    int32_t ready = 0; // pixels of the word
    for (int32_t column = 0; column < dstWidth; column++)
        for (int32_t left = groups.next(); left > 0;) {
            if (ready == 0) {
                word = window.from(srcX);
                ready = bits::Window::WIDTH;
            }
            // At most 8, because the table counts the bits of one byte, and no more than the
            // column or the word still has. At least 1, so the shift by 64 - count stays below the
            // width of the word.
            const int32_t count = std::min({left, ready, 8});
            sums[column] -= BitCountTable[word >> (64 - count)];
            word <<= count;
            ready -= count;
            left -= count;
            srcX += count;
        }
}

// Adds value(i) of every source pixel i to the sum of its column.
template <class Value>
void add_values(uint32_t *sums, int32_t dstWidth, int32_t srcWidth, Value value)
{
    Spread groups(srcWidth, dstWidth);
    for (int32_t column = 0, i = 0; column < dstWidth; column++) {
        uint32_t sum = 0;
        for (int32_t end = i + groups.next(); i < end; i++)
            sum += value(i);
        // Added and not assigned, so that several source lines can gather in one destination line
        // until it is emitted.
        sums[column] += sum;
    }
}

template <class Colour>
void add_colours(uint32_t *sums, int32_t dstWidth, int32_t srcWidth, Colour colour)
{
    Spread groups(srcWidth, dstWidth);
    for (int32_t column = 0, i = 0; column < dstWidth; column++, sums += 3)
        for (int32_t end = i + groups.next(); i < end; i++) {
            // Three bytes of the pixel, either in the line itself or in the palette.
            const uint8_t *rgb = colour(i);
            sums[0] += rgb[0];
            sums[1] += rgb[1];
            sums[2] += rgb[2];
        }
}

// Three sums to three bytes, in order or exchanged.
template <class Pixel>
void emit_colours(uint8_t *dst, uint32_t *sums, int32_t n, int32_t reverse, Pixel pixel)
{
    for (int32_t i = 0; i < n; i++, dst += 3, sums += 3)
        for (int channel = 0; channel < 3; channel++) {
            dst[reverse ? 2 - channel : channel] = pixel(sums[channel], i);
            // Cleared as soon as it is used, so the next destination line can start without a
            // separate pass.
            sums[channel] = 0;
        }
}

// A factor of 256 gives the plain mean: a sum of 1020 over 4 pixels is 1020 * 256 / 4 >> 8 = 255.
// The product has to fit in 32 bits, and count must not be 0.
uint8_t mean(uint32_t sum, uint32_t factor, uint16_t count) { return uint8_t(sum * factor / count >> 8); }
// Multiplies by 65536 / count in place of dividing: 1020 * 16384 >> 16 = 255 for 4 pixels.
// Inverses that are rounded down can lose one: 255 * 65535 >> 16 is 254.
uint8_t scaled(uint32_t sum, uint16_t inverse) { return uint8_t(sum * inverse >> 16); }

} // namespace

// The type behind sums depends on the depth: int16_t for 1 bit, otherwise uint32_t, with three per
// column for 24 bits and for 8 bits with a palette. The line must be emitted by a function that
// reads the same layout.
void AccumulateLine(void *sums, int32_t dstWidth, const uint8_t *src, int32_t srcX, int32_t srcWidth, const uint8_t *,
                    int32_t depth, const uint8_t *palette)
{
    if (dstWidth < 1)
        return;
    uint32_t *const words = static_cast<uint32_t *>(sums);
    if (depth == 1) {
        subtract_black(static_cast<int16_t *>(sums), dstWidth, src, srcX, srcWidth);
    } else if (depth == 4) {
        add_values(words, dstWidth, srcWidth, [=](int32_t i) { return nibbles::get(src, srcX + i) * 17u; });
    } else if (depth == 8 && palette) {
        src += srcX;
        add_colours(words, dstWidth, srcWidth, [=](int32_t i) { return palette + 3 * src[i]; });
    } else if (depth == 8) {
        src += srcX;
        add_values(words, dstWidth, srcWidth, [=](int32_t i) { return src[i]; });
    } else {
        src += 3 * ptrdiff_t{srcX};
        add_colours(words, dstWidth, srcWidth, [=](int32_t i) { return src + 3 * ptrdiff_t{i}; });
    }
}

void EmitWhiteRatioLine(uint8_t *dst, int16_t *sums, const uint16_t *counts, int32_t n, int32_t scale)
{
    for (int32_t i = 0; i < n; i++) {
        // The sum is zero or negative, so adding the count leaves the white pixels: 16 pixels with
        // 5 black and a scale of 255 give 11 * 255 / 16 = 175. The cast undoes a wrap, as both
        // sides are taken modulo 65536.
        dst[i] = uint8_t(uint16_t(sums[i] + counts[i]) * scale / counts[i]); // sums of large cells wrap
        sums[i] = 0;
    }
}

void EmitLutLine(uint8_t *dst, int16_t *sums, const uint8_t *const *tables, int32_t n)
{
    for (int32_t i = 0; i < n; i++) {
        // The index is zero or negative, so each pointer must aim at the entry for no black
        // pixels, with those for more black lying before it.
        dst[i] = tables[i][sums[i]];
        sums[i] = 0;
    }
}

void EmitMeanLine8(uint8_t *dst, uint32_t *sums, const uint16_t *counts, int32_t n, uint32_t factor)
{
    for (int32_t i = 0; i < n; i++) {
        dst[i] = mean(sums[i], factor, counts[i]);
        sums[i] = 0;
    }
}

void EmitMeanRecipLine8(uint8_t *dst, uint32_t *sums, const uint16_t *inverse, int32_t n)
{
    for (int32_t i = 0; i < n; i++) {
        dst[i] = scaled(sums[i], inverse[i]);
        sums[i] = 0;
    }
}

void EmitMeanLine24(uint8_t *dst, uint32_t *sums, const uint16_t *counts, int32_t n, uint32_t factor, int32_t reverse)
{
    emit_colours(dst, sums, n, reverse, [=](uint32_t sum, int32_t i) { return mean(sum, factor, counts[i]); });
}

void EmitMeanRecipLine24(uint8_t *dst, uint32_t *sums, const uint16_t *inverse, int32_t n, int32_t reverse)
{
    emit_colours(dst, sums, n, reverse, [=](uint32_t sum, int32_t i) { return scaled(sum, inverse[i]); });
}

void ShiftRightLine8(uint8_t *line, int32_t n, int32_t shift)
{
    if (shift)
        for (int32_t i = 0; i < n; i++)
            line[i] = uint8_t(line[i] >> shift);
}

void AddScaledLine8(uint8_t *dst, const uint8_t *src, int32_t n, uint32_t k)
{
    // k is in 256ths: 100 + (200 * 128 >> 8) = 200. A result above 255 wraps, so the caller must
    // choose k to keep the sum in range.
    for (int32_t i = 0; i < n; i++)
        dst[i] = uint8_t(dst[i] + (src[i] * k >> 8));
}

void ReduceLineMin4(uint8_t *dst, const uint8_t *src, int32_t n)
{
    // dst takes part in the minimum, so it has to be preset, for instance to 255, and repeated
    // calls merge several lines. The last group may be short: 6 pixels make groups of 4 and 2.
    for (; n > 0; n -= 4, src += 4, dst++)
        *dst = std::min(*dst, *std::min_element(src, src + std::min(n, 4)));
}
