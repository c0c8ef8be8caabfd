// Where a zone may hold bars.
//
// Bars have many edges across them and hardly any along them; text has both. So the zone is divided into small tiles,
// their edges are counted, and neighbouring tiles of one direction become a strip.
#pragma once

#include <vector>

#include "img.h"

struct Strip {
    RECT rect;
    bool upright; // the bars stand; else they lie, as on a page turned by 90 degrees
};

// Of a 1-bit image, from top to bottom.
std::vector<Strip> find_strips(const CImage &page, const RECT &zone);
