// Units behind a number: the models read "Ib", "02", "pm", "mmol/I" and "5 Q" for pounds, ounces, micrometres, litres and ohms.
#pragma once

#include <vector>

#include "print/place.h"

namespace reading {

void correct_units(std::vector<PlacedLetter> &line);

} // namespace reading
