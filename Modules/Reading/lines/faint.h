// What is too thin for the black-and-white page: dashes are found in its shades of grey, and of the tails of commas a few
// specks are left where it has none.
#pragma once

#include "lines/lines.h"
#include "lines/shades.h"

namespace reading {

// Adds them to the ink and to their lines. The rules are those that were taken out of the ink.
void find_faint_dashes(const Shades &shades, const std::vector<Box> &rules, Ink &ink, std::vector<TextLine> &lines);
// The same for full stops between letters, and for colons.
void find_faint_dots(const Shades &shades, const std::vector<Box> &rules, Ink &ink, std::vector<TextLine> &lines);

// Gives the specks to the lines of their commas. The models may overlook them there: read_faint_tails() does not.
void find_faint_tails(const Ink &ink, std::vector<TextLine> &lines);

} // namespace reading
