// Small, thin and clustered blocks joined with their neighbours.
#include "steps.h"

namespace decomp {

void AbsorbThinStrips(Context &) {}
void MergeSmallBlocks(Context &) {}
void BandSideBySide(Context &) {}
void MergeDownInBands(Context &) {}
void MergeStacked(Context &) {}
void MergeClusters(Context &) {}

} // namespace decomp
