// Which words of a line make a phrase: those with no more than a space between them, and no gutter.
#include <algorithm>

#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

// Words with no more than a space between them become one. How wide that may be depends on the size of the print, and on
// typewriters and in faint scans on the usual one.
std::vector<RECT> joined_at_spaces(const PageWords &words, const std::vector<RECT> &gutters)
{
    constexpr int SPACE = 7;       // tenths of the lower word's height
    constexpr int USUAL_SPACE = 3; // halves of the page's usual space
    const auto goes_on = [&](int i) {
        const int n = words[i].behind;
        if (n < 0 || words[n].before != i)
            return false;
        const RECT &a = words[i].rect, &b = words[n].rect;
        return b.left - a.right <=
                   std::max(SPACE * std::min(Height(a), Height(b)) / 10, USUAL_SPACE * words.space() / 2) &&
               std::none_of(gutters.begin(), gutters.end(), [&](const RECT &gutter) {
                   const int middle = (gutter.left + gutter.right) / 2;
                   return OverlapDown(gutter, a) && a.right < middle && middle < b.left;
               });
    };
    std::vector<RECT> joined;
    for (int i = 0; i < words.count(); ++i) {
        if (words[i].before >= 0 && goes_on(words[i].before))
            continue;
        RECT all = words[i].rect;
        for (int at = i; goes_on(at);) {
            at = words[at].behind;
            all = Bounds(all, words[at].rect);
        }
        joined.push_back(all);
    }
    return joined;
}

// Neither specks nor what is as high as a picture or lies in one.
PageWords single_words_of(const Context &c)
{
    constexpr int SPECK = 40;  // a fortieth of an inch
    constexpr int HIGHEST = 2; // half an inch
    std::vector<RECT> words = FindSingleWords(*c.image, c.area);
    std::erase_if(words, [&](const RECT &word) {
        return Height(word) < c.yres / SPECK || Height(word) > c.yres / HIGHEST || Width(word) < c.xres / SPECK ||
               std::any_of(c.photographs.begin(), c.photographs.end(),
                           [&](const RECT &photograph) { return Overlap(photograph, word); });
    });
    return PageWords(std::move(words));
}

} // namespace

void FindPhrases(Context &c)
{
    c.singleWords = single_words_of(c);
    std::vector<RECT> gutters;
    if (!c.singleColumn)
        gutters = FindEvenGutters(c, c.singleWords);
    std::vector<RECT> joined = joined_at_spaces(c.singleWords, gutters);
    c.words = {std::move(joined), c.singleWords, std::move(gutters)};
    c.gaps = PageGaps(c);
}

} // namespace decomp
