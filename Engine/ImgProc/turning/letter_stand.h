// How text stands, by the shapes of its letters.
#pragma once

#include <vector>

#include "ImgProc/turning/text_lines.h"

// 0 where the letters do not tell.
struct LetterStand {
    int level = 0; // 1 when their lines run across the page, -1 when they run down it
    int up = 0;    // 1 upright, -1 upside down, along the lines that are asked for
};

LetterStand stand_of_letters(CImage &bin, const std::vector<Glyph> &letters, bool vertical);
