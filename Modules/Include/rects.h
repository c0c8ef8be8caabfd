// Rectangles, for the library and its modules: right and bottom are exclusive, and a rectangle without area is empty.
//
// Three unions: Bounds takes the outermost edges, Hull passes over an empty side, and Unite (and Grow) answers an
// empty rectangle when either side is empty.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "zovtypes.h"

inline int Width(const RECT &r) { return r.right - r.left; }
inline int Height(const RECT &r) { return r.bottom - r.top; }
inline int64_t Area(const RECT &r) { return (int64_t{r.right} - r.left) * (int64_t{r.bottom} - r.top); }
inline bool Empty(const RECT &r) { return r.right <= r.left || r.bottom <= r.top; }
inline bool SameRect(const RECT &a, const RECT &b)
{
    return a.left == b.left && a.top == b.top && a.right == b.right && a.bottom == b.bottom;
}

// True when they share area; touching edges do not count.
inline bool Overlap(const RECT &a, const RECT &b)
{
    return a.right > b.left && b.right > a.left && a.bottom > b.top && b.bottom > a.top && !Empty(a) && !Empty(b);
}

// Edges included.
inline bool Contains(const RECT &outer, const RECT &inner)
{
    return outer.left <= inner.left && outer.right >= inner.right && outer.top <= inner.top &&
           outer.bottom >= inner.bottom;
}

inline bool OverlapAcross(const RECT &a, const RECT &b) { return a.left < b.right && b.left < a.right; }
inline bool OverlapDown(const RECT &a, const RECT &b) { return a.top < b.bottom && b.top < a.bottom; }

inline RECT Intersect(const RECT &a, const RECT &b)
{
    const RECT r = {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                    std::min(a.bottom, b.bottom)};
    return Empty(r) ? RECT{} : r;
}

inline RECT Bounds(const RECT &a, const RECT &b)
{
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

inline RECT Hull(const RECT &a, const RECT &b) { return Empty(a) ? b : Empty(b) ? a : Bounds(a, b); }
inline RECT Unite(const RECT &a, const RECT &b) { return Empty(a) || Empty(b) ? RECT{} : Bounds(a, b); }
inline void Grow(RECT &a, const RECT &b) { a = Unite(a, b); }

inline RECT Widened(const RECT &r, int across, int down)
{
    return {r.left - across, r.top - down, r.right + across, r.bottom + down};
}
inline RECT Widened(const RECT &r, int by) { return Widened(r, by, by); }

// What of `outside` lies above, below, to the left and to the right of `inside`.
inline std::array<RECT, 4> Rim(const RECT &inside, const RECT &outside)
{
    return {{{outside.left, outside.top, outside.right, inside.top},
             {outside.left, inside.bottom, outside.right, outside.bottom},
             {outside.left, inside.top, inside.left, inside.bottom},
             {inside.right, inside.top, outside.right, inside.bottom}}};
}
