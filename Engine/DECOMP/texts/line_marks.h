// What the text lines of a block have in common: height, alignment, gaps, underlines, rules along the block's edges.
#pragma once

#include "DECOMP/page/page.h"

namespace decomp {

// Marks lines that begin with a large initial, and puts back the bottoms of words that were cut without need.
void MarkTallLines(Context &, int block);

void MarkLines(Context &, int block);

// Strokes of letters that were taken for ruling lines.
void DropRulesInText(Context &);

} // namespace decomp
