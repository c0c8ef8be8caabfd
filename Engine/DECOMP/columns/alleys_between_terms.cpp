// White between glossaries that stand side by side, as on a reference card, and between the price lists of a menu.
//
// Little is left white behind long explanations, and headings and notes above and below tell nothing of columns: the terms do.
#include "DECOMP/columns/columns.h"

namespace decomp {

namespace {

// One alley from the top of the upper one to the end of the lower one, as wide as longer lines between them leave it. Empty where
// one lies across: a word that is too long for its column ends none.
RECT joined(const Context &c, const RECT &upper, const RECT &lower)
{
    constexpr int LEAST_WHITE = 3; // a third of a letter's height
    RECT all = {std::max(upper.left, lower.left), upper.top, std::min(upper.right, lower.right), lower.bottom};
    const int right = all.right;
    c.words.each_between(upper.bottom, lower.top, [&](const PageWord &word) {
        const RECT &r = word.rect;
        if (r.left < all.left && r.right > right - c.words.height() / LEAST_WHITE && r.right < right + c.words.height())
            return true;
        if (r.left < all.left && r.right > all.left)
            all.left = r.right;
        else if (r.left >= all.left && r.left < right)
            all.right = std::min(all.right, r.left);
        return LEAST_WHITE * Width(all) >= c.words.height();
    });
    return LEAST_WHITE * Width(all) >= c.words.height() ? all : RECT{};
}

} // namespace

std::vector<Alley> AlleysBetweenTerms(const Context &c, std::vector<RECT> lists)
{
    for (const TermRows &terms : c.terms)
        lists.push_back(terms.rect);
    std::vector<Alley> alleys;
    for (const RECT &left : lists)
        for (const RECT &right : lists)
            if (const RECT white = {left.right, std::max(left.top, right.top), right.left,
                                    std::min(left.bottom, right.bottom)};
                white.left < white.right && white.top < white.bottom && !c.words.any_in(white))
                AddAlley(alleys, {WhiteBetween(c, {Column(c.words.in(left)), Column(c.words.in(right)), {}, {}}),
                                  c.words.height()});
    std::sort(alleys.begin(), alleys.end(), [](const Alley &a, const Alley &b) { return a.rect.top < b.rect.top; });
    for (size_t i = 0; i < alleys.size(); ++i)
        for (size_t k = i + 1; k < alleys.size();)
            if (const RECT all = joined(c, alleys[i].rect, alleys[k].rect); !Empty(all)) {
                alleys[i].rect = all;
                alleys.erase(alleys.begin() + ptrdiff_t(k));
            } else {
                ++k;
            }
    return alleys;
}

} // namespace decomp
