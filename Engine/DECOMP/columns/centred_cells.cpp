// Timetables and other tables without lines between their cells, each of which holds lines around a common middle.
//
// The times stand beside the middle of two lines, so the rows of words are not those of the table, and centred words end
// anywhere. Here lines make cells first; then cells make rows and columns.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"
#include "IMG/marks.h"

namespace decomp {

namespace {

bool HaveOneMiddle(const RECT &a, const RECT &b, int near)
{
    return OverlapAcross(a, b) && Near(a.left + a.right, b.left + b.right, near);
}

class Columns {
public:
    explicit Columns(int height) : height_(height) {}

    // False, and nothing is taken, when a cell has another middle than those of its column.
    bool take(const Words &cells)
    {
        std::vector<Words> columns = columns_;
        for (const RECT &cell : cells) {
            const auto is_over = [&](const Words &column) { return OverlapAcross(HullOf(column), cell); };
            const auto column = std::find_if(columns.begin(), columns.end(), is_over);
            if (column == columns.end())
                columns.push_back({cell});
            else if (std::any_of(column + 1, columns.end(), is_over) || !HaveOneMiddle(column->front(), cell, height_))
                return false;
            else
                column->push_back(cell);
        }
        columns_ = std::move(columns);
        return true;
    }

    // Most cells have several lines, and they begin and end anywhere: others are columns of text or figures.
    bool are_centred() const
    {
        constexpr size_t FEWEST = 3, FEWEST_CELLS = 6;
        constexpr size_t RAGGED = 4; // a quarter of the cells
        size_t cells = 0, high = 0, ragged = 0;
        for (const Words &column : columns_) {
            const RECT all = HullOf(column);
            cells += column.size();
            for (const RECT &cell : column) {
                high += 2 * Height(cell) > 3 * height_;
                ragged += cell.left - all.left > height_ / 2 && all.right - cell.right > height_ / 2;
            }
        }
        return columns_.size() >= FEWEST && high >= FEWEST_CELLS && 2 * high > cells && RAGGED * ragged > cells;
    }

    // Names over the columns may stand at their right edges.
    bool are_below(const Words &names) const
    {
        return names.size() > 1 && names.size() <= columns_.size() &&
               std::all_of(names.begin(), names.end(), [&](const RECT &name) {
                   return std::count_if(columns_.begin(), columns_.end(),
                                        [&](const Words &column) { return OverlapAcross(HullOf(column), name); }) < 2;
               });
    }

    std::vector<Span> gaps() const
    {
        std::vector<Span> gaps;
        const std::vector<Span> widths = WidthsOf(columns_);
        std::vector<Span> sorted = widths;
        std::sort(sorted.begin(), sorted.end(), [](const Span &a, const Span &b) { return a.left < b.left; });
        for (size_t k = 1; k < sorted.size(); ++k)
            gaps.push_back({sorted[k - 1].right, sorted[k].left});
        return gaps;
    }

private:
    const int height_; // of a letter
    std::vector<Words> columns_;
};

class Search {
public:
    explicit Search(const Context &c) : c_(c), height_(c.words.height()), rows_(cells_of(c.words.rows()), 0) {}

    std::vector<KnownArea> tables() const
    {
        constexpr size_t FEWEST_ROWS = 3, FEWEST_CELLS = 3; // of the first row
        std::vector<KnownArea> found;
        for (size_t r = 0; r < rows_.count(); ++r) {
            stop_point();
            if (rows_[r].words.size() < FEWEST_CELLS)
                continue;
            Columns columns(height_);
            size_t end = r;
            while (end < rows_.count() && (end == r || follows(end)) && columns.take(rows_[end].words))
                ++end;
            if (end - r < FEWEST_ROWS || !columns.are_centred())
                continue;
            const bool hasHead = r > 0 && follows(r) && columns.are_below(rows_[r - 1].words);
            found.push_back(table_of(columns, r - hasHead, end));
            r = end - 1;
        }
        return found;
    }

private:
    bool follows(size_t row) const
    {
        constexpr int APART = 5; // heights of a letter
        return rows_.white_above(row) < APART * height_;
    }

    // With a dash between two, as times have it: it is too low for a word.
    std::vector<Span> fields_of(const Row &row) const
    {
        constexpr int WIDEST = 25; // tenths of a letter's height
        std::vector<Span> fields;
        for (const Span &field : row.fields) {
            std::vector<RECT> marks;
            if (!fields.empty() && 10 * (field.left - fields.back().right) < WIDEST * height_) {
                const RECT between = {fields.back().right, row.rect.top, field.left, row.rect.bottom};
                add_marks(c_.image, &between, marks);
            }
            if (marks.empty())
                fields.push_back(field);
            else
                fields.back().right = field.right;
        }
        return fields;
    }

    // The white within one is lower than a letter.
    Words cells_of(const PageRows &lines) const
    {
        constexpr int LEADING = 100;       // hundredths of a letter's height at most
        constexpr ptrdiff_t MOST_ROW = 40; // cells that may stand between a line and the one above it
        Words cells;
        for (const Row &row : lines)
            for (const Span &field : fields_of(row)) {
                Words words;
                std::copy_if(row.words.begin(), row.words.end(), std::back_inserter(words),
                             [&](const RECT &word) { return word.left >= field.left && word.right <= field.right; });
                const RECT line = HullOf(words);
                const auto last = cells.rbegin() + std::min(MOST_ROW, std::ssize(cells));
                const auto above = std::find_if(cells.rbegin(), last, [&](const RECT &cell) {
                    return 100 * (line.top - cell.bottom) < LEADING * height_ && line.top > cell.top &&
                           HaveOneMiddle(cell, line, height_);
                });
                if (above == last)
                    cells.push_back(line);
                else
                    *above = Bounds(*above, line);
            }
        return cells;
    }

    KnownArea table_of(const Columns &columns, size_t first, size_t end) const
    {
        KnownArea table = {CELLS, rows_.area(first, end)};
        const int margin = height_ / 4; // ruling lines may lie above and below
        table.rect = Widened(table.rect, margin);
        for (const Span &gap : columns.gaps())
            table.gaps.push_back(WidestFreeOf(gap, rows_[first].fields));
        for (size_t r = first + 1; r < end; ++r)
            table.rows.push_back((rows_[r - 1].rect.bottom + rows_[r].rect.top) / 2);
        return table;
    }

    const Context &c_;
    const int height_;    // of a letter
    const PageRows rows_; // of cells
};

} // namespace

void FindCentredCells(Context &c)
{
    for (KnownArea &table : Search(c).tables())
        c.areas.push_back(std::move(table));
}

} // namespace decomp
