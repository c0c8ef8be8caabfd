// Fours of which a black-and-white scan left little more than the stem: "$40.00" came out as "$10.00", without doubt.
#pragma once

#include "print/zones.h"

namespace reading {

// They are read as fours, and are doubtful. Where dust may look like one, a 1 is, too.
void read_faded_fours(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
