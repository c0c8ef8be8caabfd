// Dates, places and page numbers at the right margin, each on the line that it belongs to.
#pragma once

#include "DECOMP/real_pages/text_columns.h"

namespace decomp {

struct Context;

// Fewer than the lines that they stand beside, as other lines of the page have them.
bool AreRightNotes(const Context &, const Column &entries, const Column &notes);

} // namespace decomp
