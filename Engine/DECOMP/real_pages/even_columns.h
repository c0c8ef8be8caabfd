// White between columns of one width whose lines end in numbers, as those of an index do.
//
// It is found from single words, before any are joined: an index is full of numbers with much room between them, and where
// that much counts as a space, the words of two columns would become one.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

struct Context;
class PageWords;

std::vector<RECT> FindEvenGutters(const Context &, const PageWords &singleWords);

} // namespace decomp
