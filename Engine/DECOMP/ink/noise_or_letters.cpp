// Rows of isolated items: the letters of a wide-set headline, for example.
#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/segmentation.h"

namespace decomp {

namespace {

// Links block i to its neighbours of the same kind when the gap is small.
void link_row(Context &c, int i, int gap)
{
    const auto partner = [&](int k) { return IsWorking(c, k) && c.blocks[k].type == NOISE; };
    const int l = LeftOfBlock(c, i), r = RightOfBlock(c, i);
    Block &b = c.blocks[i];
    b.prev = partner(l) && b.rect.left - c.blocks[l].rect.right < gap ? l : -1;
    b.next = partner(r) && c.blocks[r].rect.left - b.rect.right < gap ? r : -1;
}

bool merge_row(Context &c, int i)
{
    RECT row = c.blocks[i].rect;
    std::vector<int> members = {i};
    for (int k = c.blocks[i].next; k >= 0 && c.blocks[k].active && OverlapDown(c.blocks[k].rect, c.blocks[i].rect) &&
                                   members.size() <= size_t(c.blockCount);
         k = c.blocks[k].next) {
        row = Bounds(row, c.blocks[k].rect);
        members.push_back(k);
    }
    if (members.size() < 2 || (members.size() == 2 && Width(row) < 2 * c.unit))
        return false;
    for (int k : members)
        c.blocks[k].active = REMOVED;
    Block &b = c.blocks[i];
    b.active = LIVE;
    b.rect = row;
    b.mark = 1;
    link_row(c, i, c.unit / 3);
    if (b.prev >= 0 && c.blocks[b.prev].next < 0 && RightOfBlock(c, b.prev) == i)
        c.blocks[b.prev].next = i;
    return true;
}

} // namespace

void MergeNoiseRows(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (c.blocks[i].type == NOISE) {
            c.blocks[i].mark = 0;
            link_row(c, i, c.unit / 4);
        }
    for (bool merged = true; merged;) {
        merged = false;
        for (int i = c.firstWorking; i < c.blockCount; ++i)
            if (c.blocks[i].active && c.blocks[i].type == NOISE && c.blocks[i].prev < 0)
                merged |= merge_row(c, i);
    }
    int kept = c.firstWorking;
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.active && b.type == NOISE && b.mark)
            c.blocks[kept++] = Block(b);
    c.blockCount = kept;
}

} // namespace decomp
