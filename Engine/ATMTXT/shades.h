// The bars, panels and table rows of another colour than the paper that text stands on.
#pragma once

#include "ATMTXT/page.h"

namespace atm {

// Of a page whose lines are laid out. Text on pictures has none: the picture is its ground.
std::vector<Shade> find_shades(CImage &image, const Page &page);

} // namespace atm
