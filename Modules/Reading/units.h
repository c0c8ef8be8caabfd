// Pounds and ounces: alone behind a number, the models read "Ib" and "02".
#pragma once

#include <vector>

#include "place.h"

namespace reading {

void correct_units(std::vector<PlacedLetter> &line);

} // namespace reading
