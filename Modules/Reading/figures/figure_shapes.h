// Figures that are misread though they are printed clearly: 3,534.50 as 3,934.50.
//
// Nothing in a number tells that one of its figures is wrong. But the page's other figures are set in the same type: one
// that looks like its fives, and like none of its nines, is a five.
#pragma once

#include "print/zones.h"

namespace reading {

// The zones of the page's jobs. One that takes only some figures keeps what was read.
void correct_figures(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
