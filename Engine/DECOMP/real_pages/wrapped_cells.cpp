// Of wrapped cells side by side some end before the others, and the next row begins in all columns at once. Columns of text
// pause and go on each for itself.
//
// This tells a table of three columns and more whatever stands in it. Two of its columns alone often look like text that is
// read down, and each by itself was cut out of the table.
#include "DECOMP/real_pages/wrapped_cells.h"

#include "DECOMP/context.h"
#include "DECOMP/real_pages/column_pairs.h"
#include "DECOMP/real_pages/rows.h"
#include "DECOMP/real_pages/text_columns.h"
#include "medians.h"

namespace decomp {

namespace {

class Search {
public:
    explicit Search(const Context &c) : c_(c), height_(std::max(c.words.height(), 1)), rows_(c.words.rows()) {}

    std::vector<RECT> tables() const
    {
        std::vector<RECT> found;
        for (size_t row = 0; row < rows_.count(); ++row) {
            const Table table = table_at(row);
            if (table.end < row + FEWEST_ROWS || !begins_together(table) || AreLists(table.columns, height_) ||
                rows_.stand_in_between(row, table.end) || is_prose(table) || has_leaders(table))
                continue;
            found.push_back(rows_.area(row, table.end));
            row = table.end - 1;
        }
        return found;
    }

private:
    static constexpr size_t FEWEST_ROWS = 5, FEWEST_GAPS = 2;

    struct Table {
        size_t start = 0, end = 0; // lines of text
        std::vector<Span> gaps;    // that they leave free
        std::vector<Span> columns; // from the first to the last pixel with text

        size_t column_of(const Span &field) const
        {
            return size_t(
                std::count_if(gaps.begin(), gaps.end(), [&](const Span &gap) { return gap.left < field.left; }));
        }
    };

    Table table_at(size_t row) const
    {
        Table t = {row, row + 1, rows_[row].gaps(height_), {}};
        if (t.gaps.size() < FEWEST_GAPS)
            return {};
        for (; t.end < rows_.count() && rows_.white_above(t.end) < 3 * height_; ++t.end) {
            std::vector<Span> left = FreeOf(t.gaps, rows_[t.end].fields, height_);
            if (left.size() < t.gaps.size())
                break;
            t.gaps = std::move(left);
        }
        t.columns = WidthsOf(rows_.columns(t.start, t.end, t.gaps));
        return t;
    }

    // Where columns go on after a pause, all do, or the line stands farther from the one above than those of a cell.
    bool begins_together(const Table &t) const
    {
        std::vector<int> steps;
        for (size_t r = t.start + 1; r < t.end; ++r)
            steps.push_back(rows_.step(r));
        const int step = value_at(steps, steps.size() / 4), columns = int(t.columns.size());
        int together = 0, alone = 0;
        std::vector<bool> above = filled(t, t.start);
        for (size_t r = t.start + 1; r < t.end; ++r) {
            const std::vector<bool> here = filled(t, r);
            int again = 0, on = 0;
            for (size_t k = 0; k < here.size(); ++k)
                (above[k] ? on : again) += here[k];
            above = here;
            if (!again)
                continue;
            const bool apart = 100 * rows_.step(r) > 115 * step, few = 3 * (again + on) < 2 * columns;
            ++(!few && (apart || (again > 1 && on < 2)) ? together : alone);
        }
        return together > 2 && together >= 4 * alone;
    }

    // Of each column whether a line has words in it.
    std::vector<bool> filled(const Table &t, size_t row) const
    {
        std::vector<bool> columns(t.columns.size());
        for (const Span &field : rows_[row].fields)
            columns[t.column_of(field)] = true;
        return columns;
    }

    // An index in two columns.
    bool has_leaders(const Table &t) const
    {
        return std::any_of(t.gaps.begin(), t.gaps.end(), [&](const Span &gap) {
            return 5 * DotsIn(c_,
                              {gap.left + 1, rows_[t.start].rect.top, gap.right - 1, rows_[t.end - 1].rect.bottom}) >
                   gap.width();
        });
    }

    // Columns of a newspaper: seven lines of ten are full, in tables up to 45 of a hundred.
    bool is_prose(const Table &t) const
    {
        int lines = 0, full = 0;
        for (size_t r = t.start; r < t.end; ++r)
            for (const Span &field : rows_[r].fields) {
                ++lines;
                full += 100 * field.width() > 85 * t.columns[t.column_of(field)].width();
            }
        return 2 * full > lines;
    }

    const Context &c_;
    const int height_;
    const PageRows &rows_; // lines of text over the whole page
};

// Two columns of figures whose lines stand level are rows (419 of 419 on known pages), though each is as full as prose.
std::vector<RECT> parted_figures(const Context &c)
{
    constexpr int FEWEST_LINES = 4;
    std::vector<RECT> found;
    for (const ColumnPair &pair : c.pairs)
        if (const RECT all = Hull(pair.left.rect, pair.right.rect);
            std::min(pair.left.count(), pair.right.count()) >= FEWEST_LINES && AlleyAcross(c, all) &&
            LevelLines(pair.left.lines, pair.right.lines) > 90 && IsNumbers(c, pair.left) && IsNumbers(c, pair.right))
            found.push_back(all);
    return found;
}

} // namespace

void KeepWrappedCells(Context &c, const std::vector<Alley> &sure)
{
    std::vector<RECT> tables = Search(c).tables();
    std::erase_if(tables, [&](const RECT &table) {
        return std::any_of(sure.begin(), sure.end(), [&](const Alley &alley) { return Overlap(alley.rect, table); });
    });
    const std::vector<RECT> figures = parted_figures(c);
    tables.insert(tables.end(), figures.begin(), figures.end());
    for (const RECT &table : tables) {
        std::erase_if(c.readAcross, [&](const RECT &rows) { return Overlap(rows, table); });
        std::erase_if(c.alleys, [&](const Alley &alley) {
            return OverlapAcross(alley.rect, table) && 2 * Height(Intersect(alley.rect, table)) > Height(alley.rect);
        });
    }
    c.readAcross.insert(c.readAcross.begin(), tables.begin(), tables.end());
}

} // namespace decomp
