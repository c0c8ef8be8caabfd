// Copying and clearing spans of bits, whatever bytes they begin in.

#include <algorithm>
#include <cstring>

#include "IMG/Kernels/bits.h"
#include "img.h"
#include "qvkit/kernels.h"

void CopyBits(uint8_t *destination, const uint8_t *source, int32_t offset, int32_t bits)
{
    ShiftCopyBits(destination, source + (offset >> 3), bits, offset & 7);
}

void CopyBitSpan(uint8_t *destination, int32_t destinationBit, const uint8_t *source, int32_t sourceBit, int32_t bits)
{
    if (bits <= 0)
        return;
    if ((destinationBit & 7) == (sourceBit & 7)) {
        const uint8_t *from = source + (sourceBit >> 3);
        uint8_t *base = destination + (destinationBit >> 3);
        const int32_t begin = destinationBit & 7;
        bits::for_span(
            base, begin, begin + bits,
            [&](uint8_t &byte, uint8_t mask) { byte = (byte & ~mask) | (from[&byte - base] & mask); },
            [&](uint8_t *first, ptrdiff_t count) { std::memmove(first, from + (first - base), count); });
        return;
    }
    const bits::Window window(source, sourceBit + bits);
    bits::Writer writer(destination, destinationBit);
    for (int32_t done = 0; done < bits; done += 32) {
        const int32_t count = std::min(32, bits - done);
        writer.put(window.from(sourceBit + done) & first_bits(count), count);
    }
    writer.finish();
}

void ClearRect(uint8_t *bits, uint32_t bytesPerLine, const RECT *rect)
{
    if (RIsRectEmpty(rect))
        return;
    for (int32_t y = rect->top; y < rect->bottom; ++y)
        bits::for_span(
            bits + ptrdiff_t(y) * bytesPerLine, rect->left, rect->right,
            [](uint8_t &byte, uint8_t mask) { byte &= ~mask; },
            [](uint8_t *first, ptrdiff_t count) { std::memset(first, 0, count); });
}
