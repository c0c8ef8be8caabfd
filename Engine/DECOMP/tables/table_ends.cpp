// Where the rows of a table end: a heading, a caption, notes or the running line of the page may have been joined with them.
//
// Such lines stand farther away than any two rows of the table from each other, or below the short line of notes, and do not fit
// into its columns. What has columns of its own stays: a total, or the head of a bill.
#include <optional>

#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"

namespace decomp {

namespace {

// Rows from..end of a table, or those beside them.
struct Range {
    size_t from, end;
};

class Rows {
public:
    Rows(const Context &c, Words words) : c_(c), rows_(c.words.rows_of(std::move(words))), area_(rows_.area(0, count()))
    {
    }

    // Few lines are cut rather than many.
    std::optional<TableEnd> find_end() const
    {
        constexpr size_t FEWEST_ROWS = 3, MOST_LINES = 4; // of the table, and beside it
        for (size_t lines = 1; lines <= MOST_LINES && lines + std::max(FEWEST_ROWS, lines + 1) <= count(); ++lines) {
            const size_t last = count() - lines;
            if (!ends_at_line(true) && is_foreign({last, count()}, {0, last}, last))
                return TableEnd{rows_[last].rect.top, true};
            if (!ends_at_line(false) && is_foreign({0, lines}, {lines, count()}, lines))
                return TableEnd{rows_[lines].rect.top, false};
        }
        constexpr size_t FEWEST_OF_TWO = 4; // rows of either table
        for (size_t row = FEWEST_OF_TWO; row + FEWEST_OF_TWO < count(); ++row)
            if (heads_other_table(row))
                return TableEnd{rows_[row].rect.top, true, rows_[row + 1].rect.top};
        return {};
    }

private:
    size_t count() const { return rows_.count(); }

    bool is_foreign(Range lines, Range table, size_t lower) const
    {
        const auto begin = rows_.begin() + ptrdiff_t(lines.from), end = rows_.begin() + ptrdiff_t(lines.end);
        // Several lines with columns are the head of a bill; headings with their numbers end on the left.
        if (end - begin > 1 && std::any_of(begin, end, [&](const Row &row) {
                return row.fields.size() > 1 && 2 * row.rect.right > area_.left + area_.right;
            }))
            return false;
        constexpr int WITH_BOTH_SIDES = 25; // of a hundred rows: cells may have many lines
        const std::vector<Span> gaps = rows_.free_gaps(table.from, table.end, c_.words.height() / 2, WITH_BOTH_SIDES);
        const Row &nearest = lower == lines.from ? rows_[lower] : rows_[lower - 1];
        if (gaps.empty() ||
            !(is_apart(table, lower) || runs_across(nearest, gaps) || (lower == lines.from && is_below_line(lower))))
            return false;
        const std::vector<Span> columns = WidthsOf(rows_.columns(table.from, table.end, gaps));
        return std::none_of(begin, end, [&](const Row &row) { return fits(row, gaps, columns); });
    }

    // A heading farther below the rows than these are from each other, and behind it other columns. A single one may be empty in
    // a part of a table.
    bool heads_other_table(size_t heading) const
    {
        constexpr int WITH_BOTH_SIDES = 50; // of a hundred rows
        constexpr ptrdiff_t FEWEST_COLUMNS = 2;
        if (rows_[heading].fields.size() != 1 || !is_apart({0, heading}, heading))
            return false;
        const int near = c_.words.height() / 2;
        const auto gaps_of = [&](const Range &part) {
            return rows_.free_gaps(part.from, part.end, near, WITH_BOTH_SIDES);
        };
        const auto columns_between = [&](const Range &part, const std::vector<Span> &white) {
            const std::vector<Span> columns = WidthsOf(rows_.columns(part.from, part.end, gaps_of(part)));
            return std::count_if(columns.begin(), columns.end(), [&](const Span &column) {
                return std::any_of(white.begin(), white.end(), [&](const Span &gap) {
                    return column.left > gap.left + near && column.right < gap.right - near;
                });
            });
        };
        const Range above = {0, heading}, below = {heading + 1, count()};
        return columns_between(above, gaps_of(below)) + columns_between(below, gaps_of(above)) >= FEWEST_COLUMNS;
    }

    // A sentence does not stop at columns.
    static bool runs_across(const Row &row, const std::vector<Span> &gaps)
    {
        constexpr ptrdiff_t FEWEST_GAPS = 2;
        const auto crossed = std::count_if(gaps.begin(), gaps.end(), [&](const Span &gap) {
            return row.rect.left < gap.left && row.rect.right > gap.right;
        });
        return row.fields.size() == 1 && crossed >= FEWEST_GAPS && 2 * crossed > std::ssize(gaps);
    }

    bool is_apart(Range table, size_t lower) const
    {
        constexpr int FARTHER = 125; // hundredths of the widest step between two rows
        int widest = 0;
        for (size_t r = table.from + 1; r < table.end; ++r)
            widest = std::max(widest, rows_.step(r));
        return 100 * rows_.step(lower) > FARTHER * widest && 2 * rows_.white_above(lower) > c_.words.height();
    }

    // One as wide as the table, above or below all, no farther than the next row would be.
    bool ends_at_line(bool below) const
    {
        const int near = c_.xres / 5, step = rows_.step(below ? count() - 1 : 1);
        return std::any_of(c_.horizontalRules.begin(), c_.horizontalRules.end(), [&](const RuleLine &rule) {
            const int distance = below ? rule.y - area_.bottom : area_.top - rule.y;
            return distance >= 0 && distance < std::max(near, step) && rule.x < area_.left + near &&
                   rule.x + rule.length > area_.right - near;
        });
    }

    // The last one of a table, or the short one above the notes of a page.
    bool is_below_line(size_t row) const
    {
        return std::any_of(c_.horizontalRules.begin(), c_.horizontalRules.end(), [&](const RuleLine &rule) {
            return rule.y > rows_[row - 1].foot && rule.y <= rows_[row].rect.top && rule.length > c_.xres &&
                   2 * rule.x < area_.left + area_.right;
        });
    }

    bool fits(const Row &row, const std::vector<Span> &gaps, const std::vector<Span> &columns) const
    {
        const bool inColumn = stands_in_column(row.fields.back(), columns);
        if (row.fields.size() == 1)
            return inColumn;
        return (inColumn || row.rect.right > gaps.back().right) &&
               std::any_of(gaps.begin(), gaps.end(), [&](const Span &gap) {
                   return row.stands_on_both_sides(gap) && !FreeOf({gap}, row.fields, gap.width() / 2).empty();
               });
    }

    // Behind the first one, where what stands alone is a heading.
    bool stands_in_column(const Span &field, const std::vector<Span> &columns) const
    {
        const int near = c_.words.height() / 2;
        return std::any_of(columns.begin() + 1, columns.end(), [&](const Span &column) {
            return field.left > column.left - near && field.right < column.right + near &&
                   (Near(field.left, column.left, near) || Near(field.right, column.right, near));
        });
    }

    const Context &c_;
    const PageRows rows_;
    const RECT area_;
};

} // namespace

std::optional<TableEnd> FindTableEnd(const Context &c, const std::vector<int> &blocks)
{
    constexpr int LINE = 30; // a thirtieth of an inch: underlines and dots are no rows
    Words words;
    for (const Segment &word : c.segments)
        if (Height(word.rect) > c.yres / LINE && std::find(blocks.begin(), blocks.end(), word.block) != blocks.end())
            words.push_back(word.rect);
    return Rows(c, std::move(words)).find_end();
}

} // namespace decomp
