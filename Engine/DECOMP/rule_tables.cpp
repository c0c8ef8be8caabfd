// Tables and text blocks that ruling lines show.
#include "steps.h"

namespace decomp {

void FindRuleTables(Context &) {}
void MergeRuledBlocks(Context &) {}

} // namespace decomp
