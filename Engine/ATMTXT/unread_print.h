// Print that nobody could read: too coarse, in another script, or white on a dark ground. A document shows it as a picture.
#pragma once

#include "ATMTXT/page.h"

namespace atm {

// In the texts of the layout that hold no letter. Of a page that is laid out.
std::vector<RECT> find_unread_print(CImage &image, const Page &page);

} // namespace atm
