// "69.334" for "69,334", and "4," for "4.": the others of the page tell how far the tails of its commas reach.
#pragma once

#include "print/zones.h"

namespace reading {

void compare_commas(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
