// Whose words stand in each place of a page with a text layer.
#pragma once

#include "Vote/TextLayer/places.h"

namespace voting {

enum class Source : uint8_t { READ, LAYER, NONE };

std::vector<Source> choose_sources(const CVoteSync &sync, const Words &layer, const Words &read, const Places &places);

} // namespace voting
