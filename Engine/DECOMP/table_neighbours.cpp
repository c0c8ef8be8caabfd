// Text beside, above or below a table that belongs to it.
#include "steps.h"

namespace decomp {

bool TableNeighbourCuts(Context &) { return false; }

} // namespace decomp
