// The cells of a typewritten table are too short to tell that they are: "56.29" comes out as "56.2 9". All of them together tell
// it, and that no word ends where the next letter is a single step away.
#pragma once

#include "print/zones.h"

namespace reading {

void join_typewritten_cells(std::vector<ReadZone> &zones);

} // namespace reading
