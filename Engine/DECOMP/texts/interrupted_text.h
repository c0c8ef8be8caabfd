// What is left of a text block around something that lies in its way: an alley, a picture, a quotation set large.
#pragma once

#include <numeric>

#include "DECOMP/page/page.h"

namespace decomp {

enum Part { ABOVE, LEFT, RIGHT, BELOW, INSIDE, PARTS };

struct TextAround {
    RECT rects[PARTS] = {};
    int words[PARTS] = {};
    int wordsApart = 0; // of captions and of texts across columns, in no part

    TextAround(const Context &, const Block &, const RECT &obstacle);
    int all() const { return std::accumulate(std::begin(words), std::end(words), 0); }
};

// Puts a block for each part, but INSIDE, in the place of a block. False when the table is full.
bool ReplaceByParts(Context &, int block, const TextAround &);

} // namespace decomp
