// Pictures of a list that touch each other, or nearly do, hang together. The text beside them tells where they part: a row of a
// list has one picture, so there are as many as rows, and as far from each other. All lengths are those of the reduced page.
#pragma once

#include <vector>

#include "DECOMP/page/page.h"

namespace decomp {

// `page`: without ruling lines. `texts`: words, of the whole page. Nothing when the pictures are one.
std::vector<RECT> PartByRows(const Context &, const ReducedBitmap &page, const RECT &pictures,
                             const std::vector<RECT> &texts);

} // namespace decomp
