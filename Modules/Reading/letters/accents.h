// Which accent a letter has.
#pragma once

#include "print/place.h"

namespace reading {

// The ink tells them apart, the models by the words they know: an English one reads "gruyére", a Dutch one "ingrediénten".
void correct_accents(std::vector<PlacedLetter> &line);

} // namespace reading
