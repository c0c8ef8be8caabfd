// Which pale print of a page belongs to this side of the sheet. Each black-and-white image that is made of the page asks for it,
// and lines have to be read to tell: the answers for the last pages are kept.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "img.h"

struct PaleSides {
    double ink = 0; // nothing paler than this share of the paper's level is of this side; 0 where nothing shows through
    std::vector<RECT> own; // but for these lines
};

// `size` is that of the black-and-white page.
std::shared_ptr<const PaleSides> known_sides(CImage &page, SIZE size, const std::function<PaleSides()> &look);
