// Where words begin.
#pragma once

#include <vector>

#include "place.h"

namespace reading {

void correct_spaces(std::vector<PlacedLetter> &line);

} // namespace reading
