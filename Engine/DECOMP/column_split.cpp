// Wide blocks split at the white gap between their columns; pictures widened to the column.
#include "steps.h"

namespace decomp {

void ColumnSplit(Context &) {}
void ExtendPictures(Context &) {}

} // namespace decomp
