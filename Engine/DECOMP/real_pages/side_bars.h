// Side bars: dates, addresses, links beside running text.
#pragma once

#include <vector>

#include "DECOMP/real_pages/alleys.h"

namespace decomp {

// The white between running text and lines beside it that do not stand level with its own.
std::vector<Alley> AlleysOfSideBars(const Context &); // from Context::words

// The white at the folds of a leaflet.
std::vector<Alley> AlleysAtFolds(const Context &);

} // namespace decomp
