// Where things lie after a page was turned; the rotation is an IMG_ROTATE value, IMG_ROTATE_MIRROR may be added.
#pragma once

#include "img.h"

inline bool swaps_sides(int32_t rotation)
{
    rotation &= ~IMG_ROTATE_MIRROR;
    return rotation == IMG_ROTATE_RIGHT || rotation == IMG_ROTATE_LEFT;
}

// A rectangle of a page that had this size before the turn.
inline RECT turned(const RECT &r, int32_t width, int32_t height, int32_t rotation)
{
    RECT out = r;
    switch (rotation & ~IMG_ROTATE_MIRROR) {
    case IMG_ROTATE_RIGHT: out = {height - r.bottom, r.left, height - r.top, r.right}; break;
    case IMG_ROTATE_DOWN: out = {width - r.right, height - r.bottom, width - r.left, height - r.top}; break;
    case IMG_ROTATE_LEFT: out = {r.top, width - r.right, r.bottom, width - r.left}; break;
    }
    if (!(rotation & IMG_ROTATE_MIRROR))
        return out;
    if (swaps_sides(rotation)) // the page is now as high as it was wide
        return {out.left, width - out.bottom, out.right, width - out.top};
    return {width - out.right, out.top, width - out.left, out.bottom};
}
