// Byte-run code of a line.
//
// A control byte up to 128 is followed by that many bytes and one more; a higher one by a byte that is repeated
// 257 - control times. The coder writes 3 to 128 equal bytes as a repeat and never uses control 128.
#include <algorithm>

#include "qvkit/kernels.h"

namespace {

constexpr int32_t LONGEST_LITERAL = 127, LONGEST_REPEAT = 128;

int32_t equal_bytes(const uint8_t *src, int32_t n)
{
    int32_t count = 1;
    while (count < n && src[count] == src[0])
        count++;
    return count;
}

// Bytes up to the next three equal ones.
int32_t literal_bytes(const uint8_t *src, int32_t n)
{
    int32_t count = 0;
    while (n - count >= 3 && count < LONGEST_LITERAL) {
        if (src[count] == src[count + 1] && src[count] == src[count + 2])
            return count;
        count++;
    }
    return n - count < 3 && count < LONGEST_LITERAL - 2 ? n : count; // the last two would cost a control byte
}

// Walks the groups of a coded line; put(source, count, step) takes a literal group with step 1, a repeat with 0.
template <class Put>
int32_t unpack(int32_t n, const uint8_t *src, Put put)
{
    const uint8_t *const start = src;
    while (n > 0) {
        int32_t control = *src++, literal = control <= 128;
        int32_t count = literal ? control + 1 : 257 - control;
        put(src, std::min(count, n), literal);
        src += literal ? count : 1;
        n -= count;
    }
    return int32_t(src - start);
}

} // namespace

int32_t PackBitsLine(const uint8_t *src, uint8_t *dst, int32_t n)
{
    uint8_t *const start = dst;
    while (n > 0) {
        int32_t count = equal_bytes(src, std::min(n, LONGEST_REPEAT));
        if (count >= 3) {
            *dst++ = uint8_t(1 - count);
            *dst++ = *src;
        } else {
            count = literal_bytes(src, n);
            *dst++ = uint8_t(count - 1);
            dst = std::copy_n(src, count, dst);
        }
        src += count;
        n -= count;
    }
    return int32_t(dst - start);
}

int32_t UnpackBitsLine(uint8_t *dst, int32_t n, const uint8_t *src)
{
    return unpack(n, src, [&](const uint8_t *from, int32_t count, int32_t literal) {
        dst = literal ? std::copy_n(from, count, dst) : std::fill_n(dst, count, *from);
    });
}

int32_t SkipPackedLine(int32_t n, const uint8_t *src)
{
    return unpack(n, src, [](const uint8_t *, int32_t, int32_t) {});
}
