// Pictures in RTF, and shapes: they belong to the paragraph that they are written in, and stand at a place of the paper.
#pragma once

#include <string>

#include "document.h"

// As large as `size` on paper, twips.
std::string rtf_picture(const Picture &picture, SIZE size);

// Behind the text. Older programs leave it out.
std::string rtf_picture_behind(const Picture &picture, const RECT &place);

std::string rtf_panel(int color, const RECT &place);

// Paragraphs in a box that text does not run around. Older programs show the other ones in their place.
std::string rtf_text_box(const std::string &paragraphs, const RECT &place, const std::string &otherwise);
