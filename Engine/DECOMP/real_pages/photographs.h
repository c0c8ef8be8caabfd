// Photographs, as the grey page shows them: large areas without any paper in them, in many shades.
//
// In black and white a photograph falls into other pieces with every scanner, some like letters and some like rules. Its
// shades stay, so where the page came in grey or colour it is known before anything is looked at.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

struct Context;

// In pixels of Context::image. Areas with lines of print in them are left out.
std::vector<RECT> FindPhotographs(const Context &);

} // namespace decomp
