// Whether text stands on its head, by the shapes of its letters.
#pragma once

#include <vector>

#include "ImgProc/turning/text_lines.h"

// 1 upright, -1 upside down, 0 where the letters do not tell. The lines run across the page.
int stand_of_letters(CImage &bin, const std::vector<Glyph> &letters);
