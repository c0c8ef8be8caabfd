// What tells an l, an I, a 1 and a bar apart, which are a single stroke in many typefaces.
#pragma once

#include "print/place.h"

namespace reading {

// Without a dot an i is none.
bool is_upright_stroke(const PlacedLetter &letter);
bool is_unbroken(const PlacedLetter &letter);

// On the left of its top, as a 1; an I has none, or serifs on both sides.
bool has_flag(const PlacedLetter &letter);

} // namespace reading
