// What the pipeline's steps ask about single blocks.
#pragma once

#include "DECOMP/blocks/block_search.h"

namespace decomp {

inline bool IsLive(const Block &b) { return b.active == LIVE; }
inline bool IsLivePicture(const Block &b) { return IsLive(b) && IsPicture(b); }
inline bool IsLiveRule(const Block &b) { return IsLive(b) && b.type == RULE; }
inline bool IsLiveHorizontalRule(const Block &b) { return IsLive(b) && IsHorizontalRule(b); }
inline bool IsLiveBox(const Block &b) { return IsLive(b) && IsBox(b); }

// Space between the two; negative when they overlap.
inline int GapDown(const Block &upper, const Block &lower) { return lower.rect.top - upper.rect.bottom; }
inline int GapAcross(const Block &left, const Block &right) { return right.rect.left - left.rect.right; }

inline bool SmallerThan(const RECT &r, int size) { return Width(r) < size && Height(r) < size; }

// Both sides closer than the tolerance.
inline bool SameColumn(const RECT &a, const RECT &b, int tolerance)
{
    return Near(a.left, b.left, tolerance) && Near(a.right, b.right, tolerance);
}

constexpr int FAR = 0x7FFFFFFF; // distance to a neighbour that is not there

} // namespace decomp
