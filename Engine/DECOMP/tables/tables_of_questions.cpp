// Questions with their answers become tables of two columns, and so do terms with their explanations.
#include "DECOMP/columns/columns.h"
#include "DECOMP/tables/tables.h"
#include "DECOMP/texts/texts.h"
#include "img.h"

namespace decomp {

namespace {

// The blocks in an area; none where one of them holds other text as well, or ruling lines part its cells.
std::vector<int> blocks_in(const Context &c, const RECT &area)
{
    std::vector<int> found;
    const RECT around = Widened(area, c.words.height());
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.active && IsTextLike(b) && Overlap(b.rect, area)) {
            if (b.active == GRIDDED ||
                !std::all_of(c.lines.begin() + b.firstLine, c.lines.begin() + b.firstLine + b.lineCount,
                             [&](const TextLine &line) { return Contains(around, line.rect); }))
                return {};
            found.push_back(i);
        }
    return found;
}

// Two columns; a row begins at each of the tops.
CTable *table_of(Context &c, const RECT &area, const std::vector<int> &tops, int middle)
{
    constexpr int ABOVE_ROW = 4; // a quarter of a word's height
    CTable *const table = c.NewTable(Width(area), Height(area), int(2 * tops.size()));
    if (table) {
        for (size_t i = 1; i < tops.size(); ++i)
            table->SplitCells(0, tops[i] - area.top - c.words.height() / ABOVE_ROW, 0, 0, nullptr, nullptr);
        table->SplitCells(1, middle - area.left, 0, 0, nullptr, nullptr);
    }
    return table;
}

void make_table(Context &c, const RECT &area, const std::vector<int> &tops, int middle)
{
    const std::vector<int> blocks = blocks_in(c, area);
    if (blocks.empty())
        return;
    Block &whole = c.blocks[JoinTexts(c, blocks)];
    if (CTable *cells = table_of(c, whole.rect, tops, middle))
        MakeTable(whole, cells);
}

} // namespace

void TablesOfQuestions(Context &c)
{
    for (const ColumnPair &pair : c.pairs) {
        const RECT area = Hull(pair.left.rect, pair.right.rect);
        if (std::none_of(c.readAcross.begin(), c.readAcross.end(), [&](const RECT &r) { return Contains(r, area); }))
            continue;
        const std::vector<int> tops = QuestionsIn(c, pair);
        if (!tops.empty() && tops.size() < size_t(pair.left.count())) // else rows that any text has
            make_table(c, area, tops, (pair.left.rect.right + pair.right.rect.left) / 2);
    }
    for (const TermRows &terms : c.terms)
        make_table(c, terms.rect, terms.tops, terms.middle);
    DropEmptyBlocks(c);
}

} // namespace decomp
