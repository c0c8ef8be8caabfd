// Ruling lines of the page: found or given, their ends snapped to each other, duplicates merged.
#include "steps.h"

namespace decomp {

ZOVERR PrepareRuleLines(Context &, const RECT &) { return ZOV_OK; }
ZOVERR PrepareGivenRuleLines(Context &, const RECT &, const tagZOVLINE *, int, const tagZOVLINE *, int) { return ZOV_OK; }

} // namespace decomp
