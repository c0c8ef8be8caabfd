// The letter records of a page: baselines, sizes, stroke weights, bold words and word spaces, measured on the
// letters' own ink.
#pragma once

#include "print/zones.h"
#include "zovtypes.h"

namespace reading {

std::vector<LETTER> make_letters(const std::vector<ReadZone> &zones, int resolution, const Manner &manner);

} // namespace reading
