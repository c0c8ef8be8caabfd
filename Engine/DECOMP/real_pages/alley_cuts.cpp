// Blocks end at alleys.
#include "DECOMP/real_pages/interrupted_text.h"
#include "DECOMP/steps.h"
#include "Ground/stop_point.h"

namespace decomp {

// As much as the smearing grew every block was taken back from all, but those beside an alley had not grown that far.
void EndAtAlleys(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        if (!c.blocks[i].active || !IsTextLike(c.blocks[i]))
            continue;
        RECT &r = c.blocks[i].rect;
        const int reach = c.unit / 6;
        for (const Alley &alley : c.alleys) {
            const RECT &a = alley.rect;
            if (2 * (std::min(r.bottom, a.bottom) - std::max(r.top, a.top)) < Height(r))
                continue;
            if (r.right < a.left && r.right + reach >= a.left)
                r.right = a.left;
            if (r.left > a.right && r.left - reach <= a.right)
                r.left = a.right;
        }
    }
}

namespace {

// Words on both sides of a narrow gutter may have been taken for one.
void cut_words_across(TextAround &parts, const RECT &alley)
{
    RECT &left = parts.rects[LEFT], &right = parts.rects[RIGHT];
    const RECT ofLeft = {right.left, right.top, alley.left, right.bottom};
    const RECT ofRight = {alley.right, left.top, left.right, left.bottom};
    if (!Empty(ofLeft))
        left = Hull(left, ofLeft);
    if (!Empty(ofRight))
        right = Hull(right, ofRight);
    left.right = std::min(left.right, alley.right);
    right.left = std::max(right.left, alley.left);
}

} // namespace

// What stands above the alley, on its left, on its right and below becomes a block each.
void CutAtAlleys(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        stop_point();
        const Block &b = c.blocks[i];
        if (!b.active || !IsTextLike(b) || b.active == GRIDDED || b.passFlags)
            continue;
        const Alley *alley = AlleyAcross(c, b.rect);
        if (!alley)
            continue;
        TextAround parts(c, b, alley->rect);
        if (!parts.words[LEFT] || !parts.words[RIGHT])
            continue;
        cut_words_across(parts, alley->rect);
        if (!ReplaceByParts(c, i, parts))
            continue;
        --i; // the next block has moved up
    }
}

} // namespace decomp
