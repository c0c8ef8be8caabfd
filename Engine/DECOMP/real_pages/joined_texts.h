// Texts that belong together become one again, whatever has cut them on the way.
//
// Labels and their values, the two sides of a blackened passage, entries and the years at the right margin: the steps that find
// them join them here.
#pragma once

#include "DECOMP/context.h"

namespace decomp {

// No table, and nothing that lies across columns.
bool IsPlainText(const Block &);

// No other text reaches into the area.
bool HoldsOnly(const Context &, const RECT &area, const std::vector<int> &texts);

// They are one text, read where the first of them was. The other blocks are removed; the answer is the one that is left.
int JoinTexts(Context &, const std::vector<int> &texts);

} // namespace decomp
