// Print that shows through from the other side of the sheet.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "img.h"

struct PrintOfSides {
    std::vector<RECT> ownLines, otherLetters;
};

// Asked before the page is looked at closely. `page` is its black-and-white image, `ink` the same with nothing but dark print: mostly
// there is hardly any pale print, or its letters are plainly of this side.
bool may_show_other_side(CImage &page, CImage &ink);

// `print` is a page with all its print, `ink` the same with nothing but its dark one: the pale print is sorted, and no letter of the
// other side touches ink. Where the shapes of the letters do not tell, lines are read on a page with bolder ones.
PrintOfSides print_of_sides(CImage &print, CImage &ink, const std::function<std::unique_ptr<CImage>()> &make_legible);
