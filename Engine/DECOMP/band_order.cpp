// Blocks sorted along their bands into reading order.
#include "steps.h"

namespace decomp {

void ComputeReadingOrder(Context &) {}

} // namespace decomp
