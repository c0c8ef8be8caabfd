// The page's regular text columns.
#include "steps.h"

namespace decomp {

void MarkGridColumnText(Context &) {}
bool ColumnTextFits(Context &, int) { return false; }
int GridOf(const Context &, const RECT &) { return -1; }

} // namespace decomp
