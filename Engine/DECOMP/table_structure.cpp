// Rows and columns of a table from the words in it, beside those that ruling lines gave.

#include "img.h"
#include "imgproc.h"
#include "tables.h"

namespace decomp {

namespace {

constexpr int MostCuts = 255;

int column_margin(const Context &c) { return c.xres * 150 / 1200; }
int row_margin(const Context &c) { return c.yres * 75 / 1200; }

class Rows {
public:
    Rows(const Context &context, const Block &block, const std::vector<RECT> &words)
        : c(context), b(block), m_table(*block.table), m_words(words) {}

    // Words that begin below the row before them begin a new row. Rows that overlap are only told apart when there are
    // not more of them than lines.
    void split()
    {
        int32_t rows = 1;
        m_table.GetNumRows(rows);
        if (10 * rows > 6 * b.lineCount)
            return;
        const int start = rows > 3 ? 0 : first_splitter();
        Row row;
        int before = 0;
        for (const RECT &word : m_words) {
            const int height = Height(word);
            if (word.top < start)
                continue;
            if (!row.weight) {
                row = Row(word);
            } else if (height < c.yres / 20 && 10 * height <= 7 * b.lineHeight) {
                continue;
            } else if (word.top >= row.bottom && word.top >= before + b.lineHeight) {
                rows += cut(row.bottom, word.top - row.bottom);
                row = Row(word);
            } else if (10 * (word.top - row.top) > 8 * b.lineHeight &&
                       (word.top > row.centre || (word.top + word.bottom) / 2 >= row.bottom)) {
                const int y = std::min(row.lowest, int(word.top));
                if (int(m_doubtful.size()) < MostCuts && place_for(y, word.top - y) >= 0)
                    m_doubtful.push_back({y, word.top - y});
                row = Row(word);
            } else {
                row.add(word);
            }
            before = word.top;
        }
        if (rows >= b.lineCount || 10 * (rows + int(m_doubtful.size())) > 11 * b.lineCount)
            return;
        for (const Cut &doubtful : m_doubtful)
            cut(doubtful.y, doubtful.gap);
    }

private:
    struct Cut { int y, gap; };
    struct Row {
        int top = 0, bottom = 0, centre = 0, lowest = 0;
        int64_t weight = 0;

        Row() = default;
        explicit Row(const RECT &r)
            : top(r.top), bottom(r.bottom), centre((r.top + r.bottom) / 2), lowest(r.bottom), weight(Width(r)) {}
        void add(const RECT &r)
        {
            const int64_t more = 2 * Width(r);
            const auto mean = [&](int a, int b) { return int(Quotient(a * weight + b * more, weight + more)); };
            centre = mean(centre, (r.top + r.bottom) / 2);
            top = mean(top, r.top);
            bottom = mean(bottom, r.bottom);
            lowest = std::max(lowest, r.bottom);
            weight += Width(r);
        }
    };

    // The first row line in the upper third; what stands above it is a head.
    int first_splitter()
    {
        int32_t y = 0;
        m_table.StartNextHSplitter();
        return m_table.GetNextHSplitter(y) == ZOV_OK && 3 * y < Height(b.rect) ? b.rect.top + y : 0;
    }

    // The middle of the free space for a cut between y and y + gap; -1 when there is none.
    int place_for(int y, int gap) const
    {
        y -= b.rect.top;
        for (const CELL_INFO &cell : m_table.Cells()) {
            if (cell.rect.left > 0 || y < cell.rect.top || y >= cell.rect.bottom)
                continue;
            const int first = std::max(y, cell.rect.top + row_margin(c)), end = std::min(y + gap, cell.rect.bottom - row_margin(c));
            return first < end && y + gap < cell.rect.bottom ? (first + end) / 2 : -1;
        }
        return -1;
    }

    bool cut(int y, int gap)
    {
        const int place = place_for(y, gap);
        m_table.EndSelection();
        return place >= 0 && m_table.SplitCells(0, place, 0, 0, nullptr, nullptr) == ZOV_OK;
    }

    const Context &c;
    const Block &b;
    CTable &m_table;
    const std::vector<RECT> &m_words;
    std::vector<Cut> m_doubtful;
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
        const auto gap = std::find_if(gaps.begin(), gaps.end(), [&](const ColumnGap &g) { return g.right + margin > line; });
        if (gap != gaps.end() && gap->left - margin < line)
            *gap = {line, line};
    }
    b.table->Sort();
    return 10 * count > 6 * int(gaps.size());
}

// Less than three black pixels in more than two of the pixel columns around x.
bool is_white(const Context &c, const RECT &rect, int x)
{
    const RECT strip = Intersect({x - 3, rect.top, x + 4, rect.bottom}, {0, 0, c.pageWidth, c.pageHeight});
    uint16_t counts[8] = {};
    if (Empty(strip) || ImageRowHist(c.image, &strip, counts) != ZOV_OK)
        return false;
    return std::count_if(counts, counts + Width(strip), [](uint16_t count) { return count < 3; }) > 2;
}

// A word that stands over the gap joins the columns, unless the ink leaves the gap free: then it is two words.
bool may_cut(const Context &c, const Block &b, const CELL_INFO &cell, int x)
{
    const RECT r = {b.rect.left + cell.rect.left, b.rect.top + cell.rect.top, b.rect.left + cell.rect.right,
                    b.rect.top + cell.rect.bottom};
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l) {
        const TextLine &line = c.lines[l];
        const int middle = (line.rect.top + line.rect.bottom) / 2;
        if (middle < r.top || middle >= r.bottom)
            continue;
        for (int s = line.firstSegment; s < line.firstSegment + line.segmentCount && c.segments[s].rect.left <= x - 3; ++s)
            if (c.segments[s].rect.right > x + 3)
                return cell.rect.top > 0 && is_white(c, r, x);
    }
    return true;
}

void split_columns(const Context &c, const Block &b, const std::vector<ColumnGap> &gaps)
{
    const int margin = column_margin(c);
    for (int i = 0; i < int(b.table->Cells().size()); ++i)
        for (const ColumnGap &gap : gaps) {
            const CELL_INFO cell = b.table->Cells()[size_t(i)];
            const int x = (gap.left + gap.right) / 2;
            if (b.rect.left + cell.rect.left >= gap.left - margin || b.rect.left + cell.rect.right <= gap.right + margin ||
                !may_cut(c, b, cell, x))
                continue;
            b.table->SelectCell(i);
            if (b.table->SplitCells(1, x - b.rect.left, 0, 0, nullptr, nullptr) == ZOV_OK)
                ++i; // on with the right part
        }
}

} // namespace

std::vector<RECT> WordsAround(const Context &c, const RECT &block)
{
    const RECT around = Widened(block, 10);
    std::vector<RECT> words;
    for (const Segment &word : c.segments)
        if (word.block != NO_BLOCK && Contains(around, word.rect))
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
    Rows(c, b, words).split();
    const bool covered = lines_cover(c, b, columns.gaps);
    b.table->Sort();
    if (!covered)
        split_columns(c, b, columns.gaps);
    b.table->EndSelection();
    return ZOV_OK;
}

} // namespace decomp
