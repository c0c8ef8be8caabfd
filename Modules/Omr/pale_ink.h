// Ink that a page in black and white loses beside darker print: pencil, thin lines.
#pragma once

#include "zone_reader.h"

namespace zones {

// The zone with all ink that is clearly darker than the paper around it; without any where the page has no greys.
Zone pale_twin(const Zone &zone);

} // namespace zones
