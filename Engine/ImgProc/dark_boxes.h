// Black boxes with white print on them: heading bars, heads of tables, framed notices.
//
// Layout and recognition turn them over in their copies of a page, so that both see black text on white.
#ifndef DARK_BOXES_H
#define DARK_BOXES_H

#include "img.h"

#include <vector>

// Inside a black-and-white image, without the outermost pixels.
std::vector<RECT> find_dark_boxes(CImage *image);

void turn_dark_boxes(CImage *image, const std::vector<RECT> &boxes);

#endif
