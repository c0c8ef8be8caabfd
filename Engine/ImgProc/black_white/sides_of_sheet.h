// Print that shows through from the other side of the sheet is left out of a page.
#pragma once

#include "ImgProc/black_white/whole_pages.h"

enum class OtherSide { None, Hidden, Cleared }; // what became of its print

// `out` is the page in black and white, as it was cut with this conversion. Where there are photographs, they are what is pale.
OtherSide clear_other_side(CImage *image, LineConversion conversion, const FoundOnPage &found, CImage *out);
