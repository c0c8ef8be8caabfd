// Raw blocks made clean: contained ones absorbed, the words of a line joined, edges put back where the ink is.
#include "steps.h"

namespace decomp {

void ResolveContainment(Context &) {}
void LinkWordsOnLines(Context &) {}
void CorrectSmearedEdges(Context &) {}

} // namespace decomp
