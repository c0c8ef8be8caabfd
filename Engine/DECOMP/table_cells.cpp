// Cells of a table from the ruling lines inside it.
#include "steps.h"

namespace decomp {

RuleCounts MarkBlockRules(Context &, const RECT &) { return {}; }
bool SplitTableBlock(Context &, int) { return false; }

} // namespace decomp
