// Columns to rows, mirrored and shifted lines.
#include <algorithm>

#include "IMG/Kernels/bits.h"
#include "IMG/Kernels/nibbles.h"
#include "qvkit/kernels.h"

namespace {

// Turns eight rows of eight pixels, the first row in the highest byte, into their columns.
uint64_t transpose(uint64_t rows)
{
    uint64_t moved = (rows ^ rows >> 7) & 0x00AA00AA00AA00AA;
    rows ^= moved ^ moved << 7;
    moved = (rows ^ rows >> 14) & 0x0000CCCC0000CCCC;
    rows ^= moved ^ moved << 14;
    moved = (rows ^ rows >> 28) & 0x00000000F0F0F0F0;
    return rows ^ moved ^ moved << 28;
}

// Hands put(output byte, columns) the columns of up to eight lines at a time; step leads to the next line.
template <class Put>
void turn_column(const uint8_t *byte, ptrdiff_t step, int32_t n, Put put)
{
    for (int32_t done = 0; done < n; done += 8) {
        uint64_t rows = 0;
        for (int32_t i = 0, count = std::min(8, n - done); i < count; i++, byte += step)
            rows |= uint64_t{*byte} << (56 - 8 * i);
        put(done / 8, transpose(rows));
    }
}

} // namespace

void BitColumnToRowsLeft(const uint8_t *src, int32_t srcStride, int32_t x, int32_t n, uint8_t *dst, int32_t dstStride)
{
    turn_column(src + (x >> 3), srcStride, n, [=](int32_t byte, uint64_t columns) {
        for (int row = 0; row < 8; row++)
            dst[row * ptrdiff_t{dstStride} + byte] = uint8_t(columns >> (8 * row));
    });
}

void BitColumnToRowsRight(const uint8_t *src, int32_t srcStride, int32_t x, int32_t n, uint8_t *dst, int32_t dstStride)
{
    const uint8_t *bottom = bits::line_at(src, n - 1, srcStride) + (x >> 3);
    turn_column(bottom, -ptrdiff_t{srcStride}, n, [=](int32_t byte, uint64_t columns) {
        for (int row = 0; row < 8; row++)
            dst[row * ptrdiff_t{dstStride} + byte] = uint8_t(columns >> (56 - 8 * row));
    });
}

void ReverseBitsLine(const uint8_t *reversed, const uint8_t *src, int32_t n, uint8_t *dst)
{
    const int32_t bytes = (n + 7) >> 3, over = n & 7;
    if (!over) {
        for (int32_t i = bytes; i > 0; i--)
            *dst++ = reversed[src[i - 1]];
        return;
    }
    for (int32_t i = bytes - 1; i >= 0; i--) { // the eight pixels that end inside byte i
        uint32_t before = i > 0 ? src[i - 1] : 0;
        *dst++ = reversed[uint8_t((before << 8 | src[i]) >> (8 - over))];
    }
}

void ShiftCopyBits(uint8_t *dst, const uint8_t *src, int32_t n, int32_t offset)
{
    int32_t bytes = (n + 7) >> 3;
    if (!offset) {
        std::copy_n(src, bytes, dst);
        return;
    }
    const uint8_t *const last = src + ((offset + n + 7) >> 3);
    for (; last - src > 8 && bytes >= 8; bytes -= 8, src += 8, dst += 8)
        store_word(dst, load_word(src) << offset | src[8] >> (8 - offset));
    for (; bytes > 0; bytes--, src++)
        *dst++ = uint8_t(src[0] << offset | (last - src > 1 ? src[1] >> (8 - offset) : 0));
}

void Column8ToRow(const uint8_t *src, uint8_t *dst, int32_t n, int32_t srcStep, int32_t dstStep)
{
    ptrdiff_t step = dstStep ? dstStep : 1;
    if (dstStep == -1)
        dst += n - 1;
    for (int32_t i = 0; i < n; i++)
        dst[i * step] = src[i * ptrdiff_t{srcStep}];
}

void Column24ToRow(const uint8_t *src, uint8_t *dst, int32_t n, int32_t srcStep, int32_t reverse)
{
    ptrdiff_t step = reverse ? -3 : 3;
    if (reverse)
        dst += 3 * ptrdiff_t{n - 1};
    for (int32_t i = 0; i < n; i++)
        std::copy_n(src + i * ptrdiff_t{srcStep}, 3, dst + i * step);
}

void Column4ToRow(const uint8_t *src, int32_t srcStride, int32_t x, int32_t n, uint8_t *dst, int32_t reverse)
{
    for (int32_t i = 0; i < n; i++)
        nibbles::put(dst, i, nibbles::get(bits::line_at(src, reverse ? n - 1 - i : i, srcStride), x));
}

void AndLine(uint8_t *dst, const uint8_t *src, int32_t bytes)
{
    for (int32_t i = 0; i < bytes; i++)
        dst[i] &= src[i];
}

void OrLine(uint8_t *dst, const uint8_t *src, int32_t bytes)
{
    for (int32_t i = 0; i < bytes; i++)
        dst[i] |= src[i];
}

void ReadBitsAlong(const uint8_t *bits, int32_t stride, int32_t x, int32_t y, const int8_t *steps, int32_t n,
                   uint8_t *out)
{
    for (int32_t i = 0;; i++) {
        if (!(i & 7))
            out[i >> 3] = 0;
        if (bits::is_black(bits::line_at(bits, y, stride), x))
            out[i >> 3] |= uint8_t(0x80 >> (i & 7));
        if (i >= n)
            return;
        x += *steps++;
        y += *steps++;
    }
}
