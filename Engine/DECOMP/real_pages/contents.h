// Tables of contents and indexes: dots lead from the entries to their numbers, which end below each other.
//
// A column of entries is one text, and what stands beside it is another: their lines are so short, and so few of them stand
// level, that neither the white between two columns nor the rows of one show otherwise.
#pragma once

#include <vector>

#include "DECOMP/real_pages/alleys.h"

namespace decomp {

std::vector<RECT> ColumnsOfEntries(const Context &);

// At their right edge: numbers that get no shorter from top to bottom. Those of an index or a price list do. False
// as well for a column that cuts the lines of a wider text.
bool HoldsPageNumbers(const Context &, const RECT &column);

// Where they stand side by side and Context::alleys has no white between them yet, or only a part of it.
std::vector<Alley> AlleysBetweenEntries(const Context &, const std::vector<RECT> &columns);

} // namespace decomp
