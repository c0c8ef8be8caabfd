// Whether texts that stand side by side belong together, line by line: names and amounts, years and what happened then.
//
// Steps that join such texts, or part them, ask here.
#pragma once

#include "DECOMP/real_pages/rows.h"

namespace decomp {

struct Context;

bool ReadTogether(const Context &, const Words &left, const Words &right);

// One is surely read after the other, also where nothing but the white between them tells that they are two.
bool ReadApart(const Context &, const Words &left, const Words &right);

} // namespace decomp
