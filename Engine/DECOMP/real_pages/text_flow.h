// How a text begins and ends, and how well it goes on in another.
//
// A sentence that breaks off at the end of a full line goes on with a small letter and without an indent; behind a short last
// line and a full stop a paragraph begins.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

struct Context;

struct TextEnds {
    enum Fill { FULL, NEARLY_FULL, SHORT, UNKNOWN };
    enum Begin { CAPITAL, QUOTE, SMALL, INDENTED };

    Fill lastLine = UNKNOWN;
    Begin begin = CAPITAL; // or a tall small letter
    bool stop = false;     // at the end
};

TextEnds EndsOf(const Context &, const std::vector<RECT> &lines);

// Above 0 where one text goes on in the other more often than not: the logarithm of how much more often texts with these ends
// follow each other than stand elsewhere on a page.
double GoesOn(const TextEnds &, const TextEnds &next);

} // namespace decomp
