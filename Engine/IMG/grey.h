// How colours become grey.
#pragma once

#include <array>
#include <cstdint>

constexpr uint32_t RED_WEIGHT = 77, GREEN_WEIGHT = 150, BLUE_WEIGHT = 29; // in 1/256

constexpr int PALETTE_BYTES = 768; // red, green and blue of 256 colours

// 256 times the grey of a colour.
inline uint32_t brightness(const uint8_t *color)
{
    return RED_WEIGHT * color[0] + GREEN_WEIGHT * color[1] + BLUE_WEIGHT * color[2];
}

inline std::array<uint8_t, 256> greys_of(const uint8_t *palette)
{
    std::array<uint8_t, 256> greys;
    for (uint8_t &grey : greys) {
        grey = uint8_t(brightness(palette) >> 8);
        palette += 3;
    }
    return greys;
}
