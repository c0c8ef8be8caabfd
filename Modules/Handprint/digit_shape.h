// The shape of a written digit as numbers that hardly change with size, slant and pen.
#pragma once

#include <array>

#include "pix.h"

namespace handprint {

constexpr int SHAPE_GRID = 6, SHAPE_DIRECTIONS = 8;
using Shape = std::array<float, SHAPE_GRID * SHAPE_GRID * SHAPE_DIRECTIONS>;

// Of all black pixels, turned by an angle. The length of the answer is 1, or 0 for an empty picture.
Shape shape_of(Pix *ink, float radians = 0);

} // namespace handprint
