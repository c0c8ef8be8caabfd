// White between rows of labels and a column that is read for itself, as dates with what happened then stand beside an address
// and a list of skills.
//
// While the lines of such a column count as labels, too, the rows look like a table with holes. It shows as a column by lines
// that stand beside no label.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

class Search {
public:
    explicit Search(const Context &c) : c_(c), rows_(c.words.rows()), near_(c.xres / 25) {}

    std::vector<Alley> alleys() const
    {
        constexpr int LOWEST = 2; // inches: an address beside the references of a letter is lower
        std::vector<Alley> found;
        for (const Labels &labels : labels_of_page()) {
            stop_point();
            const RECT white = beside_rows(white_before(labels), labels);
            const auto overlaps = [&](const Alley &a) { return Overlap(a.rect, white); };
            if (Height(white) >= LOWEST * c_.yres && std::none_of(found.begin(), found.end(), overlaps))
                found.push_back({.rect = white, .wordHeight = c_.words.height(), .sideBar = true});
        }
        return found;
    }

private:
    struct Labels { // that begin below each other
        int left;
        std::vector<RECT> rects;
    };

    // Fields with another one behind them.
    std::vector<Labels> labels_of_page() const
    {
        constexpr size_t FEWEST = 3;
        std::vector<Labels> found;
        for (const Row &row : rows_)
            for (size_t f = 0; f + 1 < row.fields.size(); ++f) {
                const RECT label = {row.fields[f].left, row.rect.top, row.fields[f].right, row.rect.bottom};
                const auto same = std::find_if(found.begin(), found.end(),
                                               [&](const Labels &l) { return Near(l.left, label.left, near_); });
                (same == found.end() ? found.emplace_back(Labels{label.left, {}}) : *same).rects.push_back(label);
            }
        std::erase_if(found, [](const Labels &l) { return l.rects.size() < FEWEST; });
        return found;
    }

    // As far up and down from the labels as nothing reaches into it. Headings over them may begin a little farther out.
    RECT white_before(const Labels &labels) const
    {
        const int first = labels.rects.front().top, last = labels.rects.back().bottom;
        RECT white = {labels.left - near_ - c_.words.height(), c_.area.top, labels.left - near_, c_.area.bottom};
        for (const PageWord &word : c_.words) {
            const RECT &r = word.rect;
            if (!OverlapAcross(r, white))
                continue;
            if (r.bottom > first && r.top < last)
                return {};
            if (r.top >= last)
                white.bottom = std::min(white.bottom, r.top);
            else
                white.top = std::max(white.top, r.bottom);
        }
        return white;
    }

    // The white as far as rows of labels stand behind it, and a column with lines of its own before it. Above and below, such as in
    // a letter with its reference and its date on the right, the text may go on across the page.
    RECT beside_rows(const RECT &white, const Labels &labels) const
    {
        constexpr int FEWEST_LINES = 4, ALONE = 67; // of a hundred
        const Column side(c_.words.in({c_.area.left, white.top, white.left, white.bottom}));
        const auto is_alone = [&](const RECT &line) {
            return std::none_of(labels.rects.begin(), labels.rects.end(),
                                [&](const RECT &label) { return StandLevel(line, label); });
        };
        if (Empty(white) || side.count() < FEWEST_LINES ||
            100 * std::count_if(side.lines.begin(), side.lines.end(), is_alone) < ALONE * side.count())
            return {};
        const Words beside = c_.words.in({white.right, white.top, c_.area.right, white.bottom});
        RECT rows{};
        for (const RECT &r : FindLabelRows(c_, c_.words.rows_of(beside)))
            if (Near(r.left, labels.left, 2 * near_))
                rows = Hull(rows, r);
        const bool areApart = !Empty(rows) && ReadingOf(MeasurePair(c_, side, Column(beside))).likely_down();
        return areApart ? Intersect(white, {white.left, rows.top, white.right, rows.bottom}) : RECT{};
    }

    const Context &c_;
    const PageRows &rows_;
    const int near_;
};

} // namespace

void FindSideColumns(Context &c)
{
    for (const Alley &side : Search(c).alleys()) {
        AddAlley(c.alleys, side);
        for (Alley &alley : c.alleys)
            alley.sideBar |= Overlap(alley.rect, side.rect);
    }
}

} // namespace decomp
