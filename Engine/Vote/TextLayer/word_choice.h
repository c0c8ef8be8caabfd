// Whose words stand in each place of a page with a text layer.
#pragma once

#include "Vote/TextLayer/places.h"

namespace voting {

enum class Source : uint8_t { READ, LAYER, NONE };

// Typed letters lie where the page shows them, also when their font hides its encoding. Those of a layer that was read are
// spread over their words.
bool was_typed(const CVoteSync &sync);

std::vector<Source> choose_sources(const CVoteSync &sync, const Words &layer, const Words &read, const Places &places,
                                   bool typed);

} // namespace voting
