// Two columns of single lines with much room between them: the numbered questions of a form, exercises with room for the
// answers.
//
// Hardly any gap between words shows the white in the middle, for few lines stand level. That is what tells them from the rows
// of a table: on both sides lines stand alone, with nothing beside them.
#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

constexpr int NARROWEST = 2; // heights of a letter, of the white
constexpr size_t FEWEST_LINES = 3;

class Search {
public:
    explicit Search(const Context &c) : c_(c), height_(std::max(c.words.height(), 1)) {}

    std::vector<RECT> alleys() const
    {
        std::vector<RECT> found;
        std::vector<bool> seen(size_t(c_.words.count()));
        for (int first = 0; first < c_.words.count(); ++first) {
            if (seen[size_t(first)] || !begins_line(first))
                continue;
            std::vector<RECT> starts;
            for (int i = first; i < c_.words.count(); ++i) {
                const RECT &r = c_.words[i].rect, &edge = c_.words[first].rect;
                if (!Near(r.left, edge.left, height_ / 2) || !begins_line(i))
                    continue;
                if (c_.words.any_in({edge.left - NARROWEST * height_, edge.top, edge.left - height_ / 2, r.bottom}))
                    break;
                seen[size_t(i)] = true;
                starts.push_back(r);
            }
            if (const RECT white = white_before(starts); !Empty(white) && !is_known(white))
                found.push_back(white);
        }
        return found;
    }

private:
    // Behind nothing, or behind much white.
    bool begins_line(int word) const
    {
        const PageWord &w = c_.words[word];
        return w.before < 0 || w.rect.left - c_.words[w.before].rect.right > NARROWEST * height_;
    }

    RECT white_before(const std::vector<RECT> &starts) const
    {
        if (starts.size() < FEWEST_LINES)
            return {};
        const RECT edge = HullOf(starts);
        const Words before = c_.words.in({c_.area.left, edge.top, edge.left, edge.bottom}),
                    behind = c_.words.in({edge.left, edge.top, c_.area.right, edge.bottom});
        if (before.empty())
            return {};
        const Column left(before), right(behind);
        const RECT white = {left.rect.right, edge.top, edge.left, edge.bottom};
        return are_sparse(left, right) && are_sparse(right, left) && !is_crossed(white)
                   ? with_longer_column(white, left)
                   : RECT{};
    }

    // Far apart, and half of the lines at least stand alone; the first ones usually begin level.
    bool are_sparse(const Column &column, const Column &other) const
    {
        constexpr int APART = 250; // hundredths of a letter's height, from line to line
        constexpr int LEVEL = 25;  // hundredths of the lower one's height
        const auto alone = std::count_if(column.lines.begin(), column.lines.end(), [&](const RECT &line) {
            return std::none_of(other.lines.begin(), other.lines.end(),
                                [&](const RECT &r) { return StandLevel(line, r, LEVEL); });
        });
        return column.lines.size() >= FEWEST_LINES && alone > 1 && 2 * alone >= std::ssize(column.lines) &&
               100 * column.pitch() > APART * height_;
    }

    // The left one may go on below the last line of the right one.
    RECT with_longer_column(RECT white, const Column &left) const
    {
        constexpr int FARTHER = 125; // hundredths of the usual step
        const int step = FARTHER * left.pitch() / 100;
        int last = left.lines.back().top;
        c_.words.each_between(white.bottom, c_.area.bottom, [&](const PageWord &word) {
            const RECT &r = word.rect;
            if (r.top + r.bottom < 2 * white.bottom)
                return true;
            if (r.top - last > step || r.right > white.right - NARROWEST * height_)
                return false;
            last = r.top;
            white = {std::max(white.left, r.right), white.top, white.right, r.bottom};
            return true;
        });
        return white;
    }

    bool is_known(const RECT &white) const
    {
        return std::any_of(c_.alleys.begin(), c_.alleys.end(),
                           [&](const Alley &alley) { return Overlap(alley.rect, white); }) ||
               std::ranges::any_of(AreasOf(c_, READ_ACROSS), [&](const RECT &r) { return Overlap(r, white); });
    }

    // By a line between the rows of a table.
    bool is_crossed(const RECT &white) const
    {
        return std::any_of(c_.horizontalRules.begin(), c_.horizontalRules.end(), [&](const RuleLine &rule) {
            return rule.y > white.top && rule.y < white.bottom && rule.x <= white.left &&
                   rule.x + rule.length >= white.right;
        });
    }

    const Context &c_;
    const int height_;
};

} // namespace

void FindAlleysInForms(Context &c)
{
    for (const RECT &white : Search(c).alleys())
        c.alleys.push_back({.rect = white, .wordHeight = c.words.height(), .sparse = true});
}

} // namespace decomp
