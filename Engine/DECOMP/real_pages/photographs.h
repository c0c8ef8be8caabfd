// Photographs, as their shades show them: large areas without any paper in them, in many shades.
//
// In black and white a photograph falls into other pieces with every scanner, some like letters and some like rules. Its
// shades stay, be they grey or dots, so it is known before anything is looked at. One that was scanned without any is not.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

struct Context;

// In pixels of Context::image. Areas with lines of print in them are left out.
std::vector<RECT> FindPhotographs(const Context &);

} // namespace decomp
