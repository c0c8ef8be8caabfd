// Lines that fell into pieces, and lines that make a paragraph.
#include "steps.h"

namespace decomp {

void JoinGridLineBreaks(Context &) {}
void JoinHeadlinePieces(Context &) {}
void JoinSplitLines(Context &) {}
void BridgeLinePairs(Context &) {}
void MergeParagraphLines(Context &) {}
void MergeLineRuns(Context &) {}

} // namespace decomp
