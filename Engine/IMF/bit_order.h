// Bytes whose lowest bit holds the first pixel, turned into bytes whose highest bit does.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

inline uint64_t reversed_in_bytes(uint64_t word)
{
    word = (word >> 1 & 0x5555555555555555) | (word & 0x5555555555555555) << 1;
    word = (word >> 2 & 0x3333333333333333) | (word & 0x3333333333333333) << 2;
    return (word >> 4 & 0x0F0F0F0F0F0F0F0F) | (word & 0x0F0F0F0F0F0F0F0F) << 4;
}

inline void reverse_bit_order(uint8_t *bytes, size_t count)
{
    for (; count >= 8; bytes += 8, count -= 8) {
        uint64_t word;
        std::memcpy(&word, bytes, 8);
        word = reversed_in_bytes(word);
        std::memcpy(bytes, &word, 8);
    }
    for (; count; ++bytes, --count)
        *bytes = uint8_t(reversed_in_bytes(*bytes));
}
