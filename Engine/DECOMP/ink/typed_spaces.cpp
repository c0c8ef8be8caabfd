// Typists leave a space as wide as a letter, and two or three to make lines end even. Where such spaces lie below each other, a
// paragraph would fall into columns.
#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/segmentation.h"

namespace decomp {

void CloseTypedSpaces(const Context &c, ReducedBitmap &page)
{
    if (!c.words.typed())
        return;
    for (const PageWord &word : c.words) {
        const RECT &r = word.rect, &next = word.behind >= 0 ? c.words[word.behind].rect : r;
        const int right = next.left - r.right <= c.words.wide() ? next.left : r.right;
        const int y = (std::max(r.top, next.top) + std::min(r.bottom, next.bottom)) / 2;
        const RECT line = Intersect(ToReduced(c, {r.left, y, std::max(right, int(r.right)), y + 1}), page.rect());
        if (AnyInk(page, line)) // what belongs to a table or a picture has left the page
            FillRect(page, line);
    }
}

} // namespace decomp
