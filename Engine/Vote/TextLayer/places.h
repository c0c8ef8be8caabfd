// Where a text layer and the recognised text have words in the same place.
#pragma once

#include <vector>

#include "Vote/word_bounds.h"

namespace voting {

// Words that hang together by links of their characters, such as "and the" and "andthe"; words without any, by their boxes.
// Both lists ascend.
struct Place {
    std::vector<uint32_t> layer, read;
};

struct Places {
    std::vector<Place> places;
    std::vector<uint32_t> ofLayer, ofRead; // of each word
};

Places find_places(const CVoteSync &sync, const Words &layer, const Words &read);

} // namespace voting
