// Pixels of print shops: how much cyan, magenta, yellow and black lies on the paper.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

inline void rgb_of_inks(const uint8_t *inks, uint8_t *rgb, size_t pixels)
{
    for (; pixels > 0; --pixels, inks += 4)
        for (int i = 0; i < 3; ++i)
            *rgb++ = uint8_t(255 - std::min(inks[i] + inks[3], 255));
}
