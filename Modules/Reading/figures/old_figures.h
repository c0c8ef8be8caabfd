// Old-style figures, most of them as low as small letters: 540.00 came out as $40.00, and 11 as II.
#pragma once

#include "print/zones.h"

namespace reading {

// The zones of these jobs. A limited one keeps what was read.
void read_old_figures(const std::vector<ZoneJob> &jobs, std::vector<ReadZone> &zones);

} // namespace reading
