// Single pixels of a 4-bit line.
#pragma once

#include <cstdint>

namespace nibbles {

inline uint8_t get(const uint8_t *line, int32_t x) { return x & 1 ? line[x >> 1] & 15 : line[x >> 1] >> 4; }

inline void put(uint8_t *line, int32_t x, uint8_t value)
{
    uint8_t &byte = line[x >> 1];
    byte = uint8_t(x & 1 ? (byte & 0xF0) | value : (byte & 15) | value << 4);
}

} // namespace nibbles
