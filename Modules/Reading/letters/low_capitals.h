// Small letters that look like their capitals: "stations" comes out as "Stations", and "one" as "One". Their height tells.
#pragma once

#include <vector>

#include "print/place.h"

namespace reading {

void read_low_capitals(std::vector<PlacedLetter> &line);

} // namespace reading
