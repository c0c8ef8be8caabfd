// Text stacked with aligned edges, and rules that underline text.
#include "steps.h"

namespace decomp {

void BandSimplePage(Context &) {}
void ChainAlignedText(Context &) {}
void AttachLastLines(Context &) {}
void AttachUnderRules(Context &) {}
void MergeRuleUnderLine(Context &) {}

} // namespace decomp
