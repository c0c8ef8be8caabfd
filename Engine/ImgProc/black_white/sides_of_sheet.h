// Print that shows through from the other side of the sheet is left out of a page.
#pragma once

#include "ImgProc/black_white/whole_pages.h"

// What became of its print. Hidden: it did not come out at all, and the page has to stay as it was cut. Cut once more on other
// grounds, the lines of a typed page fell apart.
enum class OtherSide { None, Hidden, Cleared };

// `out` is the page in black and white, as it was cut with this conversion. Where there are photographs, they are what is pale.
OtherSide clear_other_side(CImage *image, LineConversion conversion, const FoundOnPage &found, CImage *out);
