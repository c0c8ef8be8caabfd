// Pale print as dark as ink, for those who look at the shapes of its letters.
#pragma once

#include <memory>
#include <vector>

#include "ImgProc/black_white/even_grounds.h"
#include "img.h"

// A grey copy, no finer than letters need. `cells` are those of the page's black-and-white image, which is so many pixels wide.
std::unique_ptr<CImage> with_stronger_print(CImage &page, const std::vector<CutCell> &cells, int width);
