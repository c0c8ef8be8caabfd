// Which sign stands in a place of a line, told by its shades alone: bench/printed_signs.py teaches them.
#pragma once

#include <string_view>
#include <vector>

#include "shapes/line_measures.h"
#include "shapes/page_shades.h"

namespace reading {

inline constexpr std::u32string_view EVERYDAY_SIGNS = UR"(%‰°ºª§&@#€£$µΩØ×±≤≥<>=+½¼¾²³¹•©®™†‡*|/\_~{}„“”"«»‘’'.,:-)";

// These it only tells from others: what raised figures mean tells the text (raised/raised.h), and all models know the straight mark.
inline constexpr std::u32string_view READ_ELSEWHERE = U"¹²³•\"";

// How likely each of them is, and last that it is none: a letter, a figure, a point, or a part of something.
std::vector<float> see_sign(const Bitmap &page, const Shades &shades, const Box &ink, const LineMeasures &line);

} // namespace reading
