// How high a letter stands above the line.
#pragma once

#include <algorithm>
#include <string_view>

#include "medians.h"
#include "print/place.h"

namespace reading {

// How far a letter's foot is above that of the letters around it, in heights of a tall one. `others`: what else may hang below
// the line, as old figures do.
inline float lift_of(const std::vector<PlacedLetter> &line, size_t i, float tall, std::u32string_view others = {})
{
    constexpr std::u32string_view HANGING = U"gjpqyQJ,;()[]{}|/_'\"*\u2018\u2019\u201C\u201D-\u2013\u2014";
    constexpr size_t BESIDE = 4;
    std::vector<int> feet;
    for (size_t j = i - std::min(i, BESIDE); j < std::min(line.size(), i + BESIDE + 1); ++j)
        if (j != i && HANGING.find(line[j].character.code) == HANGING.npos &&
            others.find(line[j].character.code) == others.npos)
            feet.push_back(line[j].box.bottom);
    return feet.empty() ? 0 : float(median(feet) - line[i].box.bottom) / tall;
}

} // namespace reading
