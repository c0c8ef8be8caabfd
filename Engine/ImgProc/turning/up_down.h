// Which way up text stands, by its ascenders and descenders.
#pragma once

#include "ImgProc/turning/text_lines.h"

struct UpDownVote {
    int direction = 0;           // 1 upright, -1 upside down, 0 undecided
    int confidence = 0;          // 300 and more is beyond doubt on a level page
    std::vector<TextLine> lines; // by their bottoms
};

// A letter that rises above the small ones of its line, or hangs below them.
struct LetterMark {
    Glyph glyph;
    bool rises;
};

// The glyphs must be level. `marks` receives the letters that tell, for display.
UpDownVote vote_up_down(const LinedGlyphs &text, std::vector<LetterMark> *marks = nullptr);
