// Print that nobody could read: too coarse, in another script, or white on a dark ground.
#pragma once

#include "ATMTXT/pixels.h"

namespace atm {

// Whether print stands in a part of the black-and-white page, and no dirt. `inch` in pixels.
bool holds_print(const Pixels &black, const RECT &area, int inch);

} // namespace atm
