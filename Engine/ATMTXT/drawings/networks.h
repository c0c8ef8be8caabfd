// Diagrams of boxes with words: organisation charts, flow charts, messages between offices.
#pragma once

#include "ATMTXT/drawings/drawn_pictures.h"
#include "ATMTXT/drawings/ink_cells.h"
#include "ATMTXT/page.h"

namespace atm {

// Around boxes that lines lead between. The boxes of forms and the cells of tables stand wall to wall, or alone. `ink` has no letters.
// Boxes and lines between which several arrows lead are a network, too.
std::vector<RECT> find_networks(Cells ink, const std::vector<POINT> &arrowHeads, const DrawnPictures &pictures,
                                const Page &page);

} // namespace atm
