// Letters that stand twice side by side and are read once: 1.56 for 11.56, Part II for Part III.
#pragma once

#include <functional>
#include <vector>

#include "place.h"

namespace reading {

// `blobs` are those of the line.
void read_repeated_letters(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

// Figures that touch and are too wide for as many as were read, 29 for 299, are read by themselves.
void read_joined_figures(std::vector<PlacedLetter> &line,
                         const std::function<std::vector<PlacedLetter>(const Box &)> &read);

} // namespace reading
