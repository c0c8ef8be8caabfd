// Where letters and ruling lines lie on the page.
#pragma once

#include "rects.h"

namespace letters {

inline RECT box(const LETTER &l) { return {l.left, l.top, l.left + l.width, l.top + l.height}; }
inline RECT box(const tagZOVLINE &l)
{
    return {std::min(l.x1, l.x2), std::min(l.y1, l.y2), std::max(l.x1, l.x2), std::max(l.y1, l.y2)};
}

// Edges included: lines have no area.
inline bool touches(const RECT &a, const RECT &b)
{
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

} // namespace letters
