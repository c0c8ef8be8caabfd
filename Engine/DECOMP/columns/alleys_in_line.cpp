// Two alleys in one line belong to the same two columns. What stands between them, such as quotations and pictures, may leave
// a few lines of these columns free, too few to show by themselves that they are two.
#include "DECOMP/columns/columns.h"

namespace decomp {

namespace {

constexpr int FEWEST_LINES = 2; // on each side
constexpr int BESIDE = 2;       // half an inch: words that are farther away do not stand beside the white

class Search {
public:
    explicit Search(const Context &c) : c_(c), words_(c.words), reach_(c.xres / BESIDE) {}

    // Adds the white between two alleys, as far as words stand on both of its sides and nothing in it.
    void add_between(const RECT &above, const RECT &below)
    {
        RECT free = {std::max(above.left, below.left), above.bottom, std::min(above.right, below.right), below.top};
        if (Width(free) < c_.gaps.least())
            return;
        for (const RECT &r : obstacles(free, TablesAcross(c_, {free.left, above.top, free.right, below.bottom}))) {
            add({free.left, free.top, free.right, r.top});
            free.top = std::max(free.top, r.bottom);
        }
        add(free);
    }

    std::vector<Alley> found;

private:
    // From top to bottom.
    std::vector<RECT> obstacles(const RECT &strip, std::vector<RECT> found) const
    {
        found.insert(found.end(), c_.photographs.begin(), c_.photographs.end());
        for (const RuleBox &box : c_.boxes)
            found.push_back(box.rect);
        for (const RuleLine &rule : c_.horizontalRules)
            found.push_back({rule.x1, std::min(rule.y1, rule.y2), rule.x2, std::max(rule.y1, rule.y2) + 1});
        words_.each_between(strip.top, strip.bottom, [&](const PageWord &word) {
            found.push_back(word.rect);
            return true;
        });
        std::erase_if(found, [&](const RECT &r) { return !Overlap(r, strip); });
        std::sort(found.begin(), found.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        return found;
    }

    void add(const RECT &white)
    {
        Words before, behind;
        if (white.top < white.bottom)
            words_.each_between(white.top, white.bottom, [&](const PageWord &word) {
                const RECT &r = word.rect;
                if (r.right <= white.left + 1 && white.left - r.right < reach_)
                    before.push_back(r);
                if (r.left >= white.right - 1 && r.left - white.right < reach_)
                    behind.push_back(r);
                return true;
            });
        if (std::min(RowsOf(before).size(), RowsOf(behind).size()) >= FEWEST_LINES)
            found.push_back({white, words_.height()});
    }

    const Context &c_;
    const PageWords &words_;
    const int reach_;
};

} // namespace

std::vector<Alley> AlleysInLine(const Context &c)
{
    Search search(c);
    for (const Alley &above : c.alleys) {
        const Alley *next = nullptr; // below it in its line
        for (const Alley &b : c.alleys)
            if (OverlapAcross(above.rect, b.rect) && b.rect.top >= above.rect.bottom &&
                (!next || b.rect.top < next->rect.top))
                next = &b;
        if (next && !above.sideBar)
            search.add_between(above.rect, next->rect);
    }
    return std::move(search.found);
}

} // namespace decomp
