// Black boxes with white print on them: heading bars, heads of tables, framed notices.
//
// Layout and recognition turn them over in their copies of a page, so that both see black text on white.
#ifndef DARK_BOXES_H
#define DARK_BOXES_H

#include "img.h"

#include <vector>

struct DarkBox {
    RECT inside;  // black from side to side, but for the print
    RECT outside; // with worn sides and rounded corners
};

// Of a black-and-white image.
std::vector<DarkBox> find_dark_boxes(CImage *image);

// Around the head of a table a frame stays.
void turn_dark_boxes(CImage *image, const std::vector<DarkBox> &boxes);

#endif
