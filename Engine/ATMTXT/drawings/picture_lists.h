// Pictures of a list stand below each other. Their words stand beside them, and belong to no picture.
#pragma once

#include "ATMTXT/page.h"

namespace atm {

// Whether it is one of several pictures that have one size and no words between them.
bool is_of_list(const RECT &picture, const std::vector<RECT> &pictures, const Page &page);

// Whether a place holds so many pictures that the layout has found, and words beside them.
bool holds_list(const RECT &place, int fewest, const Page &page);

// Those that the layout has found.
std::vector<RECT> pictures_of(const Page &page);

} // namespace atm
