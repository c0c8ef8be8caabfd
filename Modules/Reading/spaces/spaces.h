// Where words begin. `blobs` are those of the line.
#pragma once

#include <optional>

#include "print/place.h"

namespace reading {

struct ReadZone;

// ---- spaces.cpp ----
// Words that were parted or joined: in numbers, "7. 4", in addresses, "www. ports", at strokes, "21/44" for "21 / 44", and on a
// typewriter. steps.h has the parts of it.
void correct_spaces(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

// ---- typewritten_words.cpp ----
// The distance of a typewriter's letters; 0 for other print, whose letters are not equally wide, and nothing where too few
// letters tell.
std::optional<float> pitch_of(const std::vector<PlacedLetter> &line);

// ---- thin_spaces.cpp ----
// Old print has thin spaces before a semicolon, a colon, an exclamation or question mark, behind an opening quotation mark and
// around a dash: "he said ; \u201C Yes". They are narrower than those between words. French has them in all print,
// Russian around its dashes, and there they do part words.
void join_thin_spaces(std::vector<PlacedLetter> &line);

// ---- typewritten_tables.cpp ----
// The cells of a typewritten table are too short to tell that they are: "56.29" comes out as "56.2 9". All of them together
// tell it, and that no word ends where the next letter is a single step away. Nor does the white behind a till's point end one.
void join_typewritten_cells(std::vector<ReadZone> &zones);

} // namespace reading
