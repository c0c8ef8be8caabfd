// Numbers in the bytes of files: low ones begin with the lowest byte.
#pragma once

#include <cstdint>

inline uint16_t low16(const uint8_t *b) { return uint16_t(b[0] | b[1] << 8); }
inline uint32_t low32(const uint8_t *b) { return low16(b) | uint32_t(low16(b + 2)) << 16; }
inline uint64_t low64(const uint8_t *b) { return low32(b) | uint64_t(low32(b + 4)) << 32; }
inline uint16_t high16(const uint8_t *b) { return uint16_t(b[0] << 8 | b[1]); }
inline uint32_t high32(const uint8_t *b) { return uint32_t(high16(b)) << 16 | high16(b + 2); }

inline void put_low16(uint8_t *b, uint32_t value)
{
    b[0] = uint8_t(value);
    b[1] = uint8_t(value >> 8);
}
inline void put_low32(uint8_t *b, uint32_t value)
{
    put_low16(b, value);
    put_low16(b + 2, value >> 16);
}
inline void put_low64(uint8_t *b, uint64_t value)
{
    put_low32(b, uint32_t(value));
    put_low32(b + 4, uint32_t(value >> 32));
}
inline void put_high16(uint8_t *b, uint32_t value)
{
    b[0] = uint8_t(value >> 8);
    b[1] = uint8_t(value);
}
inline void put_high32(uint8_t *b, uint32_t value)
{
    put_high16(b, value >> 16);
    put_high16(b + 2, value);
}
