// The convex outlines of the letters of a page.
#pragma once

#include <vector>

#include "geometry.h"
#include "img.h"

// What a letter can be: no dust, no picture, no rule.
bool letter_sized(const RECT &box);

// Traces every letter from its seed and appends its convex outline to the nodes, clockwise. A letter that cannot be traced
// stays without.
void trace_letters(CImage &image, std::vector<IMG3D_LETTER> &letters, std::vector<IMG3D_NODE> &nodes);
