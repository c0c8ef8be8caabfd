// Marks in the page margins: specks and slivers go, columns of bullets or numbers stay.
#include "steps.h"

namespace decomp {

void DropMarginBlocks(Context &) {}
void FindMarkerColumns(Context &) {}
void AbsorbSlivers(Context &) {}

} // namespace decomp
