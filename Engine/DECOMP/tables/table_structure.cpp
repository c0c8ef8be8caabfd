// Columns of a table from the white between its words, beside those that ruling lines gave; its rows: table_rows.cpp.

#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"
#include "img.h"
#include "imgproc.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int NEAR = 3;  // pixels from the middle of a gap, where a word may still end
constexpr int SPACE = 2; // pixels: what is wider may part two words

int column_margin(const Context &c) { return c.xres / 8; }

// Gaps that a ruled column line stands in shrink to it. True when the lines are most of the columns.
bool lines_cover(const Context &c, const Block &b, std::vector<ColumnGap> &gaps)
{
    constexpr int LONG = 60; // hundredths of the height of the block
    constexpr int MOST = 60; // of a hundred gaps
    int count = 0;
    int32_t x, start, end;
    for (b.table->StartNextVSplitter(); b.table->GetNextVSplitter(x, start, end) == ZOV_OK;) {
        if (100 * (end - start) <= LONG * Height(b.rect))
            continue;
        ++count;
        const int line = b.rect.left + x, margin = column_margin(c);
        const auto gap =
            std::find_if(gaps.begin(), gaps.end(), [&](const ColumnGap &g) { return g.right + margin > line; });
        if (gap != gaps.end() && gap->left - margin < line)
            *gap = {line, line};
    }
    b.table->Sort();
    return 100 * count > MOST * int(gaps.size());
}

// How many pixel columns up to `reach` beside x are white, but for dust.
int white_around(const Context &c, const RECT &rect, int x, int reach)
{
    constexpr int DUST = 2; // black pixels
    const RECT strip = Intersect({x - reach, rect.top, x + reach + 1, rect.bottom}, {0, 0, c.pageWidth, c.pageHeight});
    std::vector<uint16_t> counts(size_t(std::max(Width(strip), 0)) + 1);
    if (Empty(strip) || ImageRowHist(c.image, &strip, counts.data()) != ZOV_OK)
        return 0;
    return int(std::count_if(counts.begin(), counts.end() - 1, [](uint16_t count) { return count <= DUST; }));
}

// The white at x is wider than that between the letters of a word, which typewriters leave wide.
bool is_space(const Context &c, const RECT &word, int x)
{
    constexpr size_t FEW = 2; // white places, which do not tell how wide they usually are
    constexpr int WIDER = 2;  // times the usual one
    std::vector<uint16_t> ink(size_t(Width(word)) + 1);
    if (ImageRowHist(c.image, &word, ink.data()) != ZOV_OK)
        return false;
    std::vector<int> whites;
    int here = 0;
    for (int at = 0, start = 0; at < Width(word); ++at)
        if (ink[size_t(at)]) {
            if (at > start) {
                whites.push_back(at - start);
                if (x >= word.left + start - NEAR && x <= word.left + at + NEAR)
                    here = std::max(here, at - start);
            }
            start = at + 1;
        }
    return here > SPACE && (whites.size() > FEW ? here > WIDER * median(whites) : 2 * here > Height(word));
}

// Ruling lines may have been taken for one.
bool is_word(const Context &c, const RECT &r)
{
    return std::none_of(c.horizontalRules.begin(), c.horizontalRules.end(), [&](const RuleLine &rule) {
        const auto [top, bottom] = std::minmax(rule.y1, rule.y2);
        return 2 * rule.length > Width(r) &&
               Contains(Widened(RECT{rule.x, top, rule.x + rule.length, bottom}, NEAR), r);
    });
}

// A word that stands over the gap joins the columns, unless the ink leaves the gap free: then it is two words. In a title at
// the top a space may lie there, which is narrower.
bool may_cut(const Context &c, const Block &b, const CELL_INFO &cell, int x)
{
    const RECT r = {b.rect.left + cell.rect.left, b.rect.top + cell.rect.top, b.rect.left + cell.rect.right,
                    b.rect.top + cell.rect.bottom};
    const int aroundTitle = b.lineHeight / 3;
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l) {
        const TextLine &line = c.lines[l];
        const int middle = (line.rect.top + line.rect.bottom) / 2;
        if (middle < r.top || middle >= r.bottom)
            continue;
        for (int s = line.firstSegment;
             s < line.firstSegment + line.segmentCount && c.segments[s].rect.left <= x - NEAR; ++s)
            if (c.segments[s].rect.right > x + NEAR && is_word(c, c.segments[s].rect))
                return cell.rect.top > 0 ? white_around(c, r, x, NEAR) > SPACE && is_space(c, c.segments[s].rect, x)
                                         : 2 * white_around(c, r, x, aroundTitle) > b.lineHeight;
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
    constexpr size_t ENOUGH_TO_TELL = 4; // edges; over the names of rows there may be no word then
    for (size_t i = edges.size() > ENOUGH_TO_TELL ? 2 : 1; i < edges.size(); ++i)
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

// Lines over its whole width part all rows of the table, which has no upright ones: too few words stand below each other in
// three rows to tell its columns, but the rows are known.
std::vector<ColumnGap> gaps_of_ruled_rows(const Block &b, const std::vector<RECT> &words)
{
    constexpr int32_t FEWEST_ROWS = 3;
    constexpr int WITH_BOTH_SIDES = 50; // of a hundred rows
    int32_t ruledRows = 1;
    if (!b.table || b.table->GetNumRows(ruledRows) != ZOV_OK || ruledRows < FEWEST_ROWS ||
        std::any_of(b.table->Cells().begin(), b.table->Cells().end(),
                    [](const CELL_INFO &cell) { return cell.rect.left > 0; }))
        return {};
    const PageRows rows(words, b.lineHeight);
    std::vector<ColumnGap> gaps;
    if (int32_t(rows.count()) <= ruledRows)
        for (const Span &gap : rows.free_gaps(0, rows.count(), b.lineHeight / 2, WITH_BOTH_SIDES))
            gaps.push_back({gap.left, gap.right});
    return gaps;
}

} // namespace

std::vector<RECT> WordsAround(const Context &c, const RECT &block)
{
    constexpr int OVERHANG = 10; // pixels
    const RECT around = Widened(block, OVERHANG);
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
    if (columns.gaps.empty())
        columns.gaps = gaps_of_ruled_rows(b, words);
    std::copy_n(columns.textColumns.begin(), std::min(columns.textColumns.size(), std::size(c.columnPositions)),
                c.columnPositions);
    if (!columns.table && !allowed) {
        MakeNoTable(b);
        return ZOV_OK;
    }
    if (!b.table && !AddCells(c, b))
        return ZOV_NO_MEMORY;
    SplitTableRows(c, b, words, columns.gaps);
    const bool covered = lines_cover(c, b, columns.gaps);
    b.table->Sort();
    split_columns(c, b, columns.gaps, words, covered);
    b.table->EndSelection();
    return ZOV_OK;
}

} // namespace decomp
