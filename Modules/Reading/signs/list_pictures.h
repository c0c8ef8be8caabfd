// Small pictures before the items of a list: shaded balls, icons.
#pragma once

#include "print/zones.h"

namespace reading {

// The models read "@" or "®]". What looks like that before several items, one below the other, becomes a ball.
// Zones that take only some characters keep what was read.
void read_list_pictures(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
