// Overlapping blocks: cut by the rules and boxes that cross them, joined, or divided.
#include "steps.h"

namespace decomp {

void ResolveOverlapsAndGrid(Context &) {}

} // namespace decomp
