// Sections of a page: what stands above the end of one is read before what stands below it, in every column.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

struct SectionEnd {
    RECT line{};          // across the texts
    bool columns = false; // side by side above it and below it: an alley between them goes on
};

// `fifth` is a fifth of an inch.
std::vector<SectionEnd> EndsOfSections(const std::vector<RECT> &texts, const std::vector<RECT> &pictures, int fifth);

// A headline and the columns that it stands over though it is shorter than they are wide: nothing stands beside it, and they
// begin level below it. Empty for any other text. `texts` may hold pictures, too.
RECT HeadedColumns(const RECT &headline, const std::vector<RECT> &texts, int fifth);

// Where a sheet in landscape is folded, or two pages lie side by side: white parts it into halves or thirds.
std::vector<int> FoldsOf(const SIZE &page, const std::vector<RECT> &texts, int fifth);

} // namespace decomp
