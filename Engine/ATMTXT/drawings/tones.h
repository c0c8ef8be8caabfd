// Slices and bars of charts that are too pale for the black-and-white page.
#pragma once

#include "ATMTXT/drawings/drawn_pictures.h"
#include "ATMTXT/drawings/ink_cells.h"
#include "ATMTXT/page.h"
#include "ATMTXT/wanted_ink.h"

namespace atm {

// Makes ink of them. `inch` in cells.
void add_tones(Cells &cells, const WantedInk &wanted, const DrawnPictures &pictures, const std::vector<Shade> &panels,
               int inch);

} // namespace atm
