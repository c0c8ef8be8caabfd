/*
 * Groups the rectangles of words into rows and rows into fields, and finds the white that parts
 * columns. PageRows takes its rows from RowsOf or straight from the caller and stores hull, fields
 * and foot for each; its other methods only read them. free_gaps lays the fields of a range of
 * rows over each other, and columns deals the words of a range out between the gaps it is given.
 * Such ranges run from first up to, but not including, end. The free functions compare lines,
 * steps and widths in whole hundredths, so the arithmetic stays in integers.
 */
#include <climits>
#include <numeric>

#include "DECOMP/words/words.h"
#include "measures.h"
#include "medians.h"

namespace decomp {

RECT HullOf(const Words &words) { return std::accumulate(words.begin(), words.end(), RECT{}, Hull); }

int UsualHeight(const Words &words)
{
    std::vector<int> heights;
    for (const RECT &word : words)
        heights.push_back(Height(word));
    return median(heights);
}

// Words come in the order of their middles, so comparing with the row being filled is enough.
// Words at 10..30, 14..40 and 22..42 have their middles at 20, 27 and 32: the second joins the
// first because 27 lies above 30, the third opens a new row.
std::vector<Words> RowsOf(Words words)
{
    const auto middle = [](const RECT &r) { return r.top + r.bottom; };
    std::stable_sort(words.begin(), words.end(), [&](const RECT &a, const RECT &b) { return middle(a) < middle(b); });
    std::vector<Words> rows;
    // INT_MIN makes the first word open a row, so rows.back() exists before it is used.
    int bottom = INT_MIN; // the highest of the row
    for (const RECT &word : words) {
        if (middle(word) / 2 >= bottom) {
            rows.emplace_back();
            bottom = INT_MAX;
        }
        rows.back().push_back(word);
        bottom = std::min(bottom, int(word.bottom));
    }
    for (Words &row : rows)
        std::sort(row.begin(), row.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    return rows;
}

// Rectangles without a common row give a `common` of zero or less and fail. The limit itself fails
// too: with a lower height of 20 and a share of 75, 15 common pixels are not enough and 16 are.
bool StandLevel(const RECT &a, const RECT &b, int share)
{
    const int common = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
    return 100 * common > share * std::min(Height(a), Height(b));
}

// Gives 0 when either side is empty. With equal numbers the lines of `a` are the ones counted.
int LevelLines(const std::vector<RECT> &a, const std::vector<RECT> &b)
{
    const std::vector<RECT> &fewer = a.size() <= b.size() ? a : b, &more = a.size() <= b.size() ? b : a;
    const auto level = std::count_if(fewer.begin(), fewer.end(), [&](const RECT &line) {
        return std::any_of(more.begin(), more.end(), [&](const RECT &other) { return StandLevel(line, other); });
    });
    return int(100 * level) / std::max(int(fewer.size()), 1);
}

int EvenPairs(const std::vector<std::pair<RECT, RECT>> &pairs, int height)
{
    constexpr int NEAR = 6; // a sixth of a letter's height
    std::vector<int> tops, bottoms;
    for (const auto &[a, b] : pairs) {
        tops.push_back(b.top - a.top);
        bottoms.push_back(b.bottom - a.bottom);
    }
    // The usual shift is taken apart for tops and bottoms, and a pair needs to keep only one of
    // them, so a letter that reaches up or down does not spoil it. A height of 30 gives a
    // tolerance of 6 pixels.
    const int top = median(tops), bottom = median(bottoms), near = height / NEAR + 1;
    int even = 0;
    for (size_t i = 0; i < pairs.size(); ++i)
        even += Near(tops[i], top, near) || Near(bottoms[i], bottom, near);
    return 100 * even / std::max(int(pairs.size()), 1);
}

int EvenLines(const std::vector<RECT> &a, const std::vector<RECT> &b)
{
    constexpr int BESIDE = 50; // per cent of the lower one's height
    const std::vector<RECT> &fewer = a.size() <= b.size() ? a : b, &more = a.size() <= b.size() ? b : a;
    std::vector<std::pair<RECT, RECT>> pairs;
    for (const RECT &line : fewer)
        if (const auto beside = std::find_if(more.begin(), more.end(),
                                             [&](const RECT &other) { return StandLevel(line, other, BESIDE); });
            beside != more.end())
            pairs.emplace_back(line, *beside);
    // EvenPairs counts among the pairs only; this scales its answer to all lines of the smaller
    // side, so lines without a partner lower it. Of 10 lines with 8 pairs, 75 per cent of them
    // even, 60 remain.
    return EvenPairs(pairs, UsualHeight(fewer)) * int(pairs.size()) / std::max(int(fewer.size()), 1);
}

bool HaveOwnLines(const std::vector<RECT> &lines, const std::vector<RECT> &rows)
{
    constexpr size_t FEWEST = 4; // lines, the first of which may be a heading
    constexpr int EVEN = 120;    // hundredths of the shortest step from line to line
    constexpr int WITHOUT = 4;   // a quarter of the rows
    if (lines.size() < FEWEST)
        return false;
    std::vector<int> steps;
    // Begins at the third line, because the step below a heading may differ from the rest. FEWEST
    // leaves at least two steps, so the iterators below point at something.
    for (size_t l = 2; l < lines.size(); ++l)
        steps.push_back(lines[l].top - lines[l - 1].top);
    const auto [least, most] = std::minmax_element(steps.begin(), steps.end());
    const auto alone = std::count_if(rows.begin(), rows.end(), [&](const RECT &row) {
        return std::none_of(lines.begin(), lines.end(), [&](const RECT &line) { return StandLevel(row, line); });
    });
    // Steps from 40 to 48 are still even, 49 is too much. Of 12 rows, 3 must have no line on their
    // level.
    return 100 * *most <= EVEN * *least && WITHOUT * alone >= std::ssize(rows);
}

// Needs two steps above for comparison and one below. In the steps 40, 42, 60, 30 the third begins
// something new: 60 is more than 1.2 times 42, and 30 is less than .85 times 40.
bool BeginsAnew(const std::vector<int> &steps, size_t step)
{
    constexpr size_t FEWEST = 2;              // steps above
    constexpr int FARTHER = 120, NEARER = 85; // hundredths of the longest and of the shortest step above
    if (step < FEWEST || step + 1 >= steps.size())
        return false;
    const auto [least, most] = std::minmax_element(steps.begin(), steps.begin() + ptrdiff_t(step));
    return 100 * steps[step] > FARTHER * *most && 100 * steps[step + 1] < NEARER * *least;
}

// The words must come by left edge. White of exactly `space` still joins. A wide word may end
// behind the one that follows it, hence the maximum.
std::vector<Span> FieldsOf(const Words &row, int space)
{
    std::vector<Span> fields;
    for (const RECT &word : row)
        if (fields.empty() || word.left - fields.back().right > space)
            fields.push_back({word.left, word.right});
        else
            fields.back().right = std::max(fields.back().right, int(word.right));
    return fields;
}

// Cuts each gap from left to right, so the fields must be in that order. From the gap 100..200 the
// field 120..150 leaves 100..120 and 150..200; with a `least` of 25 only the second is kept. A
// field that begins before the rest gives a piece of negative width, which a positive `least`
// drops.
std::vector<Span> FreeOf(const std::vector<Span> &gaps, const std::vector<Span> &fields, int least)
{
    std::vector<Span> free;
    const auto take = [&](const Span &piece) {
        if (piece.width() >= least)
            free.push_back(piece);
    };
    for (Span rest : gaps) {
        for (const Span &field : fields) {
            if (field.right <= rest.left || field.left >= rest.right)
                continue;
            take({rest.left, field.left});
            rest.left = std::min(rest.right, field.right);
        }
        take(rest);
    }
    return free;
}

Span WidestFreeOf(const Span &gap, const std::vector<Span> &fields)
{
    const std::vector<Span> free = FreeOf({gap}, fields, 1);
    return free.empty() ? gap : *std::ranges::max_element(free, IsNarrower);
}

// A column without words gives 0..0, so the spans keep the same indexes as the columns.
std::vector<Span> WidthsOf(const std::vector<Words> &columns)
{
    std::vector<Span> widths;
    for (const Words &words : columns) {
        const RECT all = HullOf(words);
        widths.push_back({all.left, all.right});
    }
    return widths;
}

namespace {

// A list has a narrow column, at most half as wide as its widest; texts side by side are alike.
bool repeat(const std::vector<Span> &columns, size_t inList, int near)
{
    const auto [narrow, wide] = std::minmax_element(columns.begin(), columns.begin() + ptrdiff_t(inList),
                                                    [](const Span &a, const Span &b) { return a.width() < b.width(); });
    if (2 * narrow->width() > wide->width())
        return false;
    const int distance = columns[inList].left - columns[0].left;
    // Each column is compared with its like in the list just before, not in the first one, so
    // small shifts do not add up. One edge within `near` is enough, since texts set to one side
    // differ in width on the other.
    for (size_t k = inList; k < columns.size(); ++k)
        if (const Span &same = columns[k - inList]; std::abs(columns[k].left - same.left - distance) > near &&
                                                    std::abs(columns[k].right - same.right - distance) > near)
            return false;
    return true;
}

} // namespace

// The shortest list is tried first: six columns are taken as three lists of two, then as two of
// three. Fewer than four columns, or a prime number of them, never pass.
bool AreLists(const std::vector<Span> &columns, int near)
{
    constexpr size_t FEWEST_IN_LIST = 2;
    for (size_t inList = FEWEST_IN_LIST; 2 * inList <= columns.size(); ++inList)
        if (columns.size() % inList == 0 && repeat(columns, inList, near))
            return true;
    return false;
}

std::vector<Span> Row::gaps(int least) const
{
    std::vector<Span> found;
    for (size_t f = 1; f < fields.size(); ++f)
        if (const Span gap = {fields[f - 1].right, fields[f].left}; gap.width() >= least)
            found.push_back(gap);
    return found;
}

// Asks for the outer edges only, so a row with a word across the gap counts as well.
bool Row::stands_on_both_sides(const Span &gap) const { return rect.left < gap.left && rect.right > gap.right; }

PageRows::PageRows(Words words, int space) : PageRows(RowsOf(std::move(words)), space) {}

PageRows::PageRows(std::vector<Words> rows, int space)
{
    for (Words &row : rows) {
        std::vector<int> feet;
        for (const RECT &word : row)
            feet.push_back(word.bottom);
        // Braces evaluate from left to right: the hull and the fields are read before the words
        // are moved away.
        rows_.push_back({HullOf(row), FieldsOf(row, space), std::move(row), median(feet)});
    }
}

// Collects one step beyond the row, which BeginsAnew needs to see how close the next one follows.
// The step that leads to the row has the index row - first - 1; asking for row > first keeps that
// from wrapping around.
bool PageRows::begins_anew(size_t first, size_t row) const
{
    std::vector<int> steps;
    for (size_t r = first + 1; r < count() && r <= row + 1; ++r)
        steps.push_back(step(r));
    return row > first && BeginsAnew(steps, row - first - 1);
}

// Several rows share some of their height with the one above, and stand beside it.
bool PageRows::stand_in_between(size_t first, size_t end) const
{
    constexpr int FEWEST = 2;
    constexpr int IN_COMMON = 4; // a quarter of the lower one's height
    int between = 0;
    for (size_t r = first + 1; r < end; ++r) {
        const Row &above = rows_[r - 1], &row = rows_[r];
        const bool beside = std::none_of(row.fields.begin(), row.fields.end(), [&](const Span &field) {
            return std::any_of(above.fields.begin(), above.fields.end(),
                               [&](const Span &other) { return field.left < other.right && field.right > other.left; });
        });
        // white_above is negative where rows overlap. With a lower height of 40, an overlap of 11
        // pixels counts and one of 10 does not.
        between += beside && -IN_COMMON * white_above(r) > std::min(Height(above.rect), Height(row.rect));
    }
    return between >= FEWEST;
}

RECT PageRows::area(size_t first, size_t end) const
{
    RECT all{};
    for (size_t r = first; r < end; ++r)
        all = Hull(all, rows_[r].rect);
    return all;
}

std::vector<Span> PageRows::free_gaps(size_t first, size_t end, int least, int share) const
{
    constexpr int HEADINGS = 8; // one in eight rows may lie across
    const RECT all = area(first, end);
    // One entry more than the width, so the loop below can read text[x] at the right edge, where
    // it closes the last gap.
    std::vector<int> text(size_t(Width(all)) + 1); // over each pixel
    for (size_t r = first; r < end; ++r)
        for (const Span &field : rows_[r].fields)
            for (int x = field.left; x < field.right; ++x)
                ++text[size_t(x - all.left)];
    const auto stands_between = [&](const Span &gap) {
        return 100 * std::count_if(rows_.begin() + ptrdiff_t(first), rows_.begin() + ptrdiff_t(end),
                                   [&](const Row &row) { return row.stands_on_both_sides(gap); }) >
               share * ptrdiff_t(end - first);
    };
    std::vector<Span> gaps;
    // The division rounds down: below 8 rows none may lie across, from 16 on two may.
    for (int x = 0, start = 0; x <= Width(all); ++x)
        if (text[size_t(x)] > int(end - first) / HEADINGS || x == Width(all)) {
            // White at the edge of the area drops out here, since no row reaches past it on that
            // side.
            if (const Span gap = {all.left + start, all.left + x}; gap.width() > least && stands_between(gap))
                gaps.push_back(gap);
            start = x + 1;
        }
    return gaps;
}

std::vector<Words> PageRows::columns(size_t first, size_t end, const std::vector<Span> &gaps) const
{
    std::vector<Words> columns(gaps.size() + 1);
    for (size_t r = first; r < end; ++r)
        for (const RECT &word : rows_[r].words)
            columns[size_t(std::count_if(gaps.begin(), gaps.end(), [&](const Span &gap) {
                // The column is the number of gaps whose middle lies left of the word's middle, so
                // a word across a gap goes to one side only. With gaps 100..120 and 300..330, a
                // word at 200..260 goes to column 1.
                return word.left + word.right > gap.left + gap.right;
            }))].push_back(word);
    return columns;
}

} // namespace decomp
