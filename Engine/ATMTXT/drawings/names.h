// The words around a chart: the numbers of its axes, the names of its parts, its legend, and titles beside these.
#pragma once

#include "ATMTXT/drawings/drawn_pictures.h"
#include "ATMTXT/page.h"

namespace atm {

struct NamedChart {
    RECT rect{}; // with its names
    bool hasLegend = false;
};

NamedChart with_names(const RECT &chart, const DrawnPictures &pictures, const Page &page);

} // namespace atm
