// Lines that lie over the upper end of an alley: they belong to none of its columns.
//
// Where one of them stands close to a column, smearing would join the two, and their text would reach into the next column.
#include "DECOMP/columns/columns.h"

namespace decomp {

namespace {

constexpr int CLOSE = 150; // hundredths of a letter's height, from the line to the alley

class Search {
public:
    explicit Search(const Context &c) : words_(c.words), fifth_(c.unit / 5) {}

    RECT white_above(const RECT &alley) const
    {
        const RECT line = line_over(alley);
        if (Empty(line))
            return {};
        int below = alley.bottom; // where the columns begin
        words_.each_between(line.bottom, below, [&](const PageWord &word) {
            const RECT &w = word.rect;
            if (OverlapAcross(w, line) && w.top + w.bottom > 2 * line.bottom)
                below = std::min(below, int(w.top));
            return w.top < below;
        });
        const auto [top, bottom] = std::minmax({int(line.bottom), below}); // long letters reach into the next line
        return {line.left, top, line.right, std::max(bottom, top + 1)};
    }

private:
    RECT line_over(const RECT &alley) const
    {
        int lowest = -1;
        words_.each_between(alley.top - CLOSE * words_.height() / 100, alley.top + 1, [&](const PageWord &word) {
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

    const PageWords &words_;
    const int fifth_;
};

} // namespace

std::vector<RECT> WhiteBelowHeadlines(const Context &c)
{
    const Search search(c);
    std::vector<RECT> white;
    for (const Alley &alley : c.alleys)
        if (const RECT strip = search.white_above(alley.rect); !Empty(strip))
            white.push_back(strip);
    return white;
}

} // namespace decomp
