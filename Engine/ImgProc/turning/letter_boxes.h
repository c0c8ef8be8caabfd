// The boxes on a black-and-white page that can be letters.
#pragma once

#include "ImgProc/turning/text_lines.h"

// Of the letters. That of the file, unless they are far too small for it: on a page that lies on its side they look somewhat
// smaller than they are, and posters have large ones.
SIZE resolution_of_letters(CImage &bin);

// Their ids are their places in the list.
std::vector<Glyph> letter_boxes(CImage &bin, SIZE resolution);

// As they stand to text that runs down the page.
std::vector<Glyph> exchanged(std::vector<Glyph> glyphs);
