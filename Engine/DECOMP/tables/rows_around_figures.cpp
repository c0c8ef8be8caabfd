// Names of several lines with their figures halfway down: the figures stand on lines of their own, between those of the names.
//
// Each line of figures is a row then, however close its name stands to the next.
#include "DECOMP/columns/columns.h"
#include "DECOMP/tables/table_parts.h"

namespace decomp {

std::vector<int> RowsAroundFigures(const Block &b, const std::vector<RECT> &words, const std::vector<ColumnGap> &gaps)
{
    if (gaps.empty())
        return {};
    Words names, figures;
    const int border = (gaps.front().left + gaps.front().right) / 2, half = (b.rect.left + border) / 2;
    for (const RECT &word : words)
        (word.left + word.right < 2 * border ? names : figures).push_back(word);
    std::vector<RECT> lines = LinesOf(std::move(names));
    std::erase_if(lines, [&](const RECT &line) { return line.left > half; }); // signs of a currency
    return RowsAround(LinesOf(std::move(figures)), lines, b.lineHeight);
}

} // namespace decomp
