// Lines from one depth to another.
#include <algorithm>

#include "IMG/Kernels/bits.h"
#include "IMG/Kernels/nibbles.h"
#include "qvkit/kernels.h"
#include "zovcore.h"

namespace {

// Eight 1-bit pixels as eight bytes: 0 where black, 255 where white.
void eight_greys(uint8_t pixels, uint8_t *out)
{
    // The leftmost pixel sits in the highest bit: 0xA0 gives 0, 255, 0 and then 255 five times.
    constexpr uint8_t BITS[8] = {0x80, 0x40, 0x20, 0x10, 8, 4, 2, 1};
    for (int i = 0; i < 8; i++)
        out[i] = pixels & BITS[i] ? 0 : 255;
}

// Feeds a span of 1-bit pixels to put(greys, count), at most eight at a time.
template <class Put>
void expand(const uint8_t *src, int32_t firstBit, int32_t middleBytes, int32_t tailPixels, Put put)
{
    // The span is cut into the rest of its first byte, middleBytes whole bytes and tailPixels
    // pixels of one more. The first byte is read in any case, so an empty span still needs one.
    uint8_t greys[8];
    eight_greys(*src, greys);
    // A negative count means that the span begins and ends in the same byte. tailPixels is then
    // the bit where it ends, not a length: firstBit 2 and tailPixels 5 give the three pixels 2, 3
    // and 4.
    if (middleBytes < 0) {
        put(greys + firstBit, tailPixels - firstBit);
        return;
    }
    put(greys + firstBit, 8 - firstBit);
    while (middleBytes--) {
        eight_greys(*++src, greys);
        put(greys, 8);
    }
    // With no tail the span ends on a byte border, and the byte behind it, which may lie outside
    // the line, is not touched.
    if (tailPixels > 0) {
        eight_greys(*++src, greys);
        put(greys, tailPixels);
    }
}

// Callers shift the sum right by 8, so weights that add up to 256 keep the range: white gives 255
// * 256 >> 8 = 255. A larger total would be cut to its low byte there.
uint32_t weigh(const uint8_t *rgb, uint32_t w1, uint32_t w2, uint32_t w3)
{
    return w1 * rgb[0] + w2 * rgb[1] + w3 * rgb[2];
}

uint8_t *put_grey_as_rgb(uint8_t *dst, uint8_t grey)
{
    dst[0] = dst[1] = dst[2] = grey;
    return dst + 3;
}

} // namespace

void Bits1To8Line(const uint8_t *src, uint8_t *dst, int32_t firstBit, int32_t middleBytes, int32_t tailPixels)
{
    // dst is caught by reference because the pieces differ in length and each goes on where the
    // one before ended.
    expand(src, firstBit, middleBytes, tailPixels,
           [&](const uint8_t *greys, int count) { dst = std::copy_n(greys, count, dst); });
}

void Bits1To24Line(const uint8_t *src, uint8_t *dst, int32_t firstBit, int32_t middleBytes, int32_t tailPixels)
{
    expand(src, firstBit, middleBytes, tailPixels, [&](const uint8_t *greys, int count) {
        for (int i = 0; i < count; i++)
            dst = put_grey_as_rgb(dst, greys[i]);
    });
}

void Bits1To4Line(const uint8_t *src, uint8_t *dst, int32_t firstBit, int32_t middleBytes, int32_t tailPixels)
{
    // Counts pixels across the pieces, since two of them share a byte and a piece can end in the
    // middle of one.
    int32_t x = 0;
    expand(src, firstBit, middleBytes, tailPixels, [&](const uint8_t *greys, int count) {
        for (int i = 0; i < count; i++)
            nibbles::put(dst, x++, greys[i] & 15);
    });
}

void RgbToGrayLine(const uint8_t *src, uint8_t *dst, int32_t n, uint32_t w1, uint32_t w2, uint32_t w3)
{
    for (int32_t i = 0; i < n; i++)
        dst[i] = uint8_t(weigh(src + 3 * ptrdiff_t{i}, w1, w2, w3) >> 8);
}

void RgbToGray4Line(const uint8_t *src, uint8_t *dst, int32_t n, uint32_t w1, uint32_t w2, uint32_t w3)
{
    // Shifting by 12 takes off the 8 bits of the weights and the lower half of the grey: white,
    // 65280, becomes 15.
    for (int32_t i = 0; i < n; i++)
        nibbles::put(dst, i, uint8_t(weigh(src + 3 * ptrdiff_t{i}, w1, w2, w3) >> 12 & 15));
}

void Rgb32ToGrayLine(const uint8_t *src, uint8_t *dst, int32_t n, uint32_t w1, uint32_t w2, uint32_t w3)
{
    // The first of the four bytes carries no colour here; the weights apply to the three behind
    // it.
    for (int32_t i = 0; i < n; i++)
        dst[i] = uint8_t(weigh(src + 4 * ptrdiff_t{i} + 1, w1, w2, w3) >> 8);
}

void Rgb32To24Line(const uint8_t *src, uint8_t *dst, int32_t n)
{
    for (int32_t i = 0; i < n; i++, src += 4, dst += 3)
        std::copy_n(src + 1, 3, dst);
}

void PalToRgbLine(const uint8_t *src, uint8_t *dst, int32_t n, const uint8_t *palette)
{
    // Without a palette the pixel value is itself the grey.
    if (!palette) {
        for (int32_t i = 0; i < n; i++)
            dst = put_grey_as_rgb(dst, src[i]);
        return;
    }
    for (int32_t i = 0; i < n; i++)
        dst = std::copy_n(palette + 3 * src[i], 3, dst);
}

void Pal4ToRgbLine(const uint8_t *src, uint8_t *dst, int32_t n, const uint8_t *palette)
{
    // The palette is needed here, with 16 entries of three bytes.
    for (int32_t i = 0; i < n; i++)
        dst = std::copy_n(palette + 3 * nibbles::get(src, i), 3, dst);
}

void Gray4To24Line(const uint8_t *src, uint8_t *dst, int32_t first, int32_t n)
{
    // 17 spreads 0 to 15 over the full range by repeating the four bits: 0xA becomes 0xAA, 15
    // becomes 255. first may be odd; the output begins at dst regardless.
    for (int32_t i = 0; i < n; i++)
        dst = put_grey_as_rgb(dst, uint8_t(nibbles::get(src, first + i) * 17));
}

void Gray4To8Line(const uint8_t *src, uint8_t *dst, int32_t first, int32_t n)
{
    for (int32_t i = 0; i < n; i++)
        dst[i] = uint8_t(nibbles::get(src, first + i) * 17);
}

void Split4To8Line(const uint8_t *src, uint8_t *dst, int32_t n)
{
    // Values stay 0 to 15, unlike in Gray4To8Line(), so they can still serve as palette indexes.
    for (int32_t i = 0; i < n; i++)
        dst[i] = nibbles::get(src, i);
}

void Gray8To4Line(int32_t offset, uint8_t *dst, const uint8_t *src, int32_t n)
{
    src += offset;
    // The left pixel takes the upper half of the byte, and the lower four bits of both are
    // dropped: 0xAB and 0xCD become 0xAC.
    for (; n >= 2; n -= 2, src += 2)
        *dst++ = uint8_t((src[0] & 0xF0) | src[1] >> 4);
    if (n == 1)
        nibbles::put(dst, 0, src[0] >> 4);
}

void SwapRgbLine(const uint8_t *src, uint8_t *dst, int32_t n)
{
    for (int32_t i = 0; i < n; i++, src += 3, dst += 3) {
        uint8_t first = src[0], second = src[1], third = src[2]; // src may be dst
        dst[0] = third;
        dst[1] = second;
        dst[2] = first;
    }
}

void LutLine8(const uint8_t *src, uint8_t *dst, int32_t n, const uint8_t *table)
{
    for (int32_t i = 0; i < n; i++)
        dst[i] = table[src[i]];
}

void Lut4Line(const uint8_t *src, uint8_t *dst, int32_t n, const uint8_t *table)
{
    for (int32_t i = 0; i < n; i++)
        dst[i] = table[nibbles::get(src, i)];
}

// The caller owns the table of 256 bytes. It is null when memory runs out, which the loop
// condition checks before the first write.
uint8_t *PaletteToGrayLut(const uint8_t *palette, uint32_t w1, uint32_t w2, uint32_t w3)
{
    uint8_t *table = static_cast<uint8_t *>(ZovMemAlloc(ZOV_MEM_PLAIN, 256));
    for (int i = 0; table && i < 256; i++)
        table[i] = uint8_t(weigh(palette + 3 * i, w1, w2, w3) >> 8);
    return table;
}
