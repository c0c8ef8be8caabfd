// What tells an l, an I, a 1 and a bar apart, which are a single stroke in many typefaces.
#pragma once

#include "print/place.h"

namespace reading {

// Without a dot an i is none.
bool is_upright_stroke(const PlacedLetter &letter);
bool is_unbroken(const PlacedLetter &letter);

// A 1 has a flag on the left of its top; an I has none, or serifs on both sides. Its length, in heights of the letter.
float flag_of(const PlacedLetter &letter);
bool has_flag(const PlacedLetter &letter);

} // namespace reading
