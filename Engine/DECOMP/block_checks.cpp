// Blocks that are not what they seem: noise in margins, text in pictures, text across columns.
#include "steps.h"

namespace decomp {

void SettleSpanningBlocks(Context &) {}
void SettleKeptBlocks(Context &) {}
void DropSpecksOnPictures(Context &) {}
void DropTextFilledPictures(Context &) {}
void CutOutOfPictures(Context &) {}
void CheckMarginSlivers(Context &) {}
void CheckRulesAndSlivers(Context &) {}
void CheckThinBlocks(Context &) {}

} // namespace decomp
