// Captions above and below pictures.
#include "steps.h"

namespace decomp {

void FindCaptions(Context &) {}
void FindCaptionsAgain(Context &) {}
int CaptionBelow(Context &, int, int, int, int, int, bool) { return -1; }
int CaptionAbove(Context &, int, int, int, int, int, bool) { return -1; }

} // namespace decomp
