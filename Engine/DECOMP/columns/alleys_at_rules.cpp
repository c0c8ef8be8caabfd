// Where ruling lines end on both sides and none crosses: between tables side by side, or a table and a column of text; and
// between the boxes of a diagram.
#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

int end_of(const RuleLine &rule) { return rule.x + rule.length; }

// Between rows of pictures with frames, as between tables one below the other.
bool text_runs_between(const Context &c, int left, int right, int y, int other)
{
    const int quarter = (right - left) / 4;
    return c.words.any_in({left + quarter, std::min(y, other), right - quarter, std::max(y, other)});
}

// The gap behind one ruling line and before another, as far up and down from the first as lines end or begin there. Empty when
// one line alone does, when another runs across, or when more lines end or begin an inch around: faint ones are broken anywhere.
RECT gap_between(const Context &c, const std::vector<const RuleLine *> &rules, const RuleLine &first, int right)
{
    const int near = c.xres / 50, left = end_of(first);
    int ending = 0, beginning = 0;
    RECT gap = {left, INT32_MAX, right, 0};
    for (const RuleLine *rule : rules) {
        bool ends = Near(end_of(*rule), left, near), begins = Near(rule->x, right, near);
        if ((ends || begins) && text_runs_between(c, left, right, first.y, rule->y))
            ends = begins = false;
        ending += ends;
        beginning += begins;
        if (ends || begins) {
            gap.top = std::min(gap.top, rule->y);
            gap.bottom = std::max(gap.bottom, rule->y);
        }
    }
    const bool crossed = std::any_of(rules.begin(), rules.end(), [&](const RuleLine *rule) {
        return rule->y >= gap.top && rule->y <= gap.bottom && rule->x < gap.left && end_of(*rule) > gap.right;
    });
    const auto stray = std::count_if(rules.begin(), rules.end(), [&](const RuleLine *rule) {
        const auto strays = [&](int end, int at) { return Near(end, at, c.xres) && !Near(end, at, near); };
        return rule->y >= gap.top && rule->y <= gap.bottom && (strays(end_of(*rule), left) || strays(rule->x, right));
    });
    return ending > 1 && beginning > 1 && !crossed && stray < ending + beginning ? gap : RECT{};
}

// The titles of the tables stand over their first lines.
int top_with_titles(const Context &c, const RECT &gap)
{
    constexpr int TITLE = 2; // heights of a letter above the line
    int top = gap.top;
    bool before = false, behind = false, across = false;
    c.words.each_between(gap.top - TITLE * c.words.height(), gap.top, [&](const PageWord &word) {
        const RECT &w = word.rect;
        if (w.top + w.bottom >= 2 * gap.top)
            return true;
        top = std::min(top, int(w.top));
        const int middle = (gap.left + gap.right) / 2; // titles may hang out over their lines
        before |= w.right < middle;
        behind |= w.left > middle;
        across |= w.left <= middle && w.right >= middle;
        return !across;
    });
    return before && behind && !across ? top : gap.top;
}

// But for an arrow from one box to the other, which may have been taken for the beginning of a line there.
bool is_white(const Context &c, const RECT &gap)
{
    bool white = true;
    c.words.each_between(gap.top, gap.bottom, [&](const PageWord &word) {
        const RECT &r = word.rect;
        const bool isArrow = 4 * (std::min(r.right, gap.right) - std::max(r.left, gap.left)) > 3 * Width(gap) &&
                             (r.left >= gap.left || r.right <= gap.right);
        white = isArrow || !Overlap(r, gap);
        return white;
    });
    return white;
}

} // namespace

void FindAlleysBetween(Context &c, std::vector<RECT> boxes)
{
    const int narrowest = c.words.height();
    std::erase_if(boxes, [&](const RECT &box) { return c.words.in(box).empty(); });
    for (const RECT &left : boxes)
        for (const RECT &right : boxes) {
            const RECT gap = {left.right, std::max(left.top, right.top), right.left,
                              std::min(left.bottom, right.bottom)};
            if (Width(gap) >= narrowest && 2 * Height(gap) >= std::min(Height(left), Height(right)) &&
                is_white(c, gap) &&
                std::none_of(boxes.begin(), boxes.end(), [&](const RECT &box) { return Overlap(box, gap); }))
                AddAlley(c.alleys, {.rect = gap, .wordHeight = c.words.height(), .sparse = true});
        }
}

void FindAlleysBetweenRules(Context &c)
{
    const int narrowest = c.xres / 12, widest = c.xres / 2;
    std::vector<const RuleLine *> rules;
    for (const RuleLine &rule : c.horizontalRules)
        if (rule.length > c.xres)
            rules.push_back(&rule);
    std::vector<RECT> found;
    for (const RuleLine *before : rules)
        for (const RuleLine *behind : rules) {
            const int left = end_of(*before), right = behind->x;
            if (right - left < narrowest || right - left > widest)
                continue;
            RECT gap = gap_between(c, rules, *before, right);
            if (Empty(gap) ||
                std::any_of(found.begin(), found.end(), [&](const RECT &other) { return Overlap(other, gap); }))
                continue;
            gap.top = top_with_titles(c, gap);
            found.push_back(WithWhiteAboveAndBelow(c, gap));
            AddAlley(c.alleys, {found.back(), c.words.height()});
        }
}

} // namespace decomp
