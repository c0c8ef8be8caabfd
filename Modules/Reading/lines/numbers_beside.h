// Numbers in the middle beside a text of several lines, or in a disc that is higher than its line: the steps of instructions.
#pragma once

#include <span>

#include "lines/lines.h"

namespace reading {

// Takes them out of the letters, from which lines are made: no line is theirs. `capital`: height of a letter.
std::vector<std::vector<uint32_t>> take_numbers_beside(const Ink &ink, int capital, std::vector<uint32_t> &letters);

// A larger one was an initial until the lines were known.
bool stands_in_middle(const Ink &ink, std::span<const uint32_t> number, const std::vector<TextLine> &lines);

// Each goes before the first line of its text.
void give_numbers_beside(const Ink &ink, std::vector<std::vector<uint32_t>> numbers, std::vector<TextLine> &lines);

} // namespace reading
