// Large figures and small words on one line: "1976  24M subscribers  64%", or a total beside its label.
//
// A line is read at the height of its letters. Where words of another size stand far beside them, each is read at its own.
#pragma once

#include "lines/lines.h"

namespace reading {

// The pieces of a line from left to right; the line itself when its print has one size.
std::vector<TextLine> pieces_of_one_size(const Ink &ink, const TextLine &line);

} // namespace reading
