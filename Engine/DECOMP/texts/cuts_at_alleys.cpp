// Blocks end at alleys.
#include "DECOMP/columns/columns.h"
#include "DECOMP/texts/interrupted_text.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "measures.h"

namespace decomp {

namespace {

bool can_be_cut(const Block &b) { return b.active && b.active != GRIDDED && IsTextLike(b) && !b.passFlags; }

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

// Where a ruling line lies over the middle of a block; its ends may differ in height.
int height_over(const RuleLine &rule, const RECT &r)
{
    const int x = (r.left + r.right) / 2;
    return rule.y1 + int(Quotient(int64_t(rule.y2 - rule.y1) * (x - rule.x1), rule.x2 - rule.x1));
}

// The block becomes two, or ends at its own lines where they all stand on one side.
void end_at(Context &c, int i, int y)
{
    const Block &b = c.blocks[i];
    const auto first = c.lines.begin() + b.firstLine, end = first + b.lineCount;
    const auto above = std::count_if(first, end, [&](const TextLine &l) { return l.rect.bottom <= y; });
    const auto below = std::count_if(first, end, [&](const TextLine &l) { return l.rect.top >= y; });
    if (!b.lineCount || above + below < b.lineCount)
        return;
    if (above && below)
        SplitBlockAt(c, i, y, FIT_LEFT | FIT_RIGHT, FIT_LEFT | FIT_RIGHT);
    else if (below)
        BlockTopFromLines(c, i);
    else
        BlockBottomFromLines(c, i);
}

// Far into the columns on both sides, beside the alley or close to one of its ends.
bool crosses(const Context &c, const RuleLine &rule, const Alley &alley)
{
    constexpr int LEAST_INTO_COLUMN = 1; // inches
    constexpr int NEAR_END = 2;          // half an inch
    const int into = LEAST_INTO_COLUMN * c.xres, near = c.yres / NEAR_END;
    return rule.x1 < alley.rect.left - into && rule.x2 > alley.rect.right + into &&
           std::max(rule.y1, rule.y2) > alley.rect.top - near && std::min(rule.y1, rule.y2) < alley.rect.bottom + near;
}

// A ruling line that is drawn over several columns ends them all.
void cut_at_rules(Context &c)
{
    constexpr int SHORTER = 20; // a twentieth of an inch that the line may lack on each side of a block
    for (const RuleLine &rule : c.horizontalRules) {
        if (std::none_of(c.alleys.begin(), c.alleys.end(), [&](const Alley &alley) { return crosses(c, rule, alley); }))
            continue;
        for (int i = 0, end = c.blockCount; i < end; ++i) {
            stop_point();
            const Block &b = c.blocks[i];
            const RECT r = Widened(b.rect, -c.xres / SHORTER, 0);
            const int y = height_over(rule, b.rect);
            if (can_be_cut(b) && rule.x1 < r.left && rule.x2 > r.right && b.rect.top < y && b.rect.bottom > y)
                end_at(c, i, y);
        }
    }
}

} // namespace

// What stands above the alley, on its left, on its right and below becomes a block each.
void CutAtAlleys(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        stop_point();
        const Block &b = c.blocks[i];
        if (!can_be_cut(b))
            continue;
        const Alley *alley = AlleyAcross(c, b.rect);
        if (!alley)
            continue;
        TextAround parts(c, b, alley->rect);
        if (std::min(parts.words[LEFT], parts.words[RIGHT]) <= parts.wordsApart / 2) // the column runs around these
            continue;
        cut_words_across(parts, alley->rect);
        if (!ReplaceByParts(c, i, parts))
            continue;
        --i; // the next block has moved up
    }
    cut_at_rules(c);
}

} // namespace decomp
