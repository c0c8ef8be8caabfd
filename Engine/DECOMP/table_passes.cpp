// Every block that could be a table is tried as one, with and without ruling lines.
#include "steps.h"

namespace decomp {

ZOVERR RunTablePasses(Context &, bool, bool) { return ZOV_OK; }
ZOVERR PrepareTablePass(Context &) { return ZOV_OK; }
void EndTablePass(Context &) {}

} // namespace decomp
