// Large letters and numbers beside the first lines of a text: drop capitals, and the steps of a recipe.
#pragma once

#include "lines/lines.h"

namespace reading {

// Takes them out of the letters, from which lines are made: they would tie two lines together. A full stop goes along.
std::vector<std::vector<uint32_t>> take_initials(const Ink &ink, int capital, std::vector<uint32_t> &letters,
                                                 std::vector<uint32_t> &marks);

// Each goes with the topmost line on its right.
void give_initials(const Ink &ink, std::vector<std::vector<uint32_t>> initials, std::vector<TextLine> &lines);

} // namespace reading
