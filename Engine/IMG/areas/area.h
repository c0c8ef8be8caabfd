// Small things that all operations on areas share.
#pragma once

#include "img.h"

inline int32_t width_of(const RECT &rect) { return rect.right - rect.left; }
inline int32_t height_of(const RECT &rect) { return rect.bottom - rect.top; }

// A depth that every operation knows: 1, 4, 8 or 24.
bool plain_depth(int32_t bitsPerPixel);
