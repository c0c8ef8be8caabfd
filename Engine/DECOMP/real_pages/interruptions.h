// What stands across several columns may head the text below it, or merely interrupt columns that go on behind it: a quotation,
// an advertisement.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

struct Block;
struct Context;

// Where columns pause, from the last lines above to the first ones below.
std::vector<RECT> FindInterruptions(const Context &, const std::vector<Block> &);

} // namespace decomp
