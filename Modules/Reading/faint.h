// Dashes that are too thin for the black-and-white page, found in its shades of grey.
#pragma once

#include "lines.h"
#include "shades.h"

namespace reading {

// Adds them to the ink and to their lines. The rules are those that were taken out of the ink.
void find_faint_dashes(const Shades &shades, const std::vector<Box> &rules, Ink &ink, std::vector<TextLine> &lines);

} // namespace reading
