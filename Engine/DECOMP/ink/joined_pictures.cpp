// Pictures that lie in each other's way become one, or are cut apart.
#include "DECOMP/ink/ink.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

// Blocks that overlap at an edge: the one that lies within the other's rows (or columns) gives way.
bool cut_apart(RECT &a, RECT &b)
{
    if (b.top <= a.top && a.bottom <= b.bottom) {
        if (a.left < b.left)
            a.right = b.left;
        else
            a.left = b.right;
    } else if (a.top <= b.top && b.bottom <= a.bottom) {
        if (a.left <= b.left)
            b.left = a.right;
        else
            b.right = a.left;
    } else if (b.left <= a.left && a.right <= b.right) {
        if (a.top < b.top)
            a.bottom = b.top;
        else
            a.top = b.bottom;
    } else if (a.left <= b.left && b.right <= a.right) {
        if (b.top < a.top)
            b.bottom = a.top;
        else
            b.top = a.bottom;
    } else {
        return false;
    }
    return true;
}

// Two pictures become one when pictures alone fill at least half of what lies around both.
bool pictures_fill(const Context &c, const RECT &r)
{
    int64_t filled = 0;
    for (int i = 0; i < c.blockCount; ++i) {
        const Block &b = c.blocks[i];
        if (!b.active || !Overlap(b.rect, r))
            continue;
        if (!IsPicture(b))
            return false;
        filled += Area(Intersect(b.rect, r));
    }
    return Area(r) / 2 <= filled;
}

bool merge_pictures_once(Context &c)
{
    bool changed = false;
    for (int i = 0; i < c.blockCount; ++i)
        for (int j = i + 1; j < c.blockCount; ++j) {
            Block &a = c.blocks[i], &b = c.blocks[j];
            if (!a.active || !b.active || !IsPicture(a) || !IsPicture(b) || !Overlap(a.rect, b.rect))
                continue;
            const RECT both = Bounds(a.rect, b.rect);
            if (Contains(a.rect, b.rect)) {
                b.active = REMOVED;
            } else if (Contains(b.rect, a.rect)) {
                a.active = REMOVED;
            } else if (pictures_fill(c, both)) {
                a.rect = both;
                b.active = REMOVED;
                changed = true;
            } else {
                changed |= cut_apart(a.rect, b.rect);
            }
        }
    return changed;
}

} // namespace

void MergeGraphicBlocks(Context &c)
{
    // Every change makes the pictures' common area smaller; the bound is for what rounding might do.
    for (int round = 0; round < Context::MAX_BLOCKS && merge_pictures_once(c); ++round)
        stop_point();
    RemoveDeadBlocks(c);
}

} // namespace decomp
