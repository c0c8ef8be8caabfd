// Signs that the ink shows better than the models read them.
#pragma once

#include <string_view>
#include <vector>

#include "print/place.h"

namespace reading {

// Mends the letters of a line. `allowed` is the zone's character set in UTF-8, empty: all.
void correct_signs(std::vector<PlacedLetter> &line, std::string_view allowed);

} // namespace reading
