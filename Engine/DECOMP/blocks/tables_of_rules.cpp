// Tables from stacks of horizontal rules.
#include "DECOMP/blocks/pipeline.h"

namespace decomp {

namespace {

// The nearest horizontal rule above (below) another that shares columns with it.
template <class Closer>
int nearest_rule(const Context &c, const RECT &r, Closer closer)
{
    int found = -1;
    for (int k = 0; k < c.firstWorking; ++k)
        if (const Block &b = c.blocks[k]; IsLiveHorizontalRule(b) && OverlapAcross(b.rect, r) &&
                                          closer(int(b.rect.top), found < 0 ? -1 : int(c.blocks[found].rect.top)))
            found = k;
    return found;
}

} // namespace

int RuleAbove(const Context &c, int i)
{
    const RECT &r = c.blocks[i].rect;
    return nearest_rule(c, r, [&](int top, int best) { return top < r.top && top > std::max(best, 0); });
}

int RuleBelow(const Context &c, int i)
{
    const RECT &r = c.blocks[i].rect;
    return nearest_rule(c, r, [&](int top, int best) { return top > r.top && (best < 0 || top < best); });
}

void RuleBandEnds(const Context &c, int i, int rule, int &left, int &right)
{
    const RECT r = c.blocks[rule].rect, &over = c.blocks[i].rect;
    const RECT band = {over.left, r.top - c.unit / 8, over.right, r.bottom + c.unit / 8};
    left = r.left;
    right = r.right;
    for (int k = 0; k < c.firstWorking; ++k)
        if (const Block &b = c.blocks[k]; IsLiveHorizontalRule(b) && Overlap(b.rect, band)) {
            left = std::min(left, int(b.rect.left));
            right = std::max(right, int(b.rect.right));
        }
}

namespace {

constexpr size_t FEWEST_RULES = 4;

// The rules above and below one whose ends agree with its own, at most two inches apart.
struct RuleStack {
    std::vector<int> rules;
    RECT rect;

    RuleStack(const Context &c, int first) : rules{first}, rect(c.blocks[first].rect)
    {
        climb(c, RuleAbove);
        climb(c, RuleBelow);
    }

private:
    void climb(const Context &c, int (*nextRule)(const Context &, int))
    {
        const RECT first = c.blocks[rules[0]].rect;
        for (int current = rules[0], next; (next = nextRule(c, current)) >= 0; current = next) {
            int left, right;
            RuleBandEnds(c, current, next, left, right);
            const RECT &r = c.blocks[next].rect;
            if (std::abs(r.top - c.blocks[current].rect.top) > 2 * c.unit || std::abs(left - first.left) > c.unit / 6 ||
                std::abs(right - first.right) > c.unit / 6)
                break;
            rules.push_back(next);
            rect = Bounds(rect, {left, r.top, right, r.bottom});
        }
    }
};

// What stands close above and below a table belongs to it.
RECT with_captions(Context &c, RECT r)
{
    for (int k : {CaptionBelow(c, r.left, r.right, r.bottom - 1, r.bottom, c.unit, true),
                  CaptionAbove(c, r.left, r.right, r.top, r.top + 1, c.unit, true)})
        if (k >= 0) {
            r = Bounds(r, c.blocks[k].rect);
            c.blocks[k].active = REMOVED;
        }
    return r;
}

} // namespace

void TablesFromRuleStacks(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        if (!IsLiveHorizontalRule(c.blocks[i]))
            continue;
        const RuleStack stack(c, i);
        if (stack.rules.size() < FEWEST_RULES)
            continue;
        int table = -1;
        RECT rect = stack.rect;
        for (int k = c.firstWorking; k < c.blockCount; ++k)
            if (Block &b = c.blocks[k]; IsLive(b) && Overlap(b.rect, stack.rect)) {
                rect = Bounds(rect, b.rect);
                table = table < 0 ? k : table;
                b.active = k == table ? LIVE : REMOVED;
            }
        if (table < 0)
            continue;
        for (int rule : stack.rules)
            c.blocks[rule].active = REMOVED;
        c.blocks[table].rect = with_captions(c, rect);
        SuspectTable(c.blocks[table]);
    }
}

} // namespace decomp
