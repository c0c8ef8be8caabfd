// The outline of a black shape as directions and as straight pieces.
#pragma once

#include <vector>

#include "ImgProc/rules/straight_edges.h"
#include "img.h"

// Steps along pixel edges (0 up, 1 right, 2 down, 3 left) as steps between pixels: 0 up, 1 up and right, and so on
// clockwise. `codes` is a closed chain.
std::vector<uint8_t> eight_directions(const uint8_t *codes, int count);

// The outline of the shape that holds a black pixel, in straight pieces placed end to end.
std::vector<PlacedVector> outline_vectors(CImage *image, POINT pixel);
