// Slanted print.
#pragma once

#include "print/place.h"

namespace reading {

// How much better the strokes of a word stand upright when it is sheared back: above 1 for italics, below for others,
// 0 when the word has no letter that would tell.
float measure_slant(std::span<const PlacedLetter> word);

} // namespace reading
