// Colons between figures: "15:32" may come out as "15232", which no reader would notice.
#pragma once

#include <vector>

#include "print/place.h"

namespace reading {

void read_colons_between_figures(std::vector<PlacedLetter> &line);

} // namespace reading
