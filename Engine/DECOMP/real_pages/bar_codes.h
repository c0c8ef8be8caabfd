// Bar codes, which would draw the lines of text around them into a block that is no text.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

struct Context;

// In pixels of Context::image.
std::vector<RECT> FindBarCodes(const Context &);

} // namespace decomp
