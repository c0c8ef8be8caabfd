// The parts of correct_spaces(), each for the places that it knows.
#pragma once

#include "spaces/spaces.h"

namespace reading {

inline bool is_latin(char32_t code) { return (code >= U'A' && code <= U'Z') || (code >= U'a' && code <= U'z'); }

// From the middle of a letter to that of the next.
inline float step(const PlacedLetter &last, const PlacedLetter &next)
{
    return float(next.box.left + next.box.right - last.box.left - last.box.right) / 2;
}

// ---- numbers.cpp ----
void part_numbers(std::vector<PlacedLetter> &line);
void join_minus_signs(std::vector<PlacedLetter> &line);
void part_listed_numbers(std::vector<PlacedLetter> &line);
void join_typewritten_thousands(std::vector<PlacedLetter> &line);
void part_measures(std::vector<PlacedLetter> &line);

// ---- addresses.cpp ----
// `spaces`: the gaps between words, without those between columns; `height`: that of most letters.
void join_at_signs(std::vector<PlacedLetter> &line, const std::vector<int> &spaces);
void part_at_strokes(std::vector<PlacedLetter> &line, const std::vector<int> &spaces);
void join_addresses(std::vector<PlacedLetter> &line, const std::vector<int> &spaces, float height);

// ---- typewritten_words.cpp ----
bool has_narrow_spaces(const std::vector<PlacedLetter> &line, float pitch);
void part_typewritten(std::vector<PlacedLetter> &line, float pitch);
void join_typewritten(std::vector<PlacedLetter> &line);
void join_calls(std::vector<PlacedLetter> &line);

} // namespace reading
