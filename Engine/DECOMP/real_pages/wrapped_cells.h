#pragma once

#include <vector>

#include "DECOMP/real_pages/alleys.h"

namespace decomp {

struct Context;

// Tables whose cells are wrapped, from the words of the page alone: they are among Context::rows, and no alley runs through
// them. No table lies across a sure alley: one that prose, rules or panels made, before columns side by side were asked.
void KeepWrappedCells(Context &, const std::vector<Alley> &sure);

} // namespace decomp
