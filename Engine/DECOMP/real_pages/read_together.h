// Whether texts that stand side by side belong together, line by line: names and amounts, years and what happened then.
//
// Every step that joins such texts, or parts them, asks here and nowhere else.
#pragma once

#include "DECOMP/real_pages/rows.h"

namespace decomp {

struct Context;

bool ReadTogether(const Context &, const Words &left, const Words &right);

} // namespace decomp
