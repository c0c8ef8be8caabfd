// Letters in pieces: needle printers set them as dots, and worn heads, thin scans and coarse ones leave gaps in their strokes.
#pragma once

#include "lines/ink.h"

namespace reading {

// Makes one blob of each letter where a text has many of them: their upper and lower halves were read as two lines.
void join_broken_letters(Ink &ink);

} // namespace reading
