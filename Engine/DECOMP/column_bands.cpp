// Column bands: stacks of blocks that share a free span of the page.
#include "steps.h"

namespace decomp {

void BuildColumnBands(Context &) {}
void MergeNarrowBands(Context &) {}
void DropMarginBands(Context &) {}
void FindTextArea(Context &) {}
void MergeRegularLines(Context &) {}

} // namespace decomp
