// Logos, icons and patterns that came out as a few letters.
#pragma once

#include "print/zones.h"

namespace reading {

// Takes their lines out of the zones of the page's jobs, before the cells of a row are joined.
void drop_drawings(const Bitmap &page, const std::vector<ZoneJob> &jobs, std::vector<ReadZone> &zones);

} // namespace reading
