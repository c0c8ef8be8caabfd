// Blocks end at alleys.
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

enum Part { ABOVE, LEFT, RIGHT, BELOW, PARTS };

struct Parts {
    RECT rects[PARTS] = {};

    Parts(const Context &c, const Block &b, const RECT &alley)
    {
        for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
            for (int s = c.lines[l].firstSegment; s < c.lines[l].firstSegment + c.lines[l].segmentCount; ++s) {
                const RECT &word = c.segments[s].rect;
                RECT &part = rects[part_of(word, alley)];
                part = Hull(part, word);
            }
        for (const auto &[upper, lower] : {std::pair(ABOVE, LEFT), {ABOVE, RIGHT}, {LEFT, BELOW}, {RIGHT, BELOW}})
            keep_apart(rects[upper], rects[lower]);
    }

private:
    static Part part_of(const RECT &word, const RECT &alley)
    {
        const int x = word.left + word.right, y = (word.top + word.bottom) / 2;
        return y < alley.top ? ABOVE : y >= alley.bottom ? BELOW : x < alley.left + alley.right ? LEFT : RIGHT;
    }

    // Long letters reach into the next line.
    static void keep_apart(RECT &upper, RECT &lower)
    {
        if (Empty(upper) || Empty(lower) || upper.bottom < lower.top)
            return;
        upper.bottom = (upper.bottom + lower.top) / 2;
        lower.top = upper.bottom + 1;
    }
};

} // namespace

// What stands above the alley, on its left, on its right and below becomes a block each.
void CutAtAlleys(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        stop_point();
        const Block b = c.blocks[i];
        if (!b.active || !IsTextLike(b) || b.active == GRIDDED || b.passFlags ||
            c.blockCount + PARTS > Context::MAX_BLOCKS)
            continue;
        const Alley *alley = AlleyAcross(c, b.rect);
        if (!alley)
            continue;
        const Parts parts(c, b, alley->rect);
        if (Empty(parts.rects[LEFT]) || Empty(parts.rects[RIGHT]))
            continue;
        Block part = b;
        part.table = nullptr;
        part.type = TEXT;
        part.flags &= FIXED_PITCH;
        DeleteBlock(c, i);
        for (const RECT &rect : parts.rects)
            if (part.rect = rect; !Empty(rect))
                AppendBlockCopy(c, part);
        --i; // the next block has moved up
    }
}

} // namespace decomp
