// Small tables in the gaps between stacked, aligned blocks.
#include "steps.h"

namespace decomp {

void GroupAlignedColumns(Context &) {}

} // namespace decomp
