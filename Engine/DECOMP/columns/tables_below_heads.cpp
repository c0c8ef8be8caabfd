// Tables of figures that stand so close to other text that they would go on into it. Their heads tell where they begin.
//
// Short tables under one another, each with a heading, as funds or regions have them, look like one: their rows are as far from
// each other, and the headings lie over the white between the first columns. But the same head comes again below each heading. An
// address close above a statement, with the number of the account beside it, looks like rows of two cells: but where the text on
// the right begins, no column does.
#include <utility>

#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

using Tables = std::vector<KnownArea>;

bool HasAmounts(const Context &c, const Row &row)
{
    return std::ranges::any_of(row.words, [&](const RECT &word) { return IsAmount(c, word, c.singleWords.height()); });
}

class Search {
public:
    explicit Search(const Context &c)
        : c_(c), rows_(c.singleWords.rows()), height_(c.singleWords.height()), white_(c.singleWords.between_columns()),
          known_(rows_.count(), -1)
    {
    }

    // With the same head.
    std::vector<Tables> groups()
    {
        std::vector<Tables> found;
        for (size_t r = 0; r + 1 < rows_.count(); ++r) {
            stop_point();
            const std::vector<size_t> heads = rows_like(r);
            if ((heads.size() == 1 && !StandsBelowTexts(c_, rows_, r)) || !is_head(r))
                continue;
            Tables tables;
            for (size_t h = 0; h < heads.size(); ++h)
                if (KnownArea table = table_below(heads[h], h + 1 < heads.size() ? heads[h + 1] : rows_.count());
                    !table.gaps.empty())
                    tables.push_back(std::move(table));
            if (tables.empty() || tables.size() < std::min<size_t>(heads.size(), 2))
                continue;
            while (r + 1 < rows_.count() && rows_.middle(r + 1) < tables.back().rect.bottom)
                ++r;
            found.push_back(std::move(tables));
        }
        return found;
    }

private:
    bool is_heading(size_t row) const { return FieldsOf(rows_[row].words, c_.singleWords.wide()).size() == 1; }

    bool has_amounts(size_t row)
    {
        if (known_[row] < 0)
            known_[row] = HasAmounts(c_, rows_[row]);
        return known_[row] > 0;
    }

    // Below the names, of which some may have several lines; rows_.count() for none.
    size_t first_figures(size_t head)
    {
        constexpr size_t MOST_LINES = 3;
        if (!is_heading(head))
            for (size_t row = head; row < std::min(head + MOST_LINES + 1, rows_.count()); ++row)
                if (has_amounts(row))
                    return row > head ? row : rows_.count();
        return rows_.count();
    }
    bool is_head(size_t row) { return first_figures(row) < rows_.count(); }

    // That one, and others below headings.
    std::vector<size_t> rows_like(size_t head) const
    {
        std::vector<size_t> rows = {head};
        for (size_t row = head + 2; row + 1 < rows_.count(); ++row)
            if (is_heading(row - 1) && !is_heading(row) && has_same_names(row, head))
                rows.push_back(row);
        return rows;
    }

    bool has_same_names(size_t row, size_t head) const
    {
        constexpr int NEAR = 4;     // a quarter of a letter's height that their widths may differ by
        constexpr int FARTHEST = 3; // heights of a letter: columns are as wide as their figures need
        return std::ranges::equal(rows_[row].fields, rows_[head].fields, [&](const Span &a, const Span &b) {
            return Near(a.width(), b.width(), height_ / NEAR) && Near(a.right, b.right, FARTHEST * height_);
        });
    }

    // Up to the next one, or to what lies over its columns. Without gaps when it has too few figures.
    KnownArea table_below(size_t head, size_t next)
    {
        constexpr int APART = 4;          // heights of a letter between two rows at most
        constexpr size_t FEWEST_ROWS = 2; // "EUR" above "89.10" again and again is the row of another table
        const size_t figures = first_figures(head);
        if (figures == rows_.count())
            return {};
        const std::vector<Span> gaps = gaps_in(head, figures, figures + 1);
        if (gaps.size() + 1 < rows_[head].fields.size())
            return {}; // typewriters leave no more than spaces between columns
        const auto fits = [&](size_t row) {
            const bool isOfNextTable = is_heading(row) && row + 1 < rows_.count() && is_head(row + 1);
            return !isOfNextTable && rows_.white_above(row) < APART * height_ &&
                   std::ranges::all_of(gaps, [&](const Span &gap) {
                       return !FreeOf({gap}, FieldsOf(rows_[row].words, white_), 1).empty();
                   });
        };
        size_t end = figures, withAmounts = 0;
        for (size_t row = figures; row < next && fits(row); ++row)
            if (!is_heading(row)) {
                withAmounts += has_amounts(row);
                end = row + 1;
            }
        if (withAmounts < FEWEST_ROWS || 4 * withAmounts < 3 * (end - figures))
            return {};
        return {STATEMENT,
                Widened(rows_.area(head, end), height_ / 4),
                gaps_in(head, figures, end),
                {(rows_[figures - 1].rect.bottom + rows_[figures].rect.top) / 2}};
    }

    // One between two names, the widest: in few rows the spaces between words stand below each other, too.
    std::vector<Span> gaps_in(size_t head, size_t figures, size_t end) const
    {
        constexpr int ANY = -1; // of a hundred rows with text on both sides
        const Words names = words_in(head, figures);
        const PageRows rows(words_in(head, end), white_);
        std::vector<Span> gaps;
        std::ptrdiff_t last = -1;
        for (Span gap : rows.free_gaps(0, rows.count(), white_, ANY)) {
            for (const Row &row : rows) // few long names
                gap = WidestFreeOf(gap, row.fields);
            const auto before = std::ranges::count_if(names, [&](const RECT &name) { return name.left < gap.left; });
            if (before != std::exchange(last, before))
                gaps.push_back(gap);
            else if (IsNarrower(gaps.back(), gap))
                gaps.back() = gap;
        }
        return gaps;
    }

    Words words_in(size_t first, size_t end) const
    {
        Words words;
        for (size_t row = first; row < end; ++row)
            words.insert(words.end(), rows_[row].words.begin(), rows_[row].words.end());
        return words;
    }

    const Context &c_;
    const PageRows &rows_;
    const int height_;          // of a letter
    const int white_;           // between columns, at least
    std::vector<int8_t> known_; // by row, whether it has amounts; -1 not looked at
};

} // namespace

bool StandsBelowTexts(const Context &c, const PageRows &rows, size_t head)
{
    constexpr size_t FEWEST_NAMES = 3, FEWEST_LINES = 2;
    constexpr int APART = 3; // heights of a letter between two lines at most
    const int height = c.singleWords.height();
    const std::vector<Span> &names = rows[head].fields;
    if (names.size() < FEWEST_NAMES)
        return false;
    const auto begins_at = [&](int x) { return [=](const Span &field) { return Near(field.left, x, height / 3); }; };
    const auto may_be_texts = [&](size_t r) {
        return rows.white_above(r + 1) < APART * height && rows[r].fields.size() < FEWEST_NAMES &&
               !HasAmounts(c, rows[r]);
    };
    std::vector<int> starts; // of the text on the right
    for (size_t r = head; r-- > 0 && may_be_texts(r);)
        if (const Span &last = rows[r].fields.back(); starts.empty() || begins_at(starts.front())(last))
            starts.push_back(last.left);
        else if (starts.size() == 1 && last.left > rows[head - 1].rect.right) // the other text was a line longer
            starts = {last.left};
        else
            break;
    return starts.size() >= FEWEST_LINES && starts.front() > names[1].left &&
           std::ranges::none_of(names, begins_at(starts.front()));
}

// What another search took for one of several tables may be more of them.
void FindTablesBelowHeads(Context &c)
{
    for (Tables &tables : Search(c).groups()) {
        const auto overlaps_one = [&](const KnownArea &area) {
            return area.kind & OPEN_TABLES &&
                   std::ranges::any_of(tables, [&](const KnownArea &table) { return Overlap(table.rect, area.rect); });
        };
        if (std::ranges::any_of(tables, [&](const KnownArea &table) { return HasUprightLines(c, table.rect); }) ||
            (tables.size() == 1 && std::ranges::any_of(c.areas, overlaps_one)))
            continue;
        std::erase_if(c.areas, overlaps_one);
        std::ranges::move(tables, std::back_inserter(c.areas));
    }
}

} // namespace decomp
