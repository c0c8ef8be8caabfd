// Orders, bills and lists of payments without lines between their rows, in which some cells have one line and others two: the
// single ones stand halfway between the lines of the others, level with neither.
//
// So an amount lies between the name of its article and the number below it, and "Taxi" between "EUR" and "95.80". Row by row or
// column by column, neither shows what belongs together; but a line halfway between two others, again and again, does.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"
#include "ImgProc/turning/line_slope.h"
#include "medians.h"

namespace decomp {

namespace {

using Lines = std::vector<RECT>;

constexpr size_t FEWEST_BETWEEN = 2; // rows whose line stands between two others

int middle(const RECT &line) { return (line.top + line.bottom) / 2; }

// What stands between the gaps of a table, and which of it has one line in each row.
class Columns {
public:
    Columns(const PageRows &rows, std::vector<Span> gaps, int white)
        : rows_(rows), gaps_(std::move(gaps)), white_(white), single_(gaps_.size() + 1), others_(gaps_.size() + 1)
    {
    }

    // The row stands halfway between the lines above and below. Some cells may be empty.
    void take_halfway(size_t row)
    {
        for (const size_t r : {row - 1, row, row + 1})
            for (const RECT &word : rows_[r].words)
                (r == row ? single_ : others_)[column_of(word)] = true;
    }

    bool is_single(size_t column) const { return single_[column] && !others_[column]; }
    bool is_single(const RECT &word) const { return is_single(column_of(word)); }
    bool any_single() const
    {
        size_t column = 0;
        while (column < single_.size() && !is_single(column))
            ++column;
        return column < single_.size();
    }

    bool fit(size_t row) const
    {
        return std::ranges::all_of(
            gaps_, [&](const Span &gap) { return !FreeOf({gap}, rows_[row].fields, white_ / 2).empty(); });
    }

    // The names over the columns, or a row whose cells have one line each.
    bool are_filled(size_t row) const
    {
        std::vector<bool> filled(single_.size());
        for (const RECT &word : rows_[row].words)
            filled[column_of(word)] = true;
        bool others = false;
        for (size_t k = 0; k < filled.size(); ++k) {
            if (is_single(k) && !filled[k])
                return false;
            others |= filled[k] && !is_single(k);
        }
        return others;
    }

    std::vector<Span> gaps_free_in(size_t first, size_t end) const
    {
        std::vector<Span> gaps = gaps_;
        for (size_t row = first; row < end; ++row)
            for (Span &gap : gaps)
                gap = WidestFreeOf(gap, rows_[row].fields);
        return gaps;
    }

private:
    size_t column_of(const RECT &word) const
    {
        return size_t(std::ranges::count_if(
            gaps_, [&](const Span &gap) { return word.left + word.right > gap.left + gap.right; }));
    }

    const PageRows &rows_;
    const std::vector<Span> gaps_;
    const int white_;
    std::vector<bool> single_, others_; // columns with text halfway between lines, and in these
};

class Search {
public:
    Search(const PageWords &words, int slope)
        : height_(words.height()), white_(words.between_columns()), slope_(slope), rows_(level(words, slope), white_)
    {
    }

    // Where the page hangs a little, lines far beside others do not stand in their middle.
    bool may_find() const
    {
        constexpr int FAR_FROM_MIDDLE = 2; // half a letter's height
        size_t halfway = 0;
        for (size_t r = 1; r + 1 < rows_.count(); ++r)
            halfway += stands_halfway(r, FAR_FROM_MIDDLE);
        return halfway >= FEWEST_BETWEEN;
    }

    std::vector<KnownArea> tables() const
    {
        std::vector<KnownArea> found;
        for (size_t r = 1; r + 1 < rows_.count(); ++r) {
            stop_point();
            if (!stands_halfway(r))
                continue;
            std::vector<size_t> halfway = {r};
            for (size_t next = r + 1; next + 1 < rows_.count() && goes_on(halfway.back(), next); ++next)
                if (stands_halfway(next))
                    halfway.push_back(next);
            if (stand_apart(halfway))
                if (KnownArea table = table_around(halfway); !Empty(table.rect))
                    found.push_back(std::move(table));
            r = halfway.back() + 1;
        }
        return found;
    }

private:
    // The rows of the page hold what stands half a line higher or lower, too.
    static std::vector<Words> level(const PageWords &page, int slope)
    {
        constexpr int NEAR = 3; // a third of a letter's height
        Words words;
        for (const PageWord &word : page) {
            const int sunk = slope * (word.rect.left + word.rect.right - page.area().left - page.area().right) / 2000;
            words.push_back({word.rect.left, word.rect.top - sunk, word.rect.right, word.rect.bottom - sunk});
        }
        std::ranges::stable_sort(words, {}, middle);
        std::vector<Words> rows;
        for (const RECT &word : words)
            if (rows.empty() || NEAR * (middle(word) - middle(rows.back().front())) > page.height())
                rows.push_back({word});
            else
                rows.back().push_back(word);
        for (Words &row : rows)
            std::ranges::sort(row, {}, &RECT::left);
        return rows;
    }

    static constexpr int FROM_MIDDLE = 4; // a quarter of a letter's height

    // Beside the lines above and below, which are one text.
    bool stands_halfway(size_t row, int part = FROM_MIDDLE) const
    {
        const Row &above = rows_[row - 1], &here = rows_[row], &below = rows_[row + 1];
        const auto lies_over = [](const Row &upper, const Row &lower) {
            return std::ranges::any_of(upper.fields, [&](const Span &a) {
                return std::ranges::any_of(lower.fields,
                                           [&](const Span &b) { return a.left < b.right && b.left < a.right; });
            });
        };
        return below.rect.top - above.rect.bottom < height_ && lies_over(above, below) && !lies_over(above, here) &&
               !lies_over(here, below) &&
               Near(middle(above.rect) + middle(below.rect), 2 * middle(here.rect), 2 * height_ / part);
    }

    bool is_near(size_t row) const // to the one above
    {
        constexpr int APART = 4; // heights of a letter
        return rows_.white_above(row) < APART * height_;
    }

    bool goes_on(size_t halfway, size_t next) const
    {
        constexpr size_t FARTHEST = 10; // lines from one to the next that stands halfway
        return next - halfway < FARTHEST && is_near(next);
    }

    // The lines of a text are as far from each other everywhere, and some may stand halfway beside another by chance.
    bool stand_apart(const std::vector<size_t> &halfway) const
    {
        constexpr int FARTHER = 110; // hundredths of the step within a cell
        std::vector<int> inner, outer;
        for (const size_t row : halfway) {
            inner.push_back(rows_.middle(row + 1) - rows_.middle(row - 1));
            if (row != halfway.back())
                outer.push_back(rows_.middle(row + 2) - rows_.middle(row + 1));
        }
        return 100 * median(outer) > FARTHER * median(inner);
    }

    struct Range {
        size_t first, end;
    };

    KnownArea table_around(const std::vector<size_t> &halfway) const
    {
        constexpr int ANY = -1; // of a hundred rows with text on both sides
        const Range known = {halfway.front() - 1, halfway.back() + 2};
        Columns columns(rows_, rows_.free_gaps(known.first, known.end, white_, ANY), white_);
        for (const size_t row : halfway)
            columns.take_halfway(row);
        const Range table = with_filled_rows(columns, known);
        if (!columns.any_single() || is_part_of_larger(columns, table))
            return {};
        Words single, others;
        for (size_t row = table.first; row < table.end; ++row)
            for (const RECT &word : rows_[row].words)
                (columns.is_single(word) ? single : others).push_back(word);
        std::vector<int> rows = RowsAround(LinesOf(std::move(single)), LinesOf(std::move(others)), height_);
        if (rows.empty())
            return {};
        const RECT all = rows_.area(table.first, table.end);
        const int margin = height_ / 4; // ruling lines may lie above and below
        return {CELLS, Widened(all, margin, margin + std::abs(slope_) * Width(all) / 2000),
                columns.gaps_free_in(table.first, table.end), std::move(rows)};
    }

    Range with_filled_rows(const Columns &columns, Range table) const
    {
        while (table.first > 0 && is_near(table.first) && columns.fit(table.first - 1) &&
               columns.are_filled(table.first - 1))
            --table.first;
        while (table.end < rows_.count() && is_near(table.end) && columns.fit(table.end) &&
               columns.are_filled(table.end))
            ++table.end;
        return table;
    }

    // Whose other rows are not made like these. Sums below all rows have two fields.
    bool is_part_of_larger(const Columns &columns, Range table) const
    {
        constexpr size_t MOST_OF_SUM = 2;
        const auto is_row = [&](size_t row) { return rows_[row].fields.size() > MOST_OF_SUM && columns.fit(row); };
        return (table.first > 0 && is_near(table.first) && is_row(table.first - 1)) ||
               (table.end < rows_.count() && is_near(table.end) && is_row(table.end));
    }

    const int height_;    // of a letter
    const int white_;     // between columns, at least
    const int slope_;     // per mille
    const PageRows rows_; // as on a level page
};

// From one of the lines on, which all before it make the head for.
std::vector<int> rows_from(size_t head, const Lines &lines, const Lines &others, int near)
{
    constexpr size_t FEWEST_ROWS = 3;
    constexpr size_t HEAD_OF_OTHERS = 2; // lines
    size_t next = 0;
    while (head && next < others.size() && middle(others[next]) < lines[head - 1].bottom)
        ++next;
    if (next > HEAD_OF_OTHERS)
        return {};
    int end = head ? lines[head - 1].bottom : 0;
    size_t between = 0;
    std::vector<int> rows;
    for (size_t row = head; row < lines.size(); ++row) {
        const int y = middle(lines[row]);
        size_t above = 0;
        while (next + above < others.size() && middle(others[next + above]) < y - near)
            ++above;
        const bool level = next + above < others.size() && Near(middle(others[next + above]), y, near);
        const size_t count = 2 * above + level;
        if (!count || next + count > others.size() ||
            !Near(middle(others[next]) + middle(others[next + count - 1]), 2 * y, 2 * near))
            return {};
        between += !level;
        const int top = std::min(others[next].top, lines[row].top);
        if (end)
            rows.push_back((end + top) / 2);
        next += count;
        end = std::max(others[next - 1].bottom, lines[row].bottom);
    }
    return next == others.size() && lines.size() - head >= FEWEST_ROWS && between >= FEWEST_BETWEEN
               ? rows
               : std::vector<int>();
}

} // namespace

std::vector<RECT> LinesOf(Words words)
{
    const PageRows rows(std::move(words), 0);
    Lines lines;
    for (const Row &row : rows)
        lines.push_back(row.rect);
    return lines;
}

std::vector<int> RowsAround(const std::vector<RECT> &lines, const std::vector<RECT> &others, int height)
{
    constexpr int NEAR = 3;           // a third of a line's height
    constexpr size_t MOST_HEADS = 12; // lines, some only of a single head
    for (size_t head = 0; head < std::min(MOST_HEADS, lines.size()); ++head)
        if (std::vector<int> found = rows_from(head, lines, others, height / NEAR); !found.empty())
            return found;
    return {};
}

void FindRowsAroundLines(Context &c)
{
    if (!Search(c.singleWords, 0).may_find())
        return;
    for (KnownArea &table : Search(c.singleWords, slope_of_prepared(*c.image)).tables())
        if (!HasUprightLines(c, table.rect))
            c.areas.push_back(std::move(table));
}

} // namespace decomp
