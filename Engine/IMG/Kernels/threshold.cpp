// Grey and colour lines cut to black and white by a threshold.
//
// Eight comparisons give eight bytes of all or no bits; masked with one bit each, their sum is the output byte.
#include "IMG/Kernels/bits.h"
#include "IMG/Kernels/nibbles.h"
#include "qvkit/kernels.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace {

// Compares pixels with a threshold and packs the answers eight to a byte, the first pixel in the
// highest bit, a set bit for a value below the limit. The area functions go line by line through
// write_span, which keeps the destination pixels on both sides of the span; the palette version
// first turns its colours into a table of decisions and then hands over to the plain one. The line
// function stands apart: it takes a new threshold for every eight pixels and overwrites whole
// bytes.
constexpr uint64_t EACH_BYTE = 0x0101010101010101;

using Eight = uint8_t __attribute__((vector_size(8)));

// The top byte of the product collects all eight bytes. They hold different single bits, so no sum
// passes 255 and nothing carries: 0x80 and 0x01 give 0x81.
uint8_t sum_of_bytes(Eight bytes)
{
    uint64_t word;
    std::memcpy(&word, &bytes, 8);
    return uint8_t(word * EACH_BYTE >> 56);
}

uint8_t cut_eight(const uint8_t *pixels, uint8_t threshold)
{
    constexpr Eight BITS = {0x80, 0x40, 0x20, 0x10, 8, 4, 2, 1};
    Eight values;
    std::memcpy(&values, pixels, 8);
    return sum_of_bytes(Eight(values < threshold) & BITS);
}

// Writes `width` pixels from x on; black(i) decides about pixel i, eight(i) about the eight from i on.
template <class Black, class EightBlack>
void write_span(uint8_t *line, int32_t x, int32_t width, Black black, EightBlack eight)
{
    // Counts pixels from the start of the span for both lambdas, so for_span has to visit the
    // bytes from left to right.
    int32_t i = 0;
    auto part = [&](uint8_t &byte, uint8_t mask) {
        uint8_t cut = 0;
        // The mask is tested first, so i moves on only for pixels inside the span.
        for (uint32_t bit = 0x80; bit; bit >>= 1)
            if (mask & bit && black(i++))
                cut |= uint8_t(bit);
        byte = uint8_t((byte & ~mask) | cut);
    };
    bits::for_span(line, x, x + width, part, [&](uint8_t *byte, ptrdiff_t count) {
        for (; count > 0; count--, i += 8)
            *byte++ = eight(i);
    });
}

template <class Black>
void write_span(uint8_t *line, int32_t x, int32_t width, Black black)
{
    write_span(line, x, width, black, [&](int32_t i) {
        uint8_t cut = 0;
        for (int k = 0; k < 8; k++)
            cut |= uint8_t(black(i + k) << (7 - k));
        return cut;
    });
}

} // namespace

void ThresholdArea(uint8_t *dst, int32_t dstStride, const uint8_t *src, int32_t srcStride, uint32_t threshold,
                   int32_t srcX, int32_t srcY, int32_t width, int32_t height, int32_t srcDepth, int32_t dstX,
                   int32_t dstY, uint32_t w1, uint32_t w2, uint32_t w3, const uint8_t *table)
{
    if (width < 1)
        return;
    const uint8_t low = uint8_t(threshold);
    for (int32_t line = 0; line < height; line++) {
        const uint8_t *in = bits::line_at(src, srcY + line, srcStride);
        uint8_t *out = bits::line_at(dst, dstY + line, dstStride);
        if (srcDepth == 8 && table) {
            in += srcX;
            write_span(out, dstX, width, [=](int32_t i) { return table[in[i]] == 1; });
        } else if (srcDepth == 8) {
            in += srcX;
            write_span(
                out, dstX, width, [=](int32_t i) { return in[i] < low; },
                [=](int32_t i) { return cut_eight(in + i, low); });
        } else if (srcDepth == 24) {
            in += 3 * ptrdiff_t{srcX};
            // Comparing with 256 times the threshold replaces a shift: at 128 a sum of 32767 is
            // black and 32768 is not, just as in the palette's table.
            write_span(out, dstX, width, [=](int32_t i) {
                const uint8_t *rgb = in + 3 * ptrdiff_t{i};
                return w1 * rgb[0] + w2 * rgb[1] + w3 * rgb[2] < threshold * 256;
            });
        } else {
            // Spreads 0 to 15 over 0 to 240, so a threshold of 128 makes the values 0 to 7 black.
            write_span(out, dstX, width, [=](int32_t i) { return nibbles::get(in, srcX + i) * 16 < low; });
        }
    }
}

void ThresholdAreaPal(uint8_t *dst, int32_t dstStride, const uint8_t *src, int32_t srcStride, uint32_t threshold,
                      int32_t srcX, int32_t srcY, int32_t width, int32_t height, int32_t srcDepth, int32_t dstX,
                      int32_t dstY, uint32_t w1, uint32_t w2, uint32_t w3, const uint8_t *palette)
{
    uint8_t table[256];
    const bool coloured = srcDepth == 8 && palette;
    // Reads 768 bytes of palette; the comparison stores 0 or 1, and 1 is what ThresholdArea takes
    // for black.
    if (coloured)
        for (int i = 0; i < 256; i++, palette += 3)
            table[i] = (w1 * palette[0] + w2 * palette[1] + w3 * palette[2]) >> 8 < threshold;
    ThresholdArea(dst, dstStride, src, srcStride, threshold, srcX, srcY, width, height, srcDepth, dstX, dstY, w1, w2,
                  w3, coloured ? table : nullptr);
}

void CutLineByThresholds(uint8_t *dst, const uint8_t *src, int32_t n, const uint8_t *thresholds)
{
#ifdef __SSE2__ // sixteen at once, whose bits the processor adds up itself
    const __m128i none = _mm_setzero_si128(), bits = _mm_set1_epi64x(0x0102040810204080);
    for (; n >= 16; n -= 16, src += 16, dst += 2, thresholds += 2) {
        const __m128i pixels = _mm_loadu_si128(reinterpret_cast<const __m128i *>(src));
        // The high half comes first in this call, so thresholds[1] goes to pixels 8 to 15.
        const __m128i limits = _mm_set_epi64x(int64_t(thresholds[1] * EACH_BYTE), int64_t(thresholds[0] * EACH_BYTE));
        // SSE2 has no unsigned byte comparison; the larger of both equals the pixel exactly when
        // the pixel is not below its limit.
        const __m128i light = _mm_cmpeq_epi8(_mm_max_epu8(pixels, limits), pixels);
        // Against zero, the sum of differences adds up each half on its own, which yields two
        // output bytes.
        const __m128i sums = _mm_sad_epu8(_mm_andnot_si128(light, bits), none);
        dst[0] = uint8_t(_mm_cvtsi128_si32(sums));
        dst[1] = uint8_t(_mm_extract_epi16(sums, 4));
    }
#endif
    for (; n >= 8; n -= 8, src += 8)
        *dst++ = cut_eight(src, *thresholds++);
    if (n > 0) {
        uint8_t cut = 0;
        for (int32_t i = 0; i < n; i++)
            cut |= uint8_t((src[i] < *thresholds) << (7 - i));
        *dst = cut;
    }
}
