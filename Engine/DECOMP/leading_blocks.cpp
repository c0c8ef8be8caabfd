// Rules, boxes and pictures: gathered in the leading region, joined, and dropped where they mean nothing.
#include "steps.h"

namespace decomp {

void GatherLeadingBlocks(Context &) {}
void MergePictures(Context &) {}
void ExtendRules(Context &) {}
void DropShortRules(Context &) {}
void FillSmallBoxes(Context &) {}
void DropIsolatedRules(Context &) {}

} // namespace decomp
