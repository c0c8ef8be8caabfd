// Larger pictures of letters that are only a few pixels high.
#pragma once

#include "pix.h"

namespace reading {

// A grey picture, `factor` times as large; not for making smaller ones.
PixPtr enlarge(Pix *grey, float factor);

// Twice as large, and grey along the edges.
PixPtr enlarge_twice(Pix *picture);

} // namespace reading
