// The lines of a table that a typewriter draws with rows of hyphens or equal signs.
//
// They part its rows as a ruling line does. Cell by cell they would be read as dashes and underscores among the words.
#pragma once

#include "print/zones.h"

namespace reading {

// Takes them out of the ink, and answers where they were.
std::vector<Box> take_out_typed_rules(Ink &ink, const std::vector<TableCell> &cells);

} // namespace reading
