// The same sheet falls into the same blocks, whatever scanner it lay on.
//
// A pixel more or less tips a threshold, and a column becomes a table, or a headline is read before another story. So a page
// is laid out again a little smaller. Where its words are then read in another order, it is laid out a little larger as
// well, and the layout that is most like the other two holds. Layouts run beside each other; the answer depends on the page
// alone.
#pragma once

#include "DECOMP/page/page.h"

namespace decomp {

// Answers as FindBlocks (DECOMP/flow.h).
ZOVERR FindSteadyBlocks(Context &);

} // namespace decomp
