// Commas whose tail is a few specks, as find_faint_tails() leaves it: the models see full stops and colons.
#pragma once

#include "print/place.h"

namespace reading {

void read_faint_tails(std::vector<PlacedLetter> &line);

} // namespace reading
