// Rows and columns of a table from the words in it, beside those that ruling lines gave.

#include <map>
#include <set>

#include "DECOMP/real_pages/rows.h"
#include "DECOMP/tables/tables.h"
#include "img.h"
#include "imgproc.h"
#include "medians.h"

namespace decomp {

namespace {

int column_margin(const Context &c) { return c.xres * 150 / 1200; }
int row_margin(const Context &c) { return c.yres * 75 / 1200; }

class Rows {
public:
    Rows(const Context &context, const Block &block, const std::vector<RECT> &words, const std::vector<ColumnGap> &gaps)
        : c_(context), b_(block), table_(*block.table), words_(words), gaps_(gaps)
    {
    }

    // Words that begin below the row before them begin a new row. Rows that overlap are only told apart when there are
    // not more of them than lines.
    void split()
    {
        int32_t rows = 1;
        table_.GetNumRows(rows);
        if (is_grid(rows) || is_form())
            return;
        const bool ruled = 10 * rows > 6 * b_.lineCount;
        find_rows(rows > 3 ? 0 : first_splitter());
        if (ruled)
            keep_full_rows();
        drop_wrapped_lines();
        if (rows > 1)
            keep_wrapped_text();
        for (const Row &row : rows_)
            rows += row.certain && cut(row);
        const int doubtful = int(std::count_if(rows_.begin(), rows_.end(),
                                               [this](const Row &row) { return !row.certain && place_for(row) >= 0; }));
        if (rows >= b_.lineCount || 10 * (rows + doubtful) > 11 * b_.lineCount)
            return;
        for (const Row &row : rows_)
            if (!row.certain)
                cut(row);
    }

private:
    struct Row {
        int top, bottom, centre, lowest;
        int64_t weight;
        int free = 0, gap = 0; // where a cut above it may lie
        int step = 0;          // from the line above
        bool certain = false;
        std::vector<int> middles;      // of its words
        size_t columns = 0, above = 0; // that it and the row above have words in
        Words words;

        explicit Row(const RECT &r)
            : top(r.top), bottom(r.bottom), centre((r.top + r.bottom) / 2), lowest(r.bottom),
              weight(Width(r)), middles{(r.left + r.right) / 2}, words{r}
        {
        }
        void add(const RECT &r)
        {
            const int64_t more = 2 * Width(r);
            const auto mean = [&](int a, int b) { return int(Quotient(a * weight + b * more, weight + more)); };
            centre = mean(centre, (r.top + r.bottom) / 2);
            top = mean(top, r.top);
            bottom = mean(bottom, r.bottom);
            lowest = std::max(lowest, r.bottom);
            weight += Width(r);
            middles.push_back((r.left + r.right) / 2);
            words.push_back(r);
        }
    };

    // Lines between all cells: the rows are those that they draw, however many lines of text stand in each.
    bool is_grid(int32_t rows)
    {
        constexpr int32_t FEWEST_ROWS = 4, FEWEST_COLUMNS = 3;
        int32_t columns = 1;
        table_.GetNumColumns(columns);
        return rows >= FEWEST_ROWS && columns >= FEWEST_COLUMNS && int(table_.Cells().size()) == rows * columns;
    }

    // The boxes of a form, each with its label and what was filled in below it: from row to row they have other widths.
    bool is_form() const
    {
        constexpr int FEWEST_ROWS = 4;
        std::map<int, std::vector<int>> rows; // left edges of the cells, by their tops
        for (const CELL_INFO &cell : table_.Cells())
            rows[cell.rect.top].push_back(cell.rect.left);
        std::map<std::vector<int>, int> kinds;
        int most = 0;
        for (auto &[top, edges] : rows) {
            std::sort(edges.begin(), edges.end());
            most = std::max(most, ++kinds[edges]);
        }
        return int(rows.size()) >= FEWEST_ROWS && kinds.size() > 2 && 3 * most < 2 * int(rows.size());
    }

    // The first row line in the upper third; what stands above it is a head.
    int first_splitter()
    {
        int32_t y = 0;
        table_.StartNextHSplitter();
        return table_.GetNextHSplitter(y) == ZOV_OK && 3 * y < Height(b_.rect) ? b_.rect.top + y : 0;
    }

    void find_rows(int start)
    {
        int before = 0;
        for (const RECT &word : words_) {
            if (word.top < start)
                continue;
            if (rows_.empty()) {
                rows_.emplace_back(word);
                before = word.top;
                continue;
            }
            if (Height(word) < c_.yres / 20 && 10 * Height(word) <= 7 * b_.lineHeight)
                continue;
            const Row &row = rows_.back();
            const bool certain = word.top >= row.bottom && word.top >= before + b_.lineHeight;
            before = word.top;
            if (certain || (10 * (word.top - row.top) > 8 * b_.lineHeight &&
                            (word.top > row.centre || (word.top + word.bottom) / 2 >= row.bottom))) {
                Row next(word);
                next.certain = certain;
                next.free = certain ? row.bottom : std::min(row.lowest, int(word.top));
                next.gap = word.top - next.free;
                next.step = word.top - row.top;
                rows_.push_back(std::move(next));
            } else {
                rows_.back().add(word);
            }
        }
        for (size_t i = 0; i < rows_.size(); ++i) {
            rows_[i].columns = columns_of(rows_[i]);
            rows_[i].above = i > 0 ? rows_[i - 1].columns : 0;
        }
        if (!rows_.empty())
            rows_.erase(rows_.begin()); // nothing to cut above the first
    }

    size_t columns_of(const Row &row) const
    {
        std::set<size_t> columns;
        for (int x : row.middles)
            columns.insert(
                size_t(std::count_if(gaps_.begin(), gaps_.end(), [x](const ColumnGap &gap) { return gap.left < x; })));
        return columns.size();
    }

    // Where lines part most rows, one may still be missing, often that below the head: then both rows fill all columns, as
    // wrapped text does not.
    void keep_full_rows()
    {
        constexpr size_t ENOUGH_TO_TELL = 3;
        const size_t all = gaps_.size() + 1;
        std::erase_if(rows_,
                      [&](const Row &row) { return all < ENOUGH_TO_TELL || row.columns < all || row.above < all; });
    }

    bool is_named(const Row &row) const // in the first column
    {
        return gaps_.empty() ||
               std::any_of(row.middles.begin(), row.middles.end(), [this](int x) { return x < gaps_.front().right; });
    }

    // Lines of wrapped cells stand closer to each other than rows do. A line with words in more columns than the one above
    // surely begins a row; where names are wrapped as well, others that fill no more columns than the line above do not.
    void drop_wrapped_lines()
    {
        constexpr size_t ENOUGH_TO_TELL = 3;
        const std::vector<int> sure = steps_of([](const Row &row) { return row.columns > row.above; });
        const int step = median(steps_of([this](const Row &row) { return is_named(row); }));
        const int sureStep = sure.size() < ENOUGH_TO_TELL ? 0 : median(sure);
        const int close = goes_on_in_small_print() ? 95 : 80;
        const bool wrapped = !has_notes_below_names();
        std::erase_if(rows_, [&](const Row &row) {
            const bool isPart = !is_named(row) || (wrapped && row.columns < row.above);
            const bool mayGoOn = wrapped && row.columns <= std::min(row.above, gaps_.size());
            return goes_on(row) || (isPart && 100 * row.step < close * step) ||
                   (mayGoOn && 100 * row.step < 80 * sureStep);
        });
    }

    template <class Is>
    std::vector<int> steps_of(Is is) const // from the line above
    {
        std::vector<int> steps;
        for (const Row &row : rows_)
            if (is(row))
                steps.push_back(row.step);
        return steps;
    }

    // The lines without a name at their start are smaller than the others: a programme has its speakers below the titles.
    bool goes_on_in_small_print() const
    {
        constexpr int MOST_LINES = 2; // below a name
        Words named, others;
        int lines = 0; // more than there may be
        for (const Row &row : rows_) {
            Words &words = is_named(row) ? named : others;
            words.insert(words.end(), row.words.begin(), row.words.end());
            lines += is_named(row) ? -MOST_LINES : 1;
        }
        return !others.empty() && lines <= 0 && 10 * mean_height(others) < 9 * mean_height(named);
    }

    // On a menu most names have a line below them that tells more, and the price stands beside the name. Only a few names
    // of a table are so long that they are wrapped.
    bool has_notes_below_names() const
    {
        const auto lone = std::count_if(rows_.begin(), rows_.end(), [this](const Row &row) {
            return is_named(row) && (row.columns < row.above || row.columns == 1);
        });
        return 3 * lone > std::ssize(rows_);
    }

    static int mean_height(const Words &words)
    {
        int64_t sum = 0;
        for (const RECT &word : words)
            sum += Height(word);
        return int(Quotient(sum, std::max<int64_t>(std::ssize(words), 1)));
    }

    // A line that stands in one column alone, and not in the first, goes on with the text above it, unless a line would
    // fit in between.
    bool goes_on(const Row &row) const
    {
        if (row.gap >= b_.lineHeight)
            return false;
        std::vector<int> borders;
        for (const ColumnGap &gap : gaps_)
            borders.push_back((gap.left + gap.right) / 2);
        const int y = row.centre - b_.rect.top;
        for (const CELL_INFO &cell : table_.Cells())
            if (cell.rect.left > 0 && cell.rect.top <= y && y < cell.rect.bottom)
                borders.push_back(b_.rect.left + cell.rect.left);
        const auto [first, last] = std::minmax_element(row.middles.begin(), row.middles.end());
        const auto isLeft = [](int x) { return [x](int border) { return border < x; }; };
        return std::any_of(borders.begin(), borders.end(), isLeft(*first)) &&
               std::count_if(borders.begin(), borders.end(), isLeft(*first)) ==
                   std::count_if(borders.begin(), borders.end(), isLeft(*last));
    }

    // Cells that ruling lines left at the height of a row, and those of them that it has words in.
    struct Filled {
        int cells = 0, withWords = 0;
    };
    Filled filled_by(const Row &row) const
    {
        Filled filled;
        const int y = row.centre - b_.rect.top;
        for (const CELL_INFO &cell : table_.Cells()) {
            if (y < cell.rect.top || y >= cell.rect.bottom)
                continue;
            ++filled.cells;
            filled.withWords += std::any_of(row.middles.begin(), row.middles.end(), [&](int x) {
                return cell.rect.left <= x - b_.rect.left && x - b_.rect.left < cell.rect.right;
            });
        }
        return filled;
    }

    // Between two row lines, text that is wrapped in its cells has further lines in only some of them; rows of a table
    // fill most.
    void keep_wrapped_text()
    {
        std::map<int, Filled> ruledRows; // by their tops
        const auto topOf = [this](const Row &row) {
            for (const CELL_INFO &cell : table_.Cells())
                if (cell.rect.left == 0 && cell.rect.top <= row.centre - b_.rect.top &&
                    row.centre - b_.rect.top < cell.rect.bottom)
                    return int(cell.rect.top);
            return -1;
        };
        for (const Row &row : rows_) {
            if (place_for(row) < 0)
                continue; // the first in its ruled row
            const Filled filled = filled_by(row);
            Filled &all = ruledRows[topOf(row)];
            all.cells += filled.cells;
            all.withWords += filled.withWords;
        }
        std::erase_if(rows_, [&](const Row &row) {
            const Filled all = ruledRows[topOf(row)];
            return 3 * all.withWords < 2 * all.cells;
        });
    }

    // The middle of the free space for a cut above a row; -1 when there is none.
    int place_for(const Row &row) const
    {
        const int y = row.free - b_.rect.top, end = y + row.gap;
        for (const CELL_INFO &cell : table_.Cells()) {
            const RECT &r = cell.rect;
            if (r.left > 0 || y < r.top || y >= r.bottom)
                continue;
            const int first = std::max(y, r.top + row_margin(c_)), last = std::min(end, r.bottom - row_margin(c_));
            return first < last && end < r.bottom ? (first + last) / 2 : -1;
        }
        return -1;
    }

    bool cut(const Row &row)
    {
        const int place = place_for(row);
        table_.EndSelection();
        return place >= 0 && table_.SplitCells(0, place, 0, 0, nullptr, nullptr) == ZOV_OK;
    }

    const Context &c_;
    const Block &b_;
    CTable &table_;
    const std::vector<RECT> &words_;
    const std::vector<ColumnGap> &gaps_;
    std::vector<Row> rows_;
};

// Gaps that a ruled column line stands in shrink to it. True when the lines are most of the columns.
bool lines_cover(const Context &c, const Block &b, std::vector<ColumnGap> &gaps)
{
    int count = 0;
    int32_t x, start, end;
    for (b.table->StartNextVSplitter(); b.table->GetNextVSplitter(x, start, end) == ZOV_OK;) {
        if (10 * (end - start) <= 6 * Height(b.rect))
            continue;
        ++count;
        const int line = b.rect.left + x, margin = column_margin(c);
        const auto gap =
            std::find_if(gaps.begin(), gaps.end(), [&](const ColumnGap &g) { return g.right + margin > line; });
        if (gap != gaps.end() && gap->left - margin < line)
            *gap = {line, line};
    }
    b.table->Sort();
    return 10 * count > 6 * int(gaps.size());
}

// How many pixel columns up to `reach` beside x have less than three black pixels.
int white_around(const Context &c, const RECT &rect, int x, int reach)
{
    const RECT strip = Intersect({x - reach, rect.top, x + reach + 1, rect.bottom}, {0, 0, c.pageWidth, c.pageHeight});
    std::vector<uint16_t> counts(size_t(std::max(Width(strip), 0)) + 1);
    if (Empty(strip) || ImageRowHist(c.image, &strip, counts.data()) != ZOV_OK)
        return 0;
    return int(std::count_if(counts.begin(), counts.end() - 1, [](uint16_t count) { return count < 3; }));
}

// The white at x is wider than that between the letters of a word, which typewriters leave wide.
bool is_space(const Context &c, const RECT &word, int x)
{
    std::vector<uint16_t> ink(size_t(Width(word)) + 1);
    if (ImageRowHist(c.image, &word, ink.data()) != ZOV_OK)
        return false;
    std::vector<int> whites;
    int here = 0;
    for (int at = 0, start = 0; at < Width(word); ++at)
        if (ink[size_t(at)]) {
            if (at > start) {
                whites.push_back(at - start);
                if (x >= word.left + start - 3 && x <= word.left + at + 3)
                    here = std::max(here, at - start);
            }
            start = at + 1;
        }
    return here > 2 && (whites.size() > 2 ? here > 2 * median(whites) : 2 * here > Height(word));
}

// A word that stands over the gap joins the columns, unless the ink leaves the gap free: then it is two words. In a title at
// the top a space may lie there, which is narrower.
bool may_cut(const Context &c, const Block &b, const CELL_INFO &cell, int x)
{
    const RECT r = {b.rect.left + cell.rect.left, b.rect.top + cell.rect.top, b.rect.left + cell.rect.right,
                    b.rect.top + cell.rect.bottom};
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l) {
        const TextLine &line = c.lines[l];
        const int middle = (line.rect.top + line.rect.bottom) / 2;
        if (middle < r.top || middle >= r.bottom)
            continue;
        for (int s = line.firstSegment; s < line.firstSegment + line.segmentCount && c.segments[s].rect.left <= x - 3;
             ++s)
            if (c.segments[s].rect.right > x + 3)
                return cell.rect.top > 0 ? white_around(c, r, x, 3) > 2 && is_space(c, c.segments[s].rect, x)
                                         : 2 * white_around(c, r, x, b.lineHeight / 3) > b.lineHeight;
    }
    return true;
}

// A cell that has words in all columns it lies over, as the head of a table does where the lines end below it. Titles over
// several columns leave some of them free.
bool fills_columns(const Block &b, const CELL_INFO &cell, const std::vector<ColumnGap> &gaps,
                   const std::vector<RECT> &words)
{
    std::vector<int> edges = {b.rect.left + cell.rect.left};
    for (const ColumnGap &gap : gaps)
        if (const int x = (gap.left + gap.right) / 2; x > edges.back() && x < b.rect.left + cell.rect.right)
            edges.push_back(x);
    edges.push_back(b.rect.left + cell.rect.right);
    const auto isFilled = [&](int left, int right) {
        return std::any_of(words.begin(), words.end(), [&](const RECT &word) {
            const int x = (word.left + word.right) / 2, y = (word.top + word.bottom) / 2 - b.rect.top;
            return x > left && x < right && y > cell.rect.top && y < cell.rect.bottom;
        });
    };
    constexpr size_t ENOUGH_TO_TELL = 4;
    for (size_t i = edges.size() > ENOUGH_TO_TELL ? 2 : 1; i < edges.size();
         ++i) // over the names of rows there may be none
        if (!isFilled(edges[i - 1], edges[i]))
            return false;
    return true;
}

void split_columns(const Context &c, const Block &b, const std::vector<ColumnGap> &gaps, const std::vector<RECT> &words,
                   bool onlyFull)
{
    const int margin = column_margin(c);
    for (int i = 0; i < int(b.table->Cells().size()); ++i) {
        if (onlyFull && !fills_columns(b, b.table->Cells()[size_t(i)], gaps, words))
            continue;
        for (const ColumnGap &gap : gaps) {
            const CELL_INFO cell = b.table->Cells()[size_t(i)];
            const int x = (gap.left + gap.right) / 2;
            // The first and the last column may be as narrow as a digit.
            const int before = cell.rect.left > 0 ? margin : 0, behind = cell.rect.right < Width(b.rect) ? margin : 0;
            if (b.rect.left + cell.rect.left >= gap.left - before ||
                b.rect.left + cell.rect.right <= gap.right + behind || !may_cut(c, b, cell, x))
                continue;
            b.table->SelectCell(i);
            if (b.table->SplitCells(1, x - b.rect.left, 0, 0, nullptr, nullptr) == ZOV_OK)
                ++i; // on with the right part
        }
    }
}

} // namespace

std::vector<RECT> WordsAround(const Context &c, const RECT &block)
{
    const RECT around = Widened(block, 10);
    std::vector<RECT> words;
    for (const Segment &word : c.segments)
        if (Contains(around, word.rect))
            words.push_back(word.rect);
    std::stable_sort(words.begin(), words.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    return words;
}

ZOVERR AnalyseBlockTable(Context &c, Block &b, bool allowed)
{
    std::fill(std::begin(c.columnPositions), std::end(c.columnPositions), -1);
    const std::vector<RECT> words = WordsAround(c, b.rect);
    if (words.empty())
        return ZOV_OK;
    ColumnGaps columns = FindColumnGaps(c, b, words);
    std::copy_n(columns.textColumns.begin(), std::min<size_t>(columns.textColumns.size(), 3), c.columnPositions);
    if (!columns.table && !allowed) {
        if (b.type == TABLE)
            b.type = TEXT;
        b.table = nullptr;
        return ZOV_OK;
    }
    if (!b.table && !(b.table = c.NewTable(Width(b.rect), Height(b.rect), 32)))
        return ZOV_NO_MEMORY;
    b.type = TABLE;
    Rows(c, b, words, columns.gaps).split();
    const bool covered = lines_cover(c, b, columns.gaps);
    b.table->Sort();
    split_columns(c, b, columns.gaps, words, covered);
    b.table->EndSelection();
    return ZOV_OK;
}

} // namespace decomp
