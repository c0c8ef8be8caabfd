// What the ink of letters tells of their print, beside the letters themselves.
#pragma once

#include "print/place.h"
#include "print/zones.h"

namespace reading {

// ---- measures.cpp ----
// `rules`: those that may underline it.
ReadLetter measure_letter(const PlacedLetter &letter, const std::vector<Box> &rules);

// Adds what only the letters of a word tell together: their slant.
void measure_words(const std::vector<PlacedLetter> &letters, ReadLine &line);

// ---- feet.cpp ----
// The feet of letters tell print with serifs from other print: how much wider the stems of a letter are where they end, 1 without
// serifs, 1.5 and more with them. 0 when the letter has no stem on the baseline.
float measure_foot(const PlacedLetter &letter);

// ---- slant.cpp ----
// How much better the strokes of a word stand upright when it is sheared back: above 1 for italics, below for others,
// 0 when the word has no letter that would tell.
float measure_slant(std::span<const PlacedLetter> word);

} // namespace reading
