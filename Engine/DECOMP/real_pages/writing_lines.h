// Lines to write on: "Name ______ Born ______" is one line, however much room the answer has.
#pragma once

#include <vector>

#include "DECOMP/real_pages/rows.h"

namespace decomp {

struct Context;

// The areas of such rows below each other, from top to bottom.
std::vector<RECT> FindRowsToWriteOn(const Context &, const PageRows &);

} // namespace decomp
