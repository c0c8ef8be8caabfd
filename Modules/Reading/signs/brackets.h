// Brackets, whose shape alone is easily mistaken, are told by the ones that they belong to.
#pragma once

#include <vector>

#include "print/place.h"

namespace reading {

void correct_brackets(std::vector<PlacedLetter> &line);

} // namespace reading
