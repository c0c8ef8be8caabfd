// Which way up text stands, by its ascenders and descenders.
#pragma once

#include "ImgProc/text_lines.h"

struct UpDownVote {
    int direction = 0;           // 1 upright, -1 upside down, 0 undecided
    int confidence = 0;          // 300 and more is beyond doubt on a level page
    std::vector<TextLine> lines; // by their bottoms
};

// The glyphs must be level.
UpDownVote vote_up_down(const LinedGlyphs &text);
