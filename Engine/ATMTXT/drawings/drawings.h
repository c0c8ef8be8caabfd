// Drawings among the text of a page: circuits, curves, emblems, signatures. The layout makes pictures of what looks like one; what it
// leaves between the texts would be lost in a document.
#pragma once

#include "ATMTXT/page.h"

namespace atm {

struct Drawings {
    std::vector<RECT> places{};
    std::vector<RECT> texts{}; // that some of these reach around, as a signature does around the name below it
};

// Of a page whose lines, ruling lines and shades are known: places around ink that is none of them.
Drawings find_drawings(CImage &image, const Page &page);

} // namespace atm
