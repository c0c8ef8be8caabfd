#include "DECOMP/real_pages/joined_texts.h"

#include "DECOMP/words/block_lines.h"

namespace decomp {

bool IsPlainText(const Block &b) { return b.active && IsTextLike(b) && !b.table && b.type != TABLE && !b.passFlags; }

bool HoldsOnly(const Context &c, const RECT &area, const std::vector<int> &texts)
{
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.active && IsTextLike(b) && Overlap(b.rect, area) &&
                                          std::find(texts.begin(), texts.end(), i) == texts.end())
            return false;
    return true;
}

int JoinTexts(Context &c, const std::vector<int> &texts)
{
    const int first =
        *std::min_element(texts.begin(), texts.end(), [&](int a, int b) { return c.blocks[a].seq < c.blocks[b].seq; });
    c.blocks[first].type = TEXT;
    for (const int i : texts)
        if (i != first) {
            c.blocks[first].rect = Hull(c.blocks[first].rect, c.blocks[i].rect);
            TakeLines(c, first, i);
            c.blocks[i].active = REMOVED;
        }
    return first;
}

} // namespace decomp
