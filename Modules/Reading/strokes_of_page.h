// "5 l" and "5l" look like numbers: 5 1, and 51.
#pragma once

#include "page.h"

namespace reading {

void read_litres_of_page(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
