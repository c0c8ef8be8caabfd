// The feet of letters, which tell print with serifs from other print.
#pragma once

#include "print/place.h"

namespace reading {

// How much wider the stems of a letter are where they end: 1 without serifs, 1.5 and more with them. 0 when the letter
// has no stem on the baseline.
float measure_foot(const PlacedLetter &letter);

} // namespace reading
