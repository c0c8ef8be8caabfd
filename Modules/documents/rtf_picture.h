// Pictures in RTF.
#pragma once

#include <string>

#include "document.h"

// As large as `size` on paper, twips.
std::string rtf_picture(const Picture &picture, SIZE size);

// The same behind the text, at that place of the paper. It belongs to the paragraph that it stands in; older programs leave it out.
std::string rtf_picture_behind(const Picture &picture, const RECT &place);
