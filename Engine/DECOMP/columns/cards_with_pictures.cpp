// Articles of a catalogue, or persons, each a picture with its text, in rows below each other and without any lines.
//
// Pictures that begin level stand side by side in columns of text, too, but not twice below each other with white across all of
// the columns above them.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr int LEAST_PICTURE = 30; // hundredths of an inch, of either side
constexpr int NEAR = 10;          // a tenth of an inch by which level pictures differ
constexpr int WHITE = 30;         // a thirtieth of an inch at least between two cards

using Pictures = std::vector<RECT>; // from left to right

class Search {
public:
    explicit Search(const Context &c) : c_(c), near_(c.unit / NEAR), white_(c.unit / WHITE)
    {
        std::vector<RECT> pictures = c.photographs;
        for (int i = 0; i < c.blockCount; ++i)
            if (IsLivePicture(c.blocks[i]))
                pictures.push_back(c.blocks[i].rect);
        for (const RECT &r : pictures)
            if (100 * std::min(Width(r), Height(r)) > LEAST_PICTURE * c.unit)
                add_picture(r);
        std::erase_if(rows_, [](const Pictures &row) { return row.size() < 2; });
        std::sort(rows_.begin(), rows_.end(), [](const Pictures &a, const Pictures &b) { return a[0].top < b[0].top; });
        for (Pictures &row : rows_)
            std::sort(row.begin(), row.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    }

    void run()
    {
        for (size_t first = 0, end; first < rows_.size(); first = end) {
            stop_point();
            std::vector<int> ends = {top_of(rows_[first])}; // of the rows
            for (end = first + 1; end < rows_.size(); ++end) {
                const int y = white_between(rows_[end - 1], rows_[end]);
                if (!y)
                    break;
                ends.push_back(y);
            }
            if (end - first < 2)
                continue;
            ends.push_back(end_below(rows_[end - 1], ends));
            for (size_t row = first; row < end; ++row)
                add_cards(rows_[row], ends[row - first], ends[row - first + 1]);
        }
    }

    std::vector<RECT> cards;   // row by row
    std::vector<RECT> between; // white

private:
    void add_picture(const RECT &r)
    {
        const auto row = std::find_if(rows_.begin(), rows_.end(), [&](const Pictures &p) {
            return Near(p[0].top, r.top, near_) || Near(p[0].bottom, r.bottom, near_);
        });
        if (row == rows_.end()) {
            rows_.push_back({r});
            return;
        }
        const auto same = std::find_if(row->begin(), row->end(), [&](const RECT &p) { return OverlapAcross(p, r); });
        if (same == row->end())
            row->push_back(r);
        else
            *same = Hull(*same, r);
    }

    static int top_of(const Pictures &row)
    {
        return std::min_element(row.begin(), row.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; })
            ->top;
    }

    static int bottom_of(const Pictures &row)
    {
        return std::max_element(row.begin(), row.end(),
                                [](const RECT &a, const RECT &b) { return a.bottom < b.bottom; })
            ->bottom;
    }

    bool is_picture(const RECT &word) const
    {
        return std::any_of(rows_.begin(), rows_.end(), [&](const Pictures &row) {
            return std::any_of(row.begin(), row.end(), [&](const RECT &p) { return Overlap(p, word); });
        });
    }

    // The widest white across both rows, between the pictures of the one and those of the other. 0 for none, also where they do
    // not stand below each other.
    int white_between(const Pictures &upper, const Pictures &lower) const
    {
        const auto is_below = [&](const RECT &p) {
            return std::any_of(upper.begin(), upper.end(),
                               [&](const RECT &above) { return Near(p.left, above.left, near_); });
        };
        constexpr int BLANK = 75; // hundredths of a word's height: the lines of two columns stand closer
        const int from = bottom_of(upper), to = top_of(lower);
        if (from >= to || std::count_if(lower.begin(), lower.end(), is_below) < 2)
            return 0;
        const RECT area = {std::min(upper.front().left, lower.front().left), from,
                           std::max(upper.back().right, lower.back().right), to};
        const Span white = widest(white_in(area, false));
        return 100 * white.width() > BLANK * c_.words.height() ? (white.left + white.right) / 2 : 0;
    }

    // Free of words, across an area or down.
    std::vector<Span> white_in(const RECT &area, bool down) const
    {
        std::vector<Span> free = {down ? Span{area.left, area.right} : Span{area.top, area.bottom}};
        c_.words.each_between(area.top, area.bottom, [&](const PageWord &word) {
            const RECT &r = word.rect;
            if (Overlap(r, area) && !is_picture(r))
                free = FreeOf(free, {down ? Span{r.left, r.right} : Span{r.top, r.bottom}}, 1);
            return true;
        });
        return free;
    }

    static Span widest(const std::vector<Span> &white)
    {
        const auto found = std::max_element(white.begin(), white.end(),
                                            [](const Span &a, const Span &b) { return a.width() < b.width(); });
        return found == white.end() ? Span{} : *found;
    }

    // The last row is no higher than the highest of the others, and ends where white as between them goes across it.
    int end_below(const Pictures &row, const std::vector<int> &ends) const
    {
        int highest = 0;
        for (size_t i = 1; i < ends.size(); ++i)
            highest = std::max(highest, ends[i] - ends[i - 1]);
        const int bottom = bottom_of(row);
        int end = bottom;
        for (const Span &white : white_in({row.front().left, bottom, row.back().right, c_.area.bottom}, false)) {
            end = white.left + white_ / 2;
            if (white.left > bottom && white.width() > 2 * c_.words.height())
                break;
        }
        return std::min(end, ends.back() + 3 * highest / 2);
    }

    // The white between two cards is the last before the picture of the right one, which stands at its left side or over its
    // text. Nothing is found where a card has none.
    void add_cards(const Pictures &row, int top, int bottom)
    {
        std::vector<Span> gaps = {{row.front().left - white_, row.front().left - white_}};
        for (size_t i = 1; i < row.size(); ++i) {
            std::vector<Span> white = white_in({row[i - 1].right, top, row[i].left, bottom}, true);
            std::erase_if(white, [&](const Span &s) { return s.width() < white_; });
            if (white.empty())
                return;
            gaps.push_back(white.back());
        }
        const int end = std::min(row.back().left + row.back().left - row[row.size() - 2].left, int(c_.area.right));
        gaps.push_back({end, end});
        const auto middle = [](const Span &s) { return (s.left + s.right) / 2; };
        for (size_t i = 1; i < gaps.size(); ++i) {
            cards.push_back({middle(gaps[i - 1]), top, middle(gaps[i]), bottom});
            if (gaps[i].width())
                between.push_back({gaps[i].left, top, gaps[i].right, bottom});
        }
    }

    const Context &c_;
    const int near_, white_;
    std::vector<Pictures> rows_;
};

} // namespace

void FindCardsWithPictures(Context &c)
{
    if (!AreasOf(c, CARDS).empty())
        return;
    Search search(c);
    search.run();
    SetAreas(c, CARDS, search.cards);
    for (const RECT &white : search.between)
        AddAlley(c.alleys, {.rect = white, .wordHeight = c.words.height(), .sparse = true});
}

} // namespace decomp
