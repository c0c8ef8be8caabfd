// The head of a table tells its columns.
//
// "Quantity" stands far to the left of the figures below it, when it begins where the column does and the figures end where
// it ends. No white runs down between them and the names of the things then, or it runs down on the wrong side of the head.
// The rows below the head leave one gap more than that; each is cut where the head leaves it free as well.
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"

namespace decomp {

namespace {

// A name for each column, where the white between them is wider than the spaces in a name. Empty when it is not.
std::vector<Span> names_in(const Words &head, size_t columns)
{
    constexpr int WIDER = 125; // hundredths of the widest space in a name
    std::vector<int> whites;
    for (size_t i = 1; i < head.size(); ++i)
        whites.push_back(head[i].left - head[i - 1].right);
    std::sort(whites.begin(), whites.end(), std::greater<>());
    if (whites.size() < columns || 100 * whites[columns - 2] < WIDER * whites[columns - 1])
        return {};
    return FieldsOf(head, whites[columns - 1]);
}

} // namespace

std::vector<ColumnGap> GapsBelowHead(const Context &c, const Block &b, const std::vector<RECT> &words)
{
    constexpr size_t FEWEST_ROWS = 4;
    constexpr int TYPED_ROW = 150;         // hundredths of a line's height
    const int leastBelow = c.xres / 30;    // width of a gap in the rows
    const int leastWithHead = c.xres / 50; // what the head leaves of it
    const PageRows rows(words, b.flags & FIXED_PITCH ? b.lineHeight * TYPED_ROW / 100 : b.lineHeight);
    if (rows.count() < FEWEST_ROWS)
        return {};
    const RECT body = rows.area(1, rows.count());
    std::vector<Span> free = {{body.left, body.right}};
    for (size_t r = 1; r < rows.count(); ++r)
        free = FreeOf(free, rows[r].fields, leastBelow);
    std::vector<Span> head = rows[0].fields;
    if (head.size() != free.size() + 1 && !free.empty())
        head = names_in(rows[0].words, free.size() + 1);
    if (head.size() != free.size() + 1)
        return {};

    std::vector<ColumnGap> gaps;
    for (size_t i = 0; i < free.size(); ++i) {
        const ColumnGap gap = {std::max(free[i].left, head[i].right), std::min(free[i].right, head[i + 1].left)};
        if (gap.right - gap.left < leastWithHead)
            return {};
        gaps.push_back(gap);
    }
    return gaps;
}

} // namespace decomp
