// Underscores that were not read, in links and the names of functions.
//
// On an underline they are taken out with it and leave what looks like a space; the networks overlook those that lie deep.
#pragma once

#include "print/place.h"

namespace reading {

// The page has what was taken out of the ink.
void read_underscores(std::vector<PlacedLetter> &line, const Bitmap &page);

} // namespace reading
