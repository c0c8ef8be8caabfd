// White between glossaries that stand side by side, as on a reference card.
//
// Little is left white behind long explanations, and headings and notes above and below tell nothing of columns: the terms do.
#include "DECOMP/columns/columns.h"

namespace decomp {

std::vector<Alley> AlleysBetweenTerms(const Context &c)
{
    std::vector<Alley> alleys;
    for (const TermRows &left : c.terms)
        for (const TermRows &right : c.terms)
            if (const RECT white = {left.rect.right, std::max(left.rect.top, right.rect.top), right.rect.left,
                                    std::min(left.rect.bottom, right.rect.bottom)};
                white.left < white.right && white.top < white.bottom && !c.words.any_in(white))
                AddAlley(alleys,
                         {WhiteBetween(c, {Column(c.words.in(left.rect)), Column(c.words.in(right.rect)), {}, {}}),
                          c.words.height()});
    return alleys;
}

} // namespace decomp
