// Where words begin.
#pragma once

#include <optional>
#include <vector>

#include "print/place.h"

namespace reading {

// `blobs` are those of the line.
void correct_spaces(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

// The distance of a typewriter's letters; 0 for other print, whose letters are not equally wide, and nothing where too few
// letters tell.
std::optional<float> pitch_of(const std::vector<PlacedLetter> &line);

// Old print has thin spaces before a semicolon, a colon, an exclamation or question mark, behind an opening quotation mark and
// around a dash: "he said ; \u201C Yes". They are narrower than those between words. French has them in all print,
// Russian around its dashes, and there they do part words.
void join_thin_spaces(std::vector<PlacedLetter> &line);

} // namespace reading
