// Whether black-and-white shapes are letters.
#pragma once

#include <cstddef>

class CImage;

// Letters have their likes beside them, on the same line; the blots of a photograph lie anywhere. `least` is the share of
// such letters among all shapes, in tenths.
bool shows_text(CImage *print, bool white, size_t least);
