// Tables from words: rows whose fields leave the same gaps free.
//
// The words of all blocks make rows over the whole page. From a row with two wide gaps on, rows are added as long as
// they leave most of the gaps free; a line of prose runs across them. What was found becomes one text block, and when
// the search for columns takes that for a table it stays one; else the blocks come back as they were. One gap is enough
// where numbers answer words line by line: prices, or years in front of what happened.

#include "DECOMP/columns/columns.h"
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr size_t FEWEST_GAPS = 2, FEWEST_ROWS = 4;
constexpr int LEAST_GAP = 10;  // a tenth of an inch, where a table begins
constexpr int LEAST_FREE = 25; // more than a twenty-fifth of an inch of it is free in every row
constexpr int OUTSIDE = 100;   // a hundredth of an inch that a line may reach out of its area

// How sure it is that rows are read across: ask for columns, do not ask, and let no later step part them.
enum class Sure { No, Yes, AcrossRows };

// The rows of a table without rules may go on in the text beside it.
bool holds_text(const Block &b)
{
    return (IsTextLike(b) || b.type == TABLE) && b.active && b.active != GRIDDED && !b.passFlags;
}

// Only of the words that the blocks hold: the others may fill the white between two columns, which would become one text.
PageRows rows_of_texts(const Context &c)
{
    constexpr int DOT = 30;      // a thirtieth of an inch: as low as the dots that lead to a number,
    constexpr int LONG_MARK = 5; // unless it is wider than a fifth of an inch
    Words words;
    for (const Segment &word : c.segments)
        if (const Block &b = c.blocks[word.block];
            holds_text(b) && (Height(word.rect) > c.yres / DOT || Width(word.rect) > c.xres / LONG_MARK))
            words.push_back(word.rect);
    return c.words.rows_of(std::move(words));
}

class Search {
public:
    explicit Search(const Context &c) : rows(rows_of_texts(c)), c_(c) {}

    struct Table {
        size_t start = 0, end = 0; // rows
        std::vector<Span> gaps;    // that they leave free
        Sure sure = Sure::No;
    };

    // The table that a row belongs to; without rows when there is none.
    Table table_at(size_t row) const
    {
        const std::vector<Span> gaps = rows[row].gaps(c_.xres / LEAST_GAP);
        if (gaps.empty())
            return {};
        return gaps.size() < FEWEST_GAPS ? answers_at(row, gaps[0]) : columns_at(row, gaps);
    }

    RECT area(const Table &t) const { return rows.area(t.start, t.end); }

    const PageRows rows;

private:
    Table columns_at(size_t row, const std::vector<Span> &gaps) const
    {
        Table t = {row, row + 1, gaps};
        for (; t.end < rows.count() && near(t.end - 1, t.end) && !rows.begins_anew(row, t.end); ++t.end) {
            std::vector<Span> left = free_of(t.gaps, rows[t.end]);
            if (left.empty() || 2 * left.size() < gaps.size())
                break;
            t.gaps = std::move(left);
        }
        while (t.end > row + 1 && rows[t.end - 1].fields.size() == 1 &&
               rows[t.end - 1].fields[0].left < t.gaps[0].left && !is_note(row, t.end - 1))
            --t.end;
        t.start = start_of_table(row, t.end);
        if (t.gaps.size() < FEWEST_GAPS || t.end < t.start + FEWEST_ROWS || holds_two_lists(t))
            return {};
        const std::vector<Words> columns = rows.columns(t.start, t.end, t.gaps);
        const ColumnKind kind = KindOf(c_, {columns.begin(), columns.end()});
        if (AreLists(WidthsOf(columns), c_.words.height()) || kind == ColumnKind::Blocks)
            return {};
        if (far_apart(t))
            t.sure = Sure::AcrossRows;
        else if (kind == ColumnKind::Texts)
            return {};
        return t;
    }

    // It tells more about the last item, so it stands below its name, and closer than the next one would. Beside a fibre of the
    // paper, which is a row as well, the last line of an address is as close.
    bool is_note(size_t first, size_t row) const
    {
        constexpr int CLOSER = 70; // hundredths of the white between two items
        if (rows[row - 1].fields.front().left >= rows[row].fields.front().right)
            return false;
        std::vector<int> whites;
        for (size_t r = first + 1; r < row; ++r)
            if (rows[r].fields.size() > 1)
                whites.push_back(rows.white_above(r));
        return !whites.empty() && 100 * rows.white_above(row) < CLOSER * median(whites);
    }

    // Their rows are known, and stand beside each other on lines of their own.
    bool holds_two_lists(const Table &t) const
    {
        const RECT all = area(t);
        const std::vector<RECT> known = AreasOf(c_, READ_ACROSS);
        return rows.stand_in_between(t.start, t.end) && std::any_of(known.begin(), known.end(), [&](const RECT &a) {
                   return Overlap(a, all) && std::any_of(known.begin(), known.end(), [&](const RECT &b) {
                              return Overlap(b, all) && OverlapDown(a, b) && !OverlapAcross(a, b);
                          });
               });
    }

    // No text is set with a blank line between its lines: these are rows, however wide the gaps are.
    bool far_apart(const Table &t) const
    {
        constexpr int BLANK_LINE = 2; // heights of a row from foot to foot
        std::vector<int> steps, heights;
        for (size_t r = t.start; r < t.end; ++r) {
            heights.push_back(Height(rows[r].rect));
            if (r > t.start)
                steps.push_back(rows[r].rect.bottom - rows[r - 1].rect.bottom);
        }
        return median(steps) >= BLANK_LINE * median(heights);
    }

    // Lines of a table stand beside each other; those of text columns often lie in between.
    bool uneven(const Table &t) const
    {
        constexpr int IN_BETWEEN = 3; // a third of its height at least lies beside the row above
        constexpr size_t MOST = 4;    // a quarter of the rows
        size_t count = 0;
        for (size_t r = t.start + 1; r < t.end; ++r)
            count += rows[r].rect.top + Height(rows[r].rect) / IN_BETWEEN < rows[r - 1].rect.bottom;
        return MOST * count > t.end - t.start;
    }

    // Words of the rows on one side of a gap.
    Words side(const Table &t, const Span &gap, bool right) const
    {
        Words words;
        for (size_t r = t.start; r < t.end; ++r)
            for (const Span &field : rows[r].fields)
                if (right ? field.left >= gap.right : field.right <= gap.left)
                    words.push_back({field.left, rows[r].rect.top, field.right, rows[r].rect.bottom});
        return words;
    }

    // Rows with one gap, and what goes on in the right column below them. A line on the left alone is a heading.
    Table answers_at(size_t row, const Span &gap) const
    {
        constexpr int WIDEST_LINE_NUMBER = 4; // a quarter of an inch
        Table t = {row, row + 1, {gap}, Sure::Yes};
        for (; t.end < rows.count() && near(t.end - 1, t.end); ++t.end) {
            const std::vector<Span> left = free_of(t.gaps, rows[t.end]);
            if (left.empty() || rows[t.end].rect.right <= left[0].left)
                break;
            t.gaps = left;
        }
        if (t.end < t.start + FEWEST_ROWS || uneven(t))
            return {};
        const Column left(side(t, t.gaps[0], false)), right(side(t, t.gaps[0], true));
        const bool priced = answer(right, left);
        if ((left.prose() || (right.prose() && !priced)) && goes_on(t))
            return {};
        const bool lineNumbers = WIDEST_LINE_NUMBER * Width(left.rect) < c_.xres;
        return priced || (!lineNumbers && (answer(left, right) || AreLabels(c_, left, right))) ? t : Table{};
    }

    bool answer(const Column &numbers, const Column &words) const
    {
        constexpr int FEWEST = 3; // numbers
        constexpr int WIDEST = 3; // half inches
        const auto level = [&](const RECT &number) {
            return std::any_of(words.lines.begin(), words.lines.end(),
                               [&](const RECT &line) { return line.top == number.top; });
        };
        return numbers.count() >= FEWEST && 2 * Width(numbers.rect) < WIDEST * c_.xres &&
               std::all_of(numbers.lines.begin(), numbers.lines.end(), level) &&
               ((IsNumbers(c_, numbers) && !IsNumbers(c_, words)) || are_amounts(numbers, words));
    }

    // Prices with a currency in small letters, far from the words: all of them end at one place, or are as wide as the others
    // ("5 a year").
    bool are_amounts(const Column &numbers, const Column &words) const
    {
        constexpr int FAR = 2;                              // half an inch
        constexpr int WIDEST_ALIGNED = 2, WIDEST_ALIKE = 1; // half an inch; inches
        constexpr int UNEVEN = 40;                          // a fortieth of an inch
        constexpr int ALIKE = 8;                            // tenths of the widest
        const int widest = Width(numbers.rect);
        const auto is_aligned = [&](const RECT &line) { return numbers.rect.right - line.right < c_.xres / UNEVEN; };
        const auto is_alike = [&](const RECT &line) { return 10 * Width(line) > ALIKE * widest; };
        const auto all = [&](const auto &test) {
            return std::all_of(numbers.lines.begin(), numbers.lines.end(), test);
        };
        return FAR * (numbers.rect.left - words.rect.right) > c_.xres &&
               ((WIDEST_ALIGNED * widest < c_.xres && all(is_aligned)) ||
                (widest < WIDEST_ALIKE * c_.xres && all(is_alike)));
    }

    // Text above or below keeps one of the gaps as well: it lies between columns of the page.
    bool goes_on(const Table &t) const
    {
        constexpr int MOST_ROWS = 3;
        for (const Span &gap : t.gaps) {
            int before = 0, behind = 0; // the gap
            const auto keeps = [&](size_t r) {
                if (free_of({gap}, rows[r]).empty())
                    return false;
                before += rows[r].fields.front().left < gap.left;
                behind += rows[r].fields.back().right > gap.right;
                return true;
            };
            for (size_t r = t.start; r-- && keeps(r);)
                ;
            for (size_t r = t.end; r < rows.count() && keeps(r); ++r)
                ;
            if (std::min(before, behind) > MOST_ROWS)
                return true;
        }
        return false;
    }

    // Heads of columns may stand above the first row that fills them all, no farther than two rows from each other.
    size_t start_of_table(size_t first, size_t end) const
    {
        constexpr int FARTHER = 125; // hundredths of the most white between two rows
        int most = 0;
        for (size_t r = first + 1; r < end; ++r)
            most = std::max(most, rows.white_above(r));
        const std::vector<Span> gaps = rows[first].gaps(c_.xres / LEAST_GAP);
        while (first && near(first - 1, first) && 100 * rows.white_above(first) <= FARTHER * most &&
               rows[first - 1].fields.size() > 1 && free_of(gaps, rows[first - 1]).size() == gaps.size())
            --first;
        return first;
    }

    int white_below(size_t row) const { return row + 1 < rows.count() ? rows.white_above(row + 1) : INT32_MAX; }

    // Its texts are read one after the other, not across: addresses above the items of an invoice.
    bool is_parted(size_t row) const
    {
        const Row &r = rows[row];
        const int middle = (r.rect.top + r.rect.bottom) / 2;
        return std::any_of(c_.alleys.begin(), c_.alleys.end(), [&](const Alley &alley) {
            return alley.rect.top < middle && alley.rect.bottom > middle &&
                   r.stands_on_both_sides({alley.rect.left, alley.rect.right});
        });
    }

    // Rows farther apart than those of a text are one table where they stand at even distances.
    bool near(size_t above, size_t below) const
    {
        constexpr int OF_TEXT = 3;  // a third of an inch
        constexpr int OF_TABLE = 4; // heights of a row
        if (is_parted(above) || is_parted(below))
            return false;
        const int white = white_below(above), height = Height(rows[above].rect);
        const auto as_far = [&](size_t row) { return Near(white_below(row), white, height / 2); };
        return white < c_.yres / OF_TEXT ||
               (white < OF_TABLE * height && ((above && as_far(above - 1)) || as_far(below)));
    }

    // Of each gap the widest piece that a row leaves free.
    std::vector<Span> free_of(const std::vector<Span> &gaps, const Row &row) const
    {
        std::vector<Span> left;
        for (const Span &gap : gaps) {
            const std::vector<Span> pieces = FreeOf({gap}, row.fields, c_.xres / LEAST_FREE + 1);
            if (!pieces.empty())
                left.push_back(*std::max_element(pieces.begin(), pieces.end(),
                                                 [](const Span &a, const Span &b) { return a.width() < b.width(); }));
        }
        return left;
    }

    const Context &c_;
};

// Cuts away what stands above and below. False when a line lies in the area only in part.
bool free_area(Context &c, const RECT &area)
{
    for (int i = 0, end = c.blockCount; i < end; ++i) {
        if (!Overlap(c.blocks[i].rect, area) || c.blocks[i].type == RULE || c.blocks[i].type == BOX)
            continue;
        if (!holds_text(c.blocks[i]))
            return false;
        bool above = false, below = false;
        for (int l = c.blocks[i].firstLine; l < c.blocks[i].firstLine + c.blocks[i].lineCount; ++l) {
            const RECT &line = c.lines[l].rect;
            above |= line.bottom <= area.top;
            below |= line.top >= area.bottom;
            if (Overlap(line, area) && !Contains(Widened(area, c.xres / OUTSIDE), line))
                return false;
        }
        if (below &&
            (!CanSplitAt(c, i, area.bottom) || !SplitBlockAt(c, i, area.bottom, 0, FIT_LEFT | FIT_RIGHT | MAKE_TEXT)))
            return false;
        if (above &&
            (!CanSplitAt(c, i, area.top) || !SplitBlockAt(c, i, area.top, FIT_LEFT | FIT_RIGHT | MAKE_TEXT, 0)))
            return false;
    }
    return true;
}

bool has_line_in(const Context &c, const Block &b, const RECT &area)
{
    return std::any_of(c.lines.begin() + b.firstLine, c.lines.begin() + b.firstLine + b.lineCount,
                       [&](const TextLine &line) { return Overlap(line.rect, area); });
}

// The block that holds the area and nothing else; null for none.
Block *whole_block(Context &c, const RECT &area)
{
    constexpr int LARGER = 20; // a twentieth of an inch on each side
    Block *whole = nullptr;
    for (int i = 0; i < c.blockCount; ++i)
        if (Block &b = c.blocks[i]; has_line_in(c, b, area)) {
            if (whole || !Contains(Widened(area, c.xres / LARGER), b.rect))
                return nullptr;
            whole = &b;
        }
    return whole;
}

// Some of its rows alone would tear it apart.
bool lies_in_known_rows(const Context &c, const RECT &area)
{
    return std::any_of(c.blocks.begin(), c.blocks.begin() + c.blockCount, [&](const Block &b) {
        return b.acrossRows && Contains(Widened(b.rect, c.xres / OUTSIDE), area);
    });
}

// Rows that are known to be read across.
std::vector<RECT> known_lists(const Context &c)
{
    std::vector<RECT> lists;
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.acrossRows && !b.passFlags && b.lineCount) {
            lists.emplace_back();
            for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
                lists.back() = Hull(lists.back(), c.lines[l].rect);
        }
    return lists;
}

// A name without a price, or a line that goes on below, ends no list.
RECT with_lists(const std::vector<RECT> &lists, RECT area)
{
    for (RECT before{}; !SameRect(before, area);) {
        before = area;
        for (const RECT &list : lists)
            if (Overlap(list, before))
                area = Hull(area, list);
    }
    return area;
}

// True when it is known what the rows of the area are.
bool make_table(Context &c, const RECT &area, Sure sure)
{
    constexpr int MOST_PIECES = 10; // blocks that cutting may add
    if (lies_in_known_rows(c, area))
        return true;
    if (std::ranges::any_of(AreasOf(c, TERMS), [&](const RECT &r) { return Overlap(r, area); }))
        return false; // they stand beside other text
    if (c.blockCount + MOST_PIECES > Context::MAX_BLOCKS)
        return false;
    if (Block *whole = whole_block(c, area)) {
        whole->acrossRows |= sure == Sure::AcrossRows;
        return true;
    }
    if (AlleyAcross(c, area))
        return false;
    const SavedBlocks before(c);
    if (free_area(c, area)) {
        Block whole;
        whole.rect = area;
        whole.type = TEXT;
        whole.active = LIVE;
        whole.acrossRows = sure == Sure::AcrossRows || IsTakenByRows(c, area);
        for (int i = c.blockCount - 1; i >= 0; --i)
            if (has_line_in(c, c.blocks[i], area)) {
                whole.seq = c.blocks[i].seq;
                DeleteBlock(c, i);
            }
        if (AppendBlockCopy(c, whole)) {
            const Block &b = c.blocks[c.blockCount - 1];
            if (sure != Sure::No || FindColumnGaps(c, b, WordsAround(c, b.rect)).table)
                return true;
        }
    }
    before.restore(c);
    return false;
}

// Two texts side by side share its rows.
bool is_parted(const Context &c, const RECT &table)
{
    std::vector<RECT> parts;
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; holds_text(b) && has_line_in(c, b, table)) {
            if (std::any_of(parts.begin(), parts.end(), [&](const RECT &part) {
                    return OverlapDown(part, b.rect) && !OverlapAcross(part, b.rect);
                }))
                return true;
            parts.push_back(b.rect);
        }
    return false;
}

void keep_whole(Context &c, const RECT &table)
{
    if (is_parted(c, table))
        make_table(c, table, Sure::AcrossRows);
    for (int i = 0; i < c.blockCount; ++i)
        if (Block &b = c.blocks[i]; holds_text(b) && Contains(Widened(table, c.xres / OUTSIDE), b.rect))
            b.acrossRows = true;
}

} // namespace

void TablesFromWords(Context &c)
{
    const std::vector<RECT> lists = known_lists(c);
    for (const RECT &area : AreasOf(c, READ_ACROSS))
        make_table(c, with_lists(lists, area), Sure::AcrossRows);
    const Search page(c);
    for (const RECT &area : FindRowsToWriteOn(c, page.rows))
        make_table(c, area, Sure::AcrossRows);
    for (const RECT &area : FindLabelRows(c, page.rows))
        make_table(c, area, Sure::AcrossRows);
    for (size_t i = 0; i < page.rows.count(); ++i) {
        stop_point();
        const Search::Table table = page.table_at(i);
        if (table.end > i && make_table(c, with_lists(lists, page.area(table)), table.sure))
            i = table.end - 1;
    }
    for (const RECT &table : AreasOf(c, WHOLE_ROWS))
        keep_whole(c, table);
}

} // namespace decomp
