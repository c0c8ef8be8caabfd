// The ink of a zone from the page's own shades.
//
// The page in black and white that other engines read is made for print: there, pale boxes stay in one place and vanish in
// the next, and narrow ones may be taken for white print on black.
#pragma once

#include "img.h"
#include "pix.h"

namespace handprint {

struct PageInk {
    PixPtr pen;   // what is as dark as written digits
    PixPtr print; // with lines that are paler
};

// Of an area of the page, as large as wanted. Null where nothing stands out from the paper.
PageInk ink_of_page(CImage &page, const RECT &area, int width, int height);

} // namespace handprint
