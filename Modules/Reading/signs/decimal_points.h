// Points between figures that came out as commas: 14,30 for 14.30.
#pragma once

#include "print/zones.h"

namespace reading {

void correct_decimal_points(std::vector<ReadZone> &zones);

} // namespace reading
