// Inner tools of the kernels: 1-bit lines read 64 pixels at a time.
//
// A word holds its leftmost pixel in the highest bit. Functions with a `last` pointer never read at or behind it.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "bit_words.h"
#include "qvkit/kernels.h"

namespace bits {

// Two bytes, the left one in the lower half.
inline uint16_t load_pair(const uint8_t *p)
{
    uint16_t pair;
    std::memcpy(&pair, p, sizeof pair);
    return std::endian::native == std::endian::little ? pair : __builtin_bswap16(pair);
}

// The bytes before `last`, at most eight, from the left; the rest is 0.
inline uint64_t load_tail(const uint8_t *p, const uint8_t *last)
{
    if (last - p >= 8)
        return load_word(p);
    uint64_t word = 0;
    for (int shift = 56; p < last; shift -= 8)
        word |= uint64_t{*p++} << shift;
    return word;
}

// What a span of pixels takes of its first and last byte.
inline uint8_t first_mask(int x0) { return uint8_t(0xFF >> (x0 & 7)); }
inline uint8_t last_mask(int x1) { return uint8_t(0xFF00 >> (x1 & 7)); }

// The number of black pixels in whole bytes. The bits of each byte are summed up in place, for as many words as a byte
// can hold; that runs in vectors.
inline int count(const uint8_t *bytes, size_t size)
{
    uint32_t total = 0;
    while (size >= 8) {
        const size_t words = size / 8 < 31 ? size / 8 : 31;
        uint64_t sums = 0;
        for (size_t i = 0; i < words; i++) {
            uint64_t word;
            std::memcpy(&word, bytes + 8 * i, 8);
            sums += bits_in_bytes(word);
        }
        sums = (sums & 0x00FF00FF00FF00FF) + (sums >> 8 & 0x00FF00FF00FF00FF);
        total += uint32_t(sums * 0x0001000100010001 >> 48);
        bytes += 8 * words;
        size -= 8 * words;
    }
    for (; size > 0; size--)
        total += BitCountTable[*bytes++];
    return int(total);
}

inline bool is_black(const uint8_t *line, int x) { return line[x >> 3] & (0x80 >> (x & 7)); }

inline const uint8_t *line_at(const uint8_t *bits, int y, int stride) { return bits + ptrdiff_t{y} * stride; }
inline uint8_t *line_at(uint8_t *bits, int y, int stride) { return bits + ptrdiff_t{y} * stride; }

// Calls middle(first byte, number of bytes) and edge(byte, mask) for the bytes that hold pixels x0 to x1 - 1.
template <class Byte, class Edge, class Middle>
inline void for_span(Byte *line, int x0, int x1, Edge edge, Middle middle)
{
    Byte *first = line + (x0 >> 3), *last = line + (x1 >> 3);
    if (first == last) {
        edge(*first, uint8_t(first_mask(x0) & last_mask(x1)));
        return;
    }
    if (x0 & 7)
        edge(*first++, first_mask(x0));
    middle(first, last - first);
    if (x1 & 7)
        edge(*last, last_mask(x1));
}

// Pixels of a line from x on, 57 of them at least, in the highest bits; white behind the byte of pixel end - 1.
class Window {
public:
    Window(const uint8_t *line, int end) : line_(line), last_(line + ((end + 7) >> 3)) {}
    uint64_t from(int x) const { return load_tail(line_ + (x >> 3), last_) << (x & 7); }

    static constexpr int WIDTH = 57;

private:
    const uint8_t *line_, *last_;
};

// Writes pixels from x on and keeps those before and after. Nothing is complete before finish().
class Writer {
public:
    Writer(uint8_t *line, int x)
        : byte_(line + (x >> 3)), pending_(x & 7), word_(uint64_t{*byte_} << 56 & first_bits(pending_))
    {
    }

    // The first n (up to 32) pixels of the word; the others must be white.
    void put(uint64_t word, int n)
    {
        word_ |= word >> pending_;
        pending_ += n;
        if (pending_ >= 32) {
            store(4);
            pending_ -= 32;
        }
    }

    void finish()
    {
        store(pending_ >> 3);
        if (pending_ & 7)
            *byte_ = uint8_t(word_ >> 56 | (*byte_ & first_mask(pending_)));
    }

private:
    void store(int bytes)
    {
        for (; bytes > 0; bytes--, word_ <<= 8)
            *byte_++ = uint8_t(word_ >> 56);
    }

    uint8_t *byte_;
    int pending_;
    uint64_t word_;
};

} // namespace bits
