// Tables seen in the arrangement of blocks: boxes, rows, label columns.
#include "steps.h"

namespace decomp {

void TablesFromBoxes(Context &) {}
void TablesFromRows(Context &) {}
void TablesFromLabelColumns(Context &) {}
bool TableGrowth(Context &) { return false; }

} // namespace decomp
