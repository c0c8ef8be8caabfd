// Drawings among the text of a page: circuits, curves, emblems, signatures. The layout makes pictures of what looks like one; what it
// leaves between the texts would be lost in a document.
#pragma once

#include "ATMTXT/page.h"

namespace atm {

// Of a page whose lines, ruling lines and shades are known: places around ink that is none of them.
std::vector<RECT> find_drawings(CImage &image, const Page &page);

} // namespace atm
