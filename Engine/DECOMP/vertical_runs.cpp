// Blocks that continue each other downwards.
#include "steps.h"

namespace decomp {

void MergeVerticalRuns(Context &) {}

} // namespace decomp
