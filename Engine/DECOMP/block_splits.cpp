// Blocks cut and joined by their text lines.
#include "steps.h"

namespace decomp {

void SplitBlocks(Context &) {}
bool CanSplitAt(const Context &, int, int) { return false; }
ZOVERR SplitBlockAt(Context &, int, int, int, int) { return ZOV_OK; }
ZOVERR MergeBlocks(Context &, int, int) { return ZOV_OK; }
ZOVERR AppendBlockCopy(Context &, const Block &) { return ZOV_OK; }
int CountBlocksOverlapping(const Context &, const RECT &) { return 0; }
int CountActiveOverlapping(const Context &, const RECT &) { return 0; }
void MergeSplitTitles(Context &) {}

} // namespace decomp
