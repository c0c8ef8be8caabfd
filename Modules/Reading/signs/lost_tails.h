// Commas of black-and-white pages that came out as full stops, since their tails were too thin for the page.
#pragma once

#include "print/zones.h"

namespace reading {

void read_lost_tails(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
