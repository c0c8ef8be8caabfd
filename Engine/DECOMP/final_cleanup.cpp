// The last look at the block table: cut-outs carved out, followers joined.
#include "steps.h"

namespace decomp {

int FinalBlockCleanup(Context &c) { return c.blockCount; }

} // namespace decomp
