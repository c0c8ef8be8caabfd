// Whether a block holds letters or only specks and strokes.
#include "block_ops.h"

namespace decomp {

void CheckLetterContent(Context &, int) {}

} // namespace decomp
