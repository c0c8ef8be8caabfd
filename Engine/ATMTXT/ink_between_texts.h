// The part of a drawing that can be cut out as a picture without any text on it.
#pragma once

#include "ATMTXT/drawings/ink_cells.h"

namespace atm {

// Of all rectangles of an area that no text touches, the one with the most ink, around that ink. Cells.
RECT most_ink_between_texts(Cells &ink, Cells &texts, const RECT &area);

} // namespace atm
