// What the ink of letters tells of their print, beside the letters themselves.
#pragma once

#include "print/place.h"
#include "print/zones.h"

namespace reading {

// `rules`: those that may underline it.
ReadLetter measure_letter(const PlacedLetter &letter, const std::vector<Box> &rules);

// Adds what only the letters of a word tell together: their slant.
void measure_words(const std::vector<PlacedLetter> &letters, ReadLine &line);

} // namespace reading
