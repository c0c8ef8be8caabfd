// Larger pictures of letters that are only a few pixels high, and softer ones of letters that fray.
#pragma once

#include "pix.h"

namespace reading {

// A grey picture, `factor` times as large; not for making smaller ones.
PixPtr enlarge(Pix *grey, float factor);

// Twice as large, and grey along the edges.
PixPtr enlarge_twice(Pix *picture);

// As seen from afar: the dots of a screen become the grey that they stand for.
PixPtr blur(Pix *picture, float pixels);

} // namespace reading
