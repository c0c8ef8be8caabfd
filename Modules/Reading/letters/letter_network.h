// Which of the letters and figures that look alike stands in a place, told by its shades alone: bench/printed_letters.py teaches them.
#pragma once

#include <string_view>
#include <vector>

#include "print/zones.h"
#include "shapes/line_measures.h"

namespace reading {

inline constexpr std::u16string_view LOOKALIKES = u"1Iil|[]!T0OoDQ5S$\u00A3\u00A72Z8B";

// How likely each of them is, and last that it is none.
std::vector<float> see_letter(const PageToRead &page, const Box &letter, const LineMeasures &line);

} // namespace reading
