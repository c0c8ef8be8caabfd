// Questions with their answers become tables of two columns, and so do terms with their explanations.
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

void make_table(Context &c, const KnownArea &known)
{
    constexpr int ABOVE_ROW = 4; // a quarter of a word's height
    const std::vector<int> blocks = blocks_in(c, known.rect);
    if (blocks.empty())
        return;
    Block &whole = c.blocks[JoinTexts(c, blocks)];
    const RECT &area = whole.rect;
    CTable *const cells = c.NewTable(Width(area), Height(area), int(2 * known.rows.size()) + 2);
    if (!cells)
        return;
    for (const int y : known.rows)
        cells->SplitCells(0, y - area.top - c.words.height() / ABOVE_ROW, 0, 0, nullptr, nullptr);
    for (const Span &gap : known.gaps)
        cells->SplitCells(1, (gap.left + gap.right) / 2 - area.left, 0, 0, nullptr, nullptr);
    MakeTable(whole, cells);
}

} // namespace

void TablesOfQuestions(Context &c)
{
    for (const KnownArea &known : c.areas)
        if (known.kind & TABLES_OF_TEXTS)
            make_table(c, known);
    DropEmptyBlocks(c);
}

} // namespace decomp
