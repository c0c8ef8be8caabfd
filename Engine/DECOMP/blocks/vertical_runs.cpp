// Blocks that continue each other downwards.
#include "DECOMP/blocks/block_kinds.h"
#include "DECOMP/steps.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

// Each block is linked to the first one that starts where it ends, with much the same sides.
void link_runs(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &upper = c.blocks[i];
        upper.next = -1;
        for (int j = c.firstWorking; IsLive(upper) && upper.next < 0 && j < c.blockCount; ++j) {
            const RECT &a = upper.rect, &b = c.blocks[j].rect;
            if (IsLive(c.blocks[j]) && OverlapAcross(a, b) && b.top > a.top && SameColumn(a, b, c.unit / 2 + 1) &&
                std::abs(b.top - a.bottom) <= c.unit / 10)
                upper.next = j;
        }
    }
}

enum class Fit { NONE, WHOLE, TRIMMED };

// Whether the union of two blocks is free, as it is or after white edges are cut off. Blocks that overlap one of the
// two already are not in the way.
Fit fit_together(const Context &c, int i, int j, RECT &both)
{
    const RECT a = c.blocks[i].rect, b = c.blocks[j].rect;
    const auto free = [&](const RECT &r) {
        for (int k = 0; k < c.blockCount; ++k) {
            const Block &other = c.blocks[k];
            if (other.active && Overlap(other.rect, r) && !Overlap(other.rect, a) && !Overlap(other.rect, b))
                return false;
        }
        return true;
    };
    both = Hull(a, b);
    if (free(both))
        return Fit::WHOLE;
    RECT trimmedA = a, trimmedB = b;
    // Cuts the block that reaches further, unless there is ink in what it would lose.
    const auto trim = [&](int32_t RECT::*side) {
        RECT &longer = (trimmedA.*side < trimmedB.*side) == (side == &RECT::left) ? trimmedA : trimmedB;
        const int to = (&longer == &trimmedA ? trimmedB : trimmedA).*side;
        const RECT lost = side == &RECT::left ? RECT{longer.left, longer.top, to, longer.bottom}
                                              : RECT{to, longer.top, longer.right, longer.bottom};
        if (longer.*side == to || RectHasInk(c, lost))
            return false;
        longer.*side = to;
        return true;
    };
    const bool left = trim(&RECT::left), right = trim(&RECT::right);
    both = Hull(trimmedA, trimmedB);
    return (left || right) && free(both) ? Fit::TRIMMED : Fit::NONE;
}

char merged_type(char a, char b)
{
    return a == b ? a : a == COLUMN || b == COLUMN ? char(COLUMN) : a == TABLE || b == TABLE ? char(TABLE) : char(0);
}

// Text joins a column only where it stands in it.
bool within_column(const Context &c, const RECT &column, const RECT &text)
{
    return text.left >= column.left - c.unit / 20 && text.left <= column.left + c.unit / 5 &&
           text.right >= column.right - c.unit / 5 && text.right <= column.right + c.unit / 20;
}

// One step along the run of block i; true when blocks changed.
bool merge_next(Context &c, int i)
{
    Block &a = c.blocks[i], &b = c.blocks[a.next];
    if (!b.active) {
        a.next = -1;
        return false;
    }
    const bool sameSides = a.rect.left == b.rect.left && a.rect.right == b.rect.right;
    if (sameSides && b.rect.top != a.rect.bottom)
        return false;
    RECT both;
    const Fit fit = fit_together(c, i, a.next, both);
    if (fit == Fit::NONE || (a.type == COLUMN && b.type != COLUMN && !within_column(c, a.rect, b.rect)) ||
        (b.type == COLUMN && a.type != COLUMN && !within_column(c, b.rect, a.rect))) {
        a.next = -1;
        return false;
    }
    if (fit == Fit::WHOLE) {
        a.rect.left = b.rect.left = both.left;
        a.rect.right = b.rect.right = both.right;
    }
    const char type = merged_type(a.type, b.type);
    if (b.rect.top > a.rect.bottom + c.unit / 50 || !type)
        return fit == Fit::WHOLE && !sameSides;
    a.rect = both;
    a.type = type;
    a.next = b.next;
    b.next = -1;
    b.active = REMOVED;
    return true;
}

} // namespace

void MergeVerticalRuns(Context &c)
{
    link_runs(c);
    for (bool changed = true; changed;) {
        stop_point();
        changed = false;
        for (int i = c.firstWorking; i < c.blockCount; ++i)
            if (c.blocks[i].active && c.blocks[i].next >= 0)
                changed |= merge_next(c, i);
    }
}

} // namespace decomp
