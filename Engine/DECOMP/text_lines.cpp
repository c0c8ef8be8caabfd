// Words of every block, and the lines that they make.
#include "steps.h"

namespace decomp {

ZOVERR LinesFromSegmentation(Context &, bool) { return ZOV_OK; }
ZOVERR LinesFromWords(Context &, bool, const RECT *, int) { return ZOV_OK; }
ZOVERR BuildLines(Context &) { return ZOV_OK; }
ZOVERR BuildLastBlockLines(Context &) { return ZOV_OK; }
void ReindexBlocks(Context &) {}
void BlockTopFromLines(Context &, int) {}
void BlockBottomFromLines(Context &, int) {}
void BlockLeftFromLines(Context &, int) {}
void BlockRightFromLines(Context &, int) {}

} // namespace decomp
