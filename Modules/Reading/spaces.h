// Where words begin.
#pragma once

#include <optional>
#include <vector>

#include "place.h"

namespace reading {

// `blobs` are those of the line.
void correct_spaces(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

// The distance of a typewriter's letters; 0 for other print, whose letters are not equally wide, and nothing where too few
// letters tell.
std::optional<float> pitch_of(const std::vector<PlacedLetter> &line);

} // namespace reading
