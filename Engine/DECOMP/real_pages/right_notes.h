// Dates, places and page numbers at the right margin, each on the line that it belongs to.
#pragma once

#include <vector>

#include "DECOMP/real_pages/text_columns.h"

namespace decomp {

struct Context;

// The lines of the page that end with some at this edge: they, and the words before the white in front of them.
std::vector<RECT> LinesWithNotes(const Context &, int edge);

// Fewer than the lines that they stand beside, as other lines of the page have them.
bool AreRightNotes(const Context &, const Column &entries, const Column &notes);

} // namespace decomp
