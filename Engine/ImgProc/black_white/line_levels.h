// Grey levels of an area, from some of its lines: enough to tell its paper and its shades.
#pragma once

#include <algorithm>
#include <array>
#include <functional>

#include "IMG/image_calls.h"
#include "imgproc.h"

using LevelCounts = std::array<uint32_t, 256>;

inline LevelCounts levels_in(CImage *image, const RECT &area, int step)
{
    LevelCounts all{};
    for (int y = area.top; y < area.bottom; y += step) {
        LevelCounts line{}; // an image of fewer levels sets only its own
        const RECT row{area.left, y, area.right, y + 1};
        check(ImageHistogram(image, &row, line.data()));
        std::transform(all.begin(), all.end(), line.begin(), all.begin(), std::plus<>());
    }
    return all;
}
