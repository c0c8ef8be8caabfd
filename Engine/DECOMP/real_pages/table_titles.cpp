// The titles of tables that stand side by side are one line to the eye of a machine. Each goes to its table.
#include "DECOMP/steps.h"
#include "DECOMP/words/block_lines.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

// Tables close below a text, from left to right.
std::vector<RECT> tables_below(const Context &c, const RECT &text)
{
    std::vector<RECT> tables;
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i];
            b.type == TABLE && b.rect.top >= text.bottom - c.yres / 20 && b.rect.top - text.bottom < c.yres / 4)
            tables.push_back(b.rect);
    std::sort(tables.begin(), tables.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    return tables;
}

// The words over each table; none when one stands over no table or over two.
std::vector<RECT> titles(const Context &c, const Block &b, const std::vector<RECT> &tables)
{
    std::vector<RECT> found(tables.size());
    for (const RECT &word : WordsOf(c, b)) {
        size_t over = tables.size();
        for (size_t t = 0; t < tables.size(); ++t)
            if (OverlapAcross(word, tables[t])) {
                if (over < tables.size())
                    return {};
                over = t;
            }
        if (over == tables.size())
            return {};
        found[over] = Hull(found[over], word);
    }
    std::erase_if(found, Empty);
    return found;
}

} // namespace

void PartTableTitles(Context &c)
{
    constexpr int MOST_LINES = 2;
    for (int i = c.blockCount - 1; i >= 0; --i) {
        stop_point();
        const Block b = c.blocks[i];
        if (!b.active || !IsTextLike(b) || b.type == TABLE || b.passFlags || !b.lineCount || b.lineCount > MOST_LINES)
            continue;
        const std::vector<RECT> parts = titles(c, b, tables_below(c, b.rect));
        if (parts.size() < 2 || c.blockCount + int(parts.size()) > Context::MAX_BLOCKS)
            continue;
        DeleteBlock(c, i);
        Block part = b;
        for (const RECT &rect : parts) {
            part.rect = rect;
            AppendBlockCopy(c, part);
        }
    }
}

} // namespace decomp
