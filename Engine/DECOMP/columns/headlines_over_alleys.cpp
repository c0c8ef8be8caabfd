// Lines that lie over the upper end of an alley: they belong to none of its columns.
//
// Where one of them stands close to a column, smearing would join the two, and their text would reach into the next column. Above
// them the columns may have ended as well.
#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

constexpr int CLOSE = 150; // hundredths of a letter's height, from the line to the alley
constexpr int LEAD = 40;   // hundredths of a letter's height, from a line of a text or table to the next

class Search {
public:
    explicit Search(const Context &c) : c_(c), words_(c.words), fifth_(c.unit / 5) {}

    void add_white_around_line(const RECT &alley, std::vector<RECT> &white) const
    {
        const RECT line = line_over(alley);
        if (Empty(line))
            return;
        const int below = first_below(line, alley.bottom);
        if (100 * (below - line.bottom) < LEAD * words_.height())
            return;
        white.push_back(white_between(line.bottom, below, line));
        const auto ends_above = [&](const Alley &a) {
            return OverlapAcross(a.rect, alley) && a.rect.top < line.top && a.rect.bottom > line.top - close() &&
                   a.rect.bottom < line.bottom;
        };
        if (std::any_of(c_.alleys.begin(), c_.alleys.end(), ends_above))
            white.push_back(white_between(last_above(line), line.top, line));
    }

private:
    int close() const { return CLOSE * words_.height() / 100; }

    RECT line_over(const RECT &alley) const
    {
        int lowest = -1;
        words_.each_between(alley.top - close(), alley.top + 1, [&](const PageWord &word) {
            if (OverlapAcross(word.rect, alley) && word.rect.top + word.rect.bottom < 2 * alley.top &&
                (lowest < 0 || word.rect.bottom > words_[lowest].rect.bottom))
                lowest = int(&word - &words_[0]);
            return true;
        });
        if (lowest < 0)
            return {};
        const std::vector<bool> ends(size_t(words_.count()));
        const PageWords::Line before = words_.line_before(lowest, ends), behind = words_.line_behind(lowest, ends);
        const RECT line = Hull(before.rect, behind.rect);
        int left = fifth_, right = fifth_; // what is smeared grows around the ends of the white
        if (before.beyond >= 0)
            left = std::min(left, (line.left - words_[before.beyond].rect.right) / 2);
        if (behind.beyond >= 0)
            right = std::min(right, (words_[behind.beyond].rect.left - line.right) / 2);
        return {line.left - left, line.top, line.right + right, line.bottom};
    }

    int first_below(const RECT &line, int end) const
    {
        words_.each_between(line.bottom, end, [&](const PageWord &word) {
            const RECT &w = word.rect;
            if (OverlapAcross(w, line) && w.top + w.bottom > 2 * line.bottom)
                end = std::min(end, int(w.top));
            return w.top < end;
        });
        return end;
    }

    int last_above(const RECT &line) const
    {
        int last = line.top - 2 * close();
        words_.each_between(last, line.top, [&](const PageWord &word) {
            const RECT &w = word.rect;
            if (OverlapAcross(w, line) && w.top + w.bottom < 2 * line.top)
                last = std::max(last, int(w.bottom));
            return true;
        });
        return last;
    }

    // Long letters reach into the next line.
    static RECT white_between(int above, int below, const RECT &line)
    {
        const auto [top, bottom] = std::minmax({above, below});
        return {line.left, top, line.right, std::max(bottom, top + 1)};
    }

    const Context &c_;
    const PageWords &words_;
    const int fifth_;
};

} // namespace

std::vector<RECT> WhiteAroundHeadlines(const Context &c)
{
    const Search search(c);
    std::vector<RECT> white;
    for (const Alley &alley : c.alleys)
        search.add_white_around_line(alley.rect, white);
    return white;
}

} // namespace decomp
