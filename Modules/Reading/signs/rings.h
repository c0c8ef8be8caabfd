// Per cent signs and degrees have rings.
//
// One without any is another amount: "⅔", whose figures touch their stroke, is read as "%", and a raised "-2" as "°". It stays, but
// doubtful.
#pragma once

#include <vector>

#include "print/place.h"

namespace reading {

void doubt_signs_without_ring(std::vector<PlacedLetter> &line);

} // namespace reading
