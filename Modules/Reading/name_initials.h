// "Mercer, O." comes out as "Mercer, 0.": typewriters have one ring for both.
#pragma once

#include "place.h"

namespace reading {

// Words are known.
void read_name_initials(std::vector<PlacedLetter> &line);

} // namespace reading
