// Rows that are read across become one text block, whatever blocks they have been found in.
//
// What the page's columns are, column_pairs.h has decided. The blocks around such rows are cut above and below them; where
// that cannot be done, everything stays as it was. The table passes look for cells in the new block, and no later step
// parts it at its gaps.
#include "DECOMP/real_pages/writing_lines.h"
#include "DECOMP/steps.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

// The rows of a table without rules may go on in the text beside it.
bool holds_text(const Block &b)
{
    return (IsTextLike(b) || b.type == TABLE) && b.active && b.active != GRIDDED && !b.passFlags;
}

struct Saved {
    std::vector<Block> blocks;
    int leading;
    Records<Segment> segments;
    Records<TextLine> lines;

    explicit Saved(const Context &c)
        : blocks(c.blocks.begin(), c.blocks.begin() + c.blockCount), leading(c.firstWorking), segments(c.segments),
          lines(c.lines)
    {
    }
    void restore(Context &c) const
    {
        std::copy(blocks.begin(), blocks.end(), c.blocks.begin());
        c.blockCount = int(blocks.size());
        c.firstWorking = leading;
        c.segments = segments;
        c.lines = lines;
    }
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
            if (Overlap(line, area) && !Contains(Widened(area, c.xres / 100), line))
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
    Block *whole = nullptr;
    for (int i = 0; i < c.blockCount; ++i)
        if (Block &b = c.blocks[i]; has_line_in(c, b, area)) {
            if (whole || !Contains(Widened(area, c.xres / 20), b.rect))
                return nullptr;
            whole = &b;
        }
    return whole;
}

std::vector<Row> rows_of_page(const Context &c)
{
    Words words;
    for (int i = 0; i < c.words.count(); ++i)
        words.push_back(c.words[i].rect);
    std::vector<Row> rows;
    for (const Words &line : RowsOf(std::move(words)))
        rows.push_back({HullOf(line), FieldsOf(line, c.words.height())});
    return rows;
}

// False when something stands in the way.
bool make_one_text(Context &c, const RECT &area)
{
    if (c.blockCount + 10 > Context::MAX_BLOCKS)
        return false;
    if (Block *whole = whole_block(c, area))
        return whole->acrossRows = true;
    if (AlleyAcross(c, area))
        return false;
    const Saved before(c);
    if (free_area(c, area)) {
        Block whole;
        whole.rect = area;
        whole.type = TEXT;
        whole.active = LIVE;
        whole.acrossRows = true;
        for (int i = c.blockCount - 1; i >= 0; --i)
            if (has_line_in(c, c.blocks[i], area)) {
                whole.seq = c.blocks[i].seq;
                DeleteBlock(c, i);
            }
        if (AppendBlockCopy(c, whole))
            return true;
    }
    before.restore(c);
    return false;
}

} // namespace

void TablesFromWords(Context &c)
{
    if (!c.nonGridded || c.singleColumn)
        return;
    for (const std::vector<RECT> &areas : {FindRowsToWriteOn(c, rows_of_page(c)), c.rows})
        for (const RECT &area : areas) {
            stop_point();
            make_one_text(c, area);
        }
}

} // namespace decomp
