// The straight sides of the blocks in a small picture, at four times its size.
#pragma once

#include <vector>

#include "img.h"

// A side, clockwise around its block.
struct BlockSide {
    int32_t x, y, dx, dy;
};

// The sides of the block whose outline begins at the seed, one after the other.
std::vector<BlockSide> block_sides(CImage &image, POINT seed, int32_t steps);
