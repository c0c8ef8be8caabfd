// A host that wants a few fields or columns of a page gives no zones to the rest: it is neither a drawing around them nor missing.
#pragma once

#include "ATMTXT/drawings/ink_cells.h"
#include "ATMTXT/page.h"

namespace atm {

// All ink of the page, or where much print lies outside the zones, only strokes that lie in one as a whole.
struct WantedInk {
    Cells ink;
    std::vector<RECT> fields{}; // cells: the zones, where not all is wanted

    bool holds(const RECT &stroke) const; // cells
};

// Of a page that is laid out, with its ruling lines.
WantedInk wanted_ink(CImage &image, CImage &bits, const Page &page);

} // namespace atm
