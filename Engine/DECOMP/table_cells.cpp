// Cells of a table from the ruling lines inside it.
#include "steps.h"

namespace decomp {

RuleCounts MarkBlockRules(Context &, const RECT &) { return {}; }

bool SplitTableBlock(Context &c, int i)
{
    constexpr int Gap = 4; // pixels between the parts
    if (c.singleColumn) {
        c.blocks[i].table = nullptr;
        c.blocks[i].type = MERGED;
        return false;
    }
    std::vector<RECT> parts;
    RECT rest = c.blocks[i].rect;
    for (int x : c.columnPositions) {
        if (x < 0)
            break;
        parts.push_back({rest.left, rest.top, x, rest.bottom});
        rest.left = x + Gap;
    }
    rest.right -= Gap / 2;
    parts.push_back(rest);
    if (parts.size() < 2 || c.blockCount + int(parts.size()) >= Context::MaxBlocks)
        return false;

    Block part = c.blocks[i];
    part.table = nullptr;
    DeleteBlock(c, i);
    for (const RECT &rect : parts) {
        part.rect = rect;
        if (Empty(rect) || AppendBlockCopy(c, part) != ZOV_OK)
            continue;
        BlockLeftFromLines(c, c.blockCount - 1);
        BlockRightFromLines(c, c.blockCount - 1);
    }
    return true;
}

} // namespace decomp
