// Neighbouring bands that make a table or one text.
#include "steps.h"

namespace decomp {

void MergeBands(Context &) {}

} // namespace decomp
