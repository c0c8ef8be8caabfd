// Pounds, ounces and micrometres: alone behind a number, the models read "Ib", "02" and "pm".
#pragma once

#include <vector>

#include "place.h"

namespace reading {

void correct_units(std::vector<PlacedLetter> &line);

} // namespace reading
