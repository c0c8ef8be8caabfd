// Straight edges of a component's outline.
#include "segmentation.h"

namespace decomp {

bool AnalyseOutline(Context &, const ReducedBitmap &, const Component &, bool) { return false; }

} // namespace decomp
