/* Bits as 64-bit words, for the library and its modules: rows of pixels, and streams whose first bit is the highest.
 *
 * The first bit of the bytes is the highest of the word, so that a whole word of pixels meets its left or right
 * neighbours by one shift.
 */
#ifndef BIT_WORDS_H
#define BIT_WORDS_H

#ifdef __cplusplus
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

/* From the order of bytes in memory, and back to it. */
inline uint64_t first_bit_highest(uint64_t word)
{
    return std::endian::native == std::endian::little ? __builtin_bswap64(word) : word;
}

/* Eight bytes, or the `count` that there are; missing ones are 0. */
inline uint64_t load_word(const uint8_t *bytes, int count = 8)
{
    uint64_t word = 0;
    std::memcpy(&word, bytes, count < 8 ? size_t(count) : 8);
    return first_bit_highest(word);
}

inline void store_word(uint8_t *bytes, uint64_t word, int count = 8)
{
    word = first_bit_highest(word);
    std::memcpy(bytes, &word, count < 8 ? size_t(count) : 8);
}

/* A mask of the first n bits, up to 64. */
inline uint64_t first_bits(int n) { return n <= 0 ? 0 : ~uint64_t{0} << (64 - n); }

/* For every pixel in word i of a row the one that lies `by` (1 to 63) to its left, or right. The row has a word before
 * and behind it. */
inline uint64_t left_of(const uint64_t *row, ptrdiff_t i, int by = 1) { return row[i] >> by | row[i - 1] << (64 - by); }
inline uint64_t right_of(const uint64_t *row, ptrdiff_t i, int by = 1)
{
    return row[i] << by | row[i + 1] >> (64 - by);
}

/* Set bits of every byte, each in its byte. The processors that the library must run on count no bits themselves. */
inline uint64_t bits_in_bytes(uint64_t word)
{
    word -= word >> 1 & 0x5555555555555555;
    word = (word & 0x3333333333333333) + (word >> 2 & 0x3333333333333333);
    return (word + (word >> 4)) & 0x0F0F0F0F0F0F0F0F;
}
#endif
#endif
