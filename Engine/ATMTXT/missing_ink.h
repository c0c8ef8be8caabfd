// What is printed on a page and would be missing in its document: drawings between texts, and print that nobody could read. A
// document shows it as a picture.
#pragma once

#include "ATMTXT/page.h"

namespace atm {

// Of a page that is laid out, with all its drawings.
std::vector<RECT> find_missing_ink(CImage &image, const Page &page);

} // namespace atm
