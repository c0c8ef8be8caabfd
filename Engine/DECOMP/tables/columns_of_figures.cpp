// Columns of figures may stand so close that the white between them is no valley, or below a title that fills it. Hardly a row has
// anything in it all the same, and on both sides figures end below each other.
#include "DECOMP/tables/table_parts.h"
#include "medians.h"

namespace decomp {

namespace {

class Figures {
public:
    Figures(const Block &b, const std::vector<RECT> &words) : b_(b), rows_(words, 0) {}

    void add_gaps(std::vector<ColumnGap> &gaps) const
    {
        constexpr size_t FEWEST_ROWS = 6;
        constexpr int WITH_BOTH_SIDES = 50; // of a hundred rows
        constexpr int LEAST = 65;           // hundredths of a line's height: two spaces
        if (rows_.count() < FEWEST_ROWS)
            return;
        for (const Span &gap : rows_.free_gaps(0, rows_.count(), LEAST * b_.lineHeight / 100, WITH_BOTH_SIDES)) {
            const auto next =
                std::find_if(gaps.begin(), gaps.end(), [&](const ColumnGap &known) { return known.right >= gap.left; });
            const int from = next == gaps.begin() ? b_.rect.left : (next - 1)->right;
            const int end = next == gaps.end() ? b_.rect.right : next->left;
            if (end >= gap.right && end_together({from, gap.left}) && end_together({gap.right, end}))
                gaps.insert(next, {gap.left, gap.right});
        }
    }

private:
    // The last words of a column, in most of the rows below its head.
    bool end_together(const Span &column) const
    {
        constexpr size_t HEADS = 4; // a quarter of the rows
        constexpr int MOST = 60;    // of a hundred rows
        constexpr int BRACKET = 2;  // half a line's height, by which some end earlier
        std::vector<int> ends;
        const size_t first = rows_.count() / HEADS;
        for (size_t r = first; r < rows_.count(); ++r) {
            int last = 0;
            for (const RECT &word : rows_[r].words)
                if (const int middle = (word.left + word.right) / 2; middle > column.left && middle < column.right)
                    last = std::max(last, int(word.right));
            if (last)
                ends.push_back(last);
        }
        const int usual = median(ends);
        return 100 * std::count_if(ends.begin(), ends.end(),
                                   [&](int end) { return Near(end, usual, b_.lineHeight / BRACKET); }) >=
               MOST * ptrdiff_t(rows_.count() - first);
    }

    const Block &b_;
    const PageRows rows_;
};

} // namespace

void AddGapsBetweenFigures(const Block &b, const std::vector<RECT> &words, std::vector<ColumnGap> &gaps)
{
    if (!(b.flags & FIXED_PITCH))
        Figures(b, words).add_gaps(gaps);
}

} // namespace decomp
