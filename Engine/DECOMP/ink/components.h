// Connected components of a reduced bitmap, with what they enclose.
//
// Components join over corners too, and come in the order of their first pixels, row by row. Holes are white regions
// that touch only over edges and are enclosed by the component; what lies in a hole belongs to other components.
#pragma once

#include "DECOMP/page/page.h"

namespace decomp {

struct Run {
    int y, start, end;
};

struct Component {
    RECT box{};
    int ink = 0;           // its own pixels
    std::vector<Run> runs; // from top to bottom
};

std::vector<Component> FindComponents(const ReducedBitmap &);
// Only the boxes, when nothing else is asked for.
std::vector<RECT> FindComponentBoxes(const ReducedBitmap &);

struct Hole {
    RECT box{};
    int area = 0; // everything inside, other ink included
    int ink = 0;  // of other components inside
    std::vector<Run> runs;
};
// page is the bitmap that the component was found in; its ink counts.
std::vector<Hole> FindHoles(const Component &, const ReducedBitmap &page);

void Erase(ReducedBitmap &, const std::vector<Run> &);

} // namespace decomp
