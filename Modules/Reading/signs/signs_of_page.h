// Signs that the text around them does not tell: "5 l" looks like 5 1, "51" like 5], and "£9.41" like 59.41. Their other prints
// on the page do.
#pragma once

#include "print/zones.h"

namespace reading {

void read_signs_of_page(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
