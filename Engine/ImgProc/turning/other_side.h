// Print that shows through from the other side of the sheet.
#pragma once

#include <vector>

#include "img.h"

struct LinesOfSides {
    std::vector<RECT> own, other;
};

// `print` is a page with all its print, `ink` the same with nothing but its dark one: the pale lines are sorted. `other` is empty
// unless some read better mirrored.
LinesOfSides lines_of_sides(CImage &print, CImage &ink);
