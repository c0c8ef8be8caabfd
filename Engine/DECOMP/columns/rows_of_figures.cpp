// Two columns of figures whose lines stand level are rows, though each is as full as prose.
#include "DECOMP/columns/columns.h"

namespace decomp {

namespace {

std::vector<RECT> parted_figures(const Context &c)
{
    constexpr int FEWEST_LINES = 4;
    constexpr int LEVEL = 90; // and more of a hundred lines
    std::vector<RECT> found;
    for (const ColumnPair &pair : c.pairs)
        if (const RECT all = Hull(pair.left.rect, pair.right.rect);
            std::min(pair.left.count(), pair.right.count()) >= FEWEST_LINES && AlleyAcross(c, all) &&
            LevelLines(pair.left.lines, pair.right.lines) > LEVEL && IsNumbers(c, pair.left) &&
            IsNumbers(c, pair.right))
            found.push_back(all);
    return found;
}

} // namespace

void KeepFigureRows(Context &c)
{
    const std::vector<RECT> figures = parted_figures(c);
    for (const RECT &table : figures) {
        std::erase_if(c.readAcross, [&](const RECT &rows) { return Overlap(rows, table); });
        std::erase_if(c.alleys, [&](const Alley &alley) {
            return OverlapAcross(alley.rect, table) && 2 * Height(Intersect(alley.rect, table)) > Height(alley.rect);
        });
    }
    c.readAcross.insert(c.readAcross.begin(), figures.begin(), figures.end());
}

} // namespace decomp
