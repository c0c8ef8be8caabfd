// The bar codes of a zone.
#pragma once

#include <string>
#include <vector>

#include "img.h"
#include "types.h"

struct Reading {
    BarType type;
    std::string text; // Latin-1
    RECT rect;        // of the bars
};

// Searches the black-and-white image and measures the one that it was made from; factor: how much larger the first is.
// Coordinates are those of the black-and-white image. In reading order.
std::vector<Reading> read_zone(CImage &page, CImage &binary, float factor, const RECT &zone, const Enabled &enabled);
