// The heads of arrows at the ends of ruling lines. No form and no table has them, flow charts and measured drawings do.
#pragma once

#include "ATMTXT/page.h"

namespace atm {

// Where they end, on the page. `bits` is the page in black and white, which may be larger.
std::vector<POINT> find_arrow_heads(const CImage &image, CImage &bits, const std::vector<RECT> &rules);

} // namespace atm
