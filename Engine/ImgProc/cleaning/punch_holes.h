// Holes of a punch, which scanners show black.
#pragma once

#include <vector>

#include "img.h"

// Their boxes on a black-and-white page, near its edges.
std::vector<RECT> punch_holes(CImage &page);
