// Small letters that look like their capitals are told by their height: "cups" behind a fraction comes out as "Cups".
#pragma once

#include <vector>

#include "place.h"

namespace reading {

void read_low_capitals(std::vector<PlacedLetter> &line);

} // namespace reading
