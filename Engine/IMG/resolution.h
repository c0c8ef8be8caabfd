// Which pages can be worked on: with 75 to 2400 dots per inch. All sizes that the library looks for follow from it.
#pragma once

#include "img.h"

inline bool has_usable_resolution(const CImage &image)
{
    constexpr int32_t LEAST = 75, MOST = 2400;
    const auto usable = [](int32_t dpi) { return dpi >= LEAST && dpi <= MOST; };
    return usable(image.XRes()) && usable(image.YRes());
}
