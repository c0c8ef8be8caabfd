// Tables of figures without ruling lines: payrolls, ledgers, balances, statistics.
//
// Rows with two amounts and more follow each other, and names stand before them. The white between their columns is as wide as
// that between texts, and may run down as far; but a number belongs to the words on its line, whatever stands above and below.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr size_t FEWEST_ROWS = 4;
constexpr int AMOUNTS = 2; // of a row that begins a table; others may have one

class Search {
public:
    Search(const Context &c, const PageWords &words) : c_(c), rows_(words.rows()), height_(words.height()) {}

    std::vector<RECT> tables()
    {
        constexpr size_t STEP = 2; // rows: a table has two below each other
        std::vector<RECT> found;
        for (size_t r = 0; r < rows_.count(); r += STEP) {
            stop_point();
            if (amounts_in(r) < AMOUNTS)
                continue;
            size_t first = r, end = r + 1;
            while (first > 0 && goes_on(first, first - 1, -1))
                --first;
            while (end < rows_.count() && goes_on(end - 1, end, 1))
                ++end;
            if (const RECT table = table_in(first, end); !Empty(table))
                found.push_back(table);
            r = end;
        }
        return found;
    }

private:
    // As many as tell. A line of prose is one field, and two columns of it are two wide ones.
    int amounts_in(size_t row)
    {
        constexpr int PROSE_FIELD = 20; // heights of a letter
        if (known_.empty())
            known_.resize(rows_.count(), -1);
        if (known_[row] >= 0)
            return known_[row];
        const Row &r = rows_[row];
        const auto ends_narrow_field = [&](const RECT &word) {
            return std::any_of(r.fields.begin(), r.fields.end(), [&](const Span &field) {
                return field.right == word.right && field.width() < PROSE_FIELD * height_;
            });
        };
        const bool mayBe = r.fields.size() > 1 && std::any_of(r.words.begin(), r.words.end(), [&](const RECT &word) {
                               return ends_narrow_field(word) && IsAmount(c_, word, height_);
                           });
        int amounts = 0;
        for (size_t w = r.words.size(); mayBe && w-- > 0 && amounts < AMOUNTS;)
            amounts += IsAmount(c_, r.words[w], height_);
        return known_[row] = int8_t(amounts);
    }

    // A heading of a group, or an item without figures, may stand between two rows.
    bool goes_on(size_t last, size_t next, int step)
    {
        constexpr int MOST_BETWEEN = 2; // rows
        constexpr int FARTHEST = 3;     // heights of a letter
        for (int between = 0; between <= MOST_BETWEEN; ++between, last = next, next += size_t(step)) {
            if (next >= rows_.count() || rows_.white_above(std::max(last, next)) > FARTHEST * height_)
                return false;
            if (amounts_in(next))
                return true;
        }
        return false;
    }

    RECT table_in(size_t first, size_t end)
    {
        size_t figures = 0;
        for (size_t r = first; r < end; ++r)
            figures += amounts_in(r) == AMOUNTS;
        return figures < FEWEST_ROWS ? RECT{} : columns_of_table(first, end);
    }

    // Names stand before the figures, and remarks may stand behind them. Names that more figures follow begin another table.
    RECT columns_of_table(size_t row, size_t end) const
    {
        constexpr int ANY = -1; // of a hundred rows with text on both sides
        std::vector<Column> columns;
        std::vector<bool> amounts, figures; // with their units
        for (const Words &words : rows_.columns(row, end, rows_.free_gaps(row, end, height_ / 2, ANY)))
            if (!words.empty()) {
                columns.emplace_back(words);
                amounts.push_back(are_amounts(words));
            }
        for (size_t k = 0; k < columns.size(); ++k) {
            const bool besideAmounts = (k && amounts[k - 1]) || (k + 1 < columns.size() && amounts[k + 1]);
            figures.push_back(amounts[k] ||
                              (besideAmounts && (are_units(columns[k]) || AreFigures(c_, columns[k])))); // coarse ones
        }
        const auto from = std::find(figures.begin(), figures.end(), true);
        const auto to = std::find(from, figures.end(), false);
        if (from == figures.end() || std::find(to, figures.end(), true) != figures.end())
            return {};
        size_t left = size_t(from - figures.begin()), right = size_t(to - figures.begin());
        RECT table{};
        for (size_t k = left; k < right; ++k)
            table = Hull(table, columns[k].rect);
        const Column &first = columns[left];
        for (; left > 0 && BelongToFigures(c_, first, columns[left - 1]); --left)
            table = Hull(table, columns[left - 1].rect);
        for (; right < columns.size() && BelongToFigures(c_, first, columns[right]); ++right)
            table = Hull(table, columns[right].rect);
        return table;
    }

    bool are_amounts(const Words &column) const
    {
        return 2 * std::count_if(column.begin(), column.end(),
                                 [&](const RECT &word) { return IsAmount(c_, word, height_); }) >
               std::ssize(column);
    }

    // A sign as "$", or a short word as "kg". Numbers in front of names are neither.
    bool are_units(const Column &column) const
    {
        constexpr int SIGN = 120, WORD = 300; // hundredths of a letter's height; names of months are longer
        const int width = 100 * WidthOfUsualLine(column.lines);
        return width < SIGN * height_ || (width < WORD * height_ && !IsNumbers(c_, column));
    }

    const Context &c_;
    const PageRows &rows_;
    const int height_;
    std::vector<int8_t> known_; // by row: -1 not looked at
};

} // namespace

bool BelongToFigures(const Context &c, const Column &figures, const Column &beside)
{
    constexpr int LEVEL = 70; // of a hundred lines: headings have no figures, and sums no name
    return EvenLines(figures.lines, beside.lines) >= LEVEL &&
           !(beside.prose() && 2 * CountLetters(c, beside).names < beside.count());
}

void FindFigures(Context &c) { SetAreas(c, FIGURES, Search(c, c.singleWords).tables()); }

// Columns of text may stand above the table and below it.
void EndAlleysAtTables(Context &c)
{
    constexpr int LEAST = 6; // heights of a letter that are left of an alley
    for (const RECT &table : AreasOf(c, WHOLE_ROWS)) {
        std::vector<Alley> alleys;
        for (Alley alley : c.alleys) {
            const RECT whole = alley.rect;
            if (!Overlap(whole, table)) {
                alleys.push_back(alley);
                continue;
            }
            for (const auto &[top, bottom] : {std::pair(whole.top, table.top), std::pair(table.bottom, whole.bottom)})
                if (bottom - top > LEAST * c.words.height()) {
                    alley.rect = {whole.left, top, whole.right, bottom};
                    alleys.push_back(alley);
                }
        }
        c.alleys = std::move(alleys);
    }
}

} // namespace decomp
