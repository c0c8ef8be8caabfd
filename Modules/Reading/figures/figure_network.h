// Which figure stands in a place, told by its shades alone.
//
// The networks of lines see a figure among its neighbours, and in small or worn print they take a clear 5 for a 6. This one knows
// nothing but figures: bench/printed_figures.py teaches it them in hundreds of typefaces, printed well and badly.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "print/zones.h"

namespace reading {

// How likely each figure is, and last that it is none: a letter, a part of a figure, or two that touch.
using FigureLikelihoods = std::array<float, 11>;

std::vector<FigureLikelihoods> see_figures(const Bitmap &page, const Shades &shades, std::span<const Box> places);

} // namespace reading
