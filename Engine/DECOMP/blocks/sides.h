// The sides of a rectangle seen along one axis, and those along the other: one rule for both directions.
#pragma once

#include "rects.h"

namespace decomp {

struct Sides {
    int32_t RECT::*start, RECT::*end, RECT::*low, RECT::*high;
};
constexpr Sides DOWNWARDS = {&RECT::top, &RECT::bottom, &RECT::left, &RECT::right};
constexpr Sides RIGHTWARDS = {&RECT::left, &RECT::right, &RECT::top, &RECT::bottom};

} // namespace decomp
