// A table across two columns of text often leaves white where the white between the columns goes on. There the alley ends
// above the table and begins again below it.
#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

constexpr size_t FEWEST_ROWS = 4; // of a table, with its head

// Both columns beside an alley, as far as the next alleys.
RECT columns_around(const Context &c, const RECT &alley)
{
    RECT around = {c.words.area().left, alley.top, c.words.area().right, alley.bottom};
    for (const Alley &other : c.alleys) {
        if (other.rect.bottom <= alley.top || other.rect.top >= alley.bottom)
            continue;
        if (other.rect.right < alley.left)
            around.left = std::max(around.left, other.rect.right);
        else if (other.rect.left > alley.right)
            around.right = std::min(around.right, other.rect.left);
    }
    return around;
}

class Search {
public:
    Search(const Context &c, const RECT &alley)
        : c_(c), alley_(alley), around_(columns_around(c, alley)), rows_(c.words.rows_of(c.words.in(around_)))
    {
    }

    // From top to bottom.
    std::vector<RECT> tables() const
    {
        std::vector<RECT> found;
        if (const RECT table = table_between_lines(); !Empty(table)) {
            const auto begin =
                std::find_if(rows_.begin(), rows_.end(), [&](const Row &r) { return r.rect.bottom > table.top; });
            const auto end = std::find_if(begin, rows_.end(), [&](const Row &r) { return r.rect.top >= table.bottom; });
            if (end - begin >= ptrdiff_t(FEWEST_ROWS) &&
                has_figures(size_t(begin - rows_.begin()), size_t(end - rows_.begin())))
                return {table}; // however long its names are
        }
        for (size_t first = 0, end; first < rows_.count(); first = end + 1) {
            for (end = first; end < rows_.count() && is_row_of_table(rows_[end]); ++end) {}
            if (end - first + has_heading(first) >= FEWEST_ROWS && stands_apart(first, end) && has_cells(first, end))
                found.push_back(rows_.area(first, end));
        }
        return found;
    }

private:
    // Lines of text fill their column, and are one each.
    bool is_row_of_table(const Row &row) const
    {
        constexpr int MOST = 65;         // per cent of the column
        constexpr size_t MANY_CELLS = 4; // however long they are
        int before = 0, behind = 0;
        for (const Span &field : row.fields) {
            if (field.left < alley_.right && field.right > alley_.left)
                return false;
            (field.right <= alley_.left ? before : behind) += field.width();
        }
        const bool isFull = 100 * before >= MOST * (alley_.left - around_.left) ||
                            100 * behind >= MOST * (around_.right - alley_.right);
        return before > 0 && behind > 0 && (!isFull || row.fields.size() >= MANY_CELLS);
    }

    // Upright lines of one height on both sides of the alley and a single one beside it: two tables would have one or none each.
    RECT table_between_lines() const
    {
        constexpr int FEWEST_LINES = 4;
        const int near = c_.xres / 20, slack = c_.yres / 5;
        const auto is_beside = [&](const RuleLine &rule) {
            return rule.x > alley_.left - near && rule.x < alley_.right + near;
        };
        for (const RuleLine &line : c_.verticalRules) {
            if (!is_beside(line))
                continue;
            int before = 0, beside = 0, behind = 0;
            for (const RuleLine &rule : c_.verticalRules)
                if (Near(rule.y, line.y, slack) && Near(rule.y + rule.length, line.y + line.length, slack))
                    ++(is_beside(rule) ? beside : rule.x < alley_.left ? before : behind);
            const RECT table = Intersect({alley_.left, line.y, alley_.right, line.y + line.length}, alley_);
            if (before && behind && beside == 1 && before + beside + behind >= FEWEST_LINES && !Empty(table))
                return table;
        }
        return {};
    }

    // Text stands above it or below, and more white between them than between lines.
    bool stands_apart(size_t first, size_t end) const
    {
        constexpr int MORE = 160; // per cent of the white between lines
        const int white = c_.words.step() * c_.words.height() / 100 - c_.words.height();
        const auto is_apart = [&](size_t row) { return 100 * rows_.white_above(row) > MORE * white; };
        const bool above = first > 2, below = end + 2 < rows_.count();
        return (above || below) && (!above || is_apart(first) || has_heading(first)) && (!below || is_apart(end));
    }

    // The line above has none beside it, and is no farther from the table than from the text above.
    bool has_heading(size_t first) const
    {
        return first > 1 && rows_[first - 1].fields.size() == 1 && rows_[first - 1].rect.right < alley_.left &&
               rows_.white_above(first - 1) >= rows_.white_above(first);
    }

    // Two columns of short lines have a field on each side, and so have names and their figures.
    bool has_cells(size_t first, size_t end) const
    {
        size_t rows = 0;
        for (size_t i = first; i < end; ++i)
            rows += rows_[i].fields.size() > 2;
        return 4 * rows >= 3 * (end - first) || is_ruled(rows_.area(first, end)) || has_figures(first + 1, end);
    }
    bool has_figures(size_t first, size_t end) const // below the head
    {
        Words before, behind;
        for (size_t i = first; i < end; ++i)
            for (const RECT &word : rows_[i].words)
                (word.right <= alley_.left ? before : behind).push_back(word);
        return IsNumbers(c_, Column(before)) != IsNumbers(c_, Column(behind));
    }
    bool is_ruled(const RECT &table) const
    {
        return std::ranges::any_of(c_.horizontalRules, [&](const RuleLine &rule) {
            return rule.y > table.top && rule.y < table.bottom && rule.x < alley_.left &&
                   rule.x + rule.length > alley_.right;
        });
    }

    const Context &c_;
    const RECT alley_, around_;
    const PageRows rows_;
};

} // namespace

std::vector<RECT> WithoutTablesAcross(const Context &c, const RECT &alley)
{
    std::vector<RECT> parts;
    RECT rest = alley;
    const auto add = [&](const RECT &part) {
        if (Height(part) > c.words.height())
            parts.push_back(part);
    };
    for (const RECT &table : Search(c, alley).tables()) {
        add({rest.left, rest.top, rest.right, table.top});
        rest.top = table.bottom;
    }
    add(rest);
    return parts;
}

} // namespace decomp
