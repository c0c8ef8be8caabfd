// Quotations and headings set large between columns, as the words of the page show them.
#pragma once

#include <vector>

#include "DECOMP/real_pages/alleys.h"

namespace decomp {

// Large lines that lie across an alley's place, close above or below it, with text of the columns beside them. With the
// white above and below.
std::vector<RECT> QuotationsBetweenColumns(const Context &);

} // namespace decomp
