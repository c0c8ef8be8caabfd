// Merges refuse when their union would cover a block that takes no part: the blocks involved are taken out of the
// table for the test and put back afterwards.
#include <algorithm>

#include "DECOMP/page/page.h"
#include "img.h"
#include "qvkit/kernels.h"

namespace decomp {

bool AppendBlock(Context &c)
{
    Block &b = c.blocks[c.blockCount];
    b.table = nullptr;
    b.flags = 0;
    if (++c.blockCount < Context::MAX_BLOCKS)
        return true;
    c.blockCount = Context::MAX_BLOCKS;
    c.overflow = true;
    return false;
}

int AppendCopy(Context &c, const Block &block)
{
    if (c.blockCount >= Context::MAX_BLOCKS) {
        c.overflow = true;
        return -1;
    }
    c.blocks[c.blockCount] = Block(block); // `block` may lie in the table
    AppendBlock(c);
    return c.blockCount - 1;
}

void MoveToLeading(Context &c, int i)
{
    const auto first = c.blocks.begin();
    std::rotate(first + c.firstWorking, first + i, first + i + 1);
    ++c.firstWorking;
}

void MergeInto(Context &c, int i, int j)
{
    c.blocks[i].rect = Hull(c.blocks[i].rect, c.blocks[j].rect);
    c.blocks[j].active = REMOVED;
}

RECT ChainUnion(Context &c, int i)
{
    RECT r = c.blocks[i].rect;
    for (int k = c.blocks[i].next; k >= 0; k = c.blocks[k].next) {
        r = Hull(r, c.blocks[k].rect);
        c.blocks[k].active = REMOVED;
    }
    return r;
}

void TakeChain(Context &c, int i) { c.blocks[i].rect = ChainUnion(c, i); }

namespace {

template <class InTheWay>
bool merge(Context &c, int i, int j, InTheWay inTheWay)
{
    Block &a = c.blocks[i], &b = c.blocks[j];
    if (i == j || a.active == GRIDDED || b.active == GRIDDED)
        return false;
    const RECT u = Hull(a.rect, b.rect);
    const uint8_t activeA = a.active, activeB = b.active;
    a.active = b.active = REMOVED;
    const bool free = !inTheWay(c, u);
    a.active = activeA;
    if (free)
        a.rect = u;
    else
        b.active = activeB;
    return free;
}

template <class InTheWay>
bool merge_chain(Context &c, int i, InTheWay inTheWay)
{
    std::vector<uint8_t> active;
    for (int k = i; k >= 0; k = c.blocks[k].next) {
        if (c.blocks[k].active == GRIDDED)
            return false;
        active.push_back(c.blocks[k].active);
    }
    const RECT u = ChainUnion(c, i);
    c.blocks[i].active = REMOVED;
    if (!inTheWay(c, u)) {
        c.blocks[i].active = LIVE;
        c.blocks[i].rect = u;
        return true;
    }
    auto saved = active.begin();
    for (int k = i; k >= 0; k = c.blocks[k].next)
        c.blocks[k].active = *saved++;
    return false;
}

} // namespace

bool MergeIfFree(Context &c, int i, int j) { return merge(c, i, j, AnyBlockOverlaps); }
bool MergeIfFreeWorking(Context &c, int i, int j) { return merge(c, i, j, HitsWorkingBlock); }

bool MergeIfFreeOfFixed(Context &c, int i, int j) { return merge(c, i, j, HitsFixedBlock); }

bool ChainUnionIfFree(Context &c, int i)
{
    for (int k = i; k >= 0; k = c.blocks[k].next)
        if (c.blocks[k].active != LIVE)
            return false;
    return merge_chain(c, i, AnyBlockOverlaps);
}

bool ChainUnionIfFreeWorking(Context &c, int i) { return merge_chain(c, i, HitsWorkingBlock); }

int FloodAbsorb(Context &c, int i, RECT &r, bool allowRules)
{
    for (int k = 0; k < c.blockCount; ++k)
        c.blocks[k].prev = c.blocks[k].active;
    c.blocks[i].prev = 0;
    int last = i, count = 0;
    for (bool grown = true; grown;) {
        grown = false;
        for (int k = 0; k < c.blockCount; ++k) {
            Block &b = c.blocks[k];
            if (!b.prev || !Overlap(b.rect, r))
                continue;
            const bool allowed = k >= c.firstWorking || (allowRules && b.type == RULE);
            if (!allowed || b.type == SPANNING || b.type == COLUMN || b.active == GRIDDED) {
                c.blocks[last].next = -1;
                return 0;
            }
            c.blocks[last].next = k;
            last = k;
            r = Hull(r, b.rect);
            b.prev = 0;
            ++count;
            grown = true;
        }
    }
    c.blocks[last].next = -1;
    return count + 1;
}

int SubtractRect(Context &c, const RECT &a, const RECT &b)
{
    const RECT outer = a; // a may be one of the pieces
    if (!Overlap(outer, b)) {
        c.pieces[0] = outer;
        return 1;
    }
    const RECT common = Intersect(outer, b);
    int n = 0;
    if (outer.top < common.top)
        c.pieces[n++] = {outer.left, outer.top, outer.right, common.top};
    if (outer.left < common.left)
        c.pieces[n++] = {outer.left, common.top, common.left, common.bottom};
    if (outer.right > common.right)
        c.pieces[n++] = {common.right, common.top, outer.right, common.bottom};
    if (outer.bottom > common.bottom)
        c.pieces[n++] = {outer.left, common.bottom, outer.right, outer.bottom};
    return n;
}

int SubtractRectSized(Context &c, const RECT &a, const RECT &b, int minWidth, int minHeight)
{
    const int n = SubtractRect(c, a, b);
    const auto end = std::remove_if(c.pieces, c.pieces + n,
                                    [&](const RECT &p) { return Width(p) < minWidth || Height(p) < minHeight; });
    return int(end - c.pieces);
}

int SubtractRectFolded(Context &c, const RECT &a, const RECT &b, int minHeight, RECT pieces[4])
{
    int n = SubtractRect(c, a, b);
    std::copy(c.pieces, c.pieces + n, pieces);
    if (n == 2 || n == 3)
        std::stable_sort(pieces, pieces + n, [](const RECT &x, const RECT &y) { return x.top < y.top; });
    const auto spans = [](const RECT &wide, const RECT &narrow) {
        return wide.left <= narrow.left && wide.right >= narrow.right;
    };
    if (n >= 2 && Height(pieces[0]) < minHeight && pieces[0].bottom == pieces[1].top && spans(pieces[0], pieces[1])) {
        pieces[1].top = pieces[0].top;
        std::copy(pieces + 1, pieces + n, pieces);
        --n;
    }
    if (n >= 2) {
        RECT &last = pieces[n - 1], &before = pieces[n - 2];
        if (Height(last) < minHeight && last.top == before.bottom && spans(last, before)) {
            before.bottom = last.bottom;
            --n;
        }
    }
    return n;
}

void CompactPipelineBlocks(Context &c)
{
    int kept = 0;
    for (int i = 0; i < c.firstWorking; ++i)
        if (c.blocks[i].active)
            c.blocks[kept++] = c.blocks[i];
    const int leading = kept;
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (c.blocks[i].active && !Empty(c.blocks[i].rect))
            c.blocks[kept++] = c.blocks[i];
    c.firstWorking = leading;
    c.blockCount = kept;
}

void RemoveDeadBlocks(Context &c)
{
    DropBlocks(c, [](const Block &b) { return !b.active; });
}

void MergeAllIntoOne(Context &c)
{
    c.pipelineMode = SIMPLE;
    int first = 0;
    while (first < c.blockCount && !c.blocks[first].active)
        ++first;
    if (first == c.blockCount) {
        c.blockCount = c.firstWorking = 0;
        return;
    }
    Block all = c.blocks[first];
    all.type = MERGED;
    all.active = LIVE;
    all.table = nullptr;
    for (int i = first + 1; i < c.blockCount; ++i)
        if (c.blocks[i].active)
            all.rect = Hull(all.rect, c.blocks[i].rect);
    c.blocks[0] = all;
    c.blockCount = 1;
    c.firstWorking = 0;
}

void SuspectTable(Block &b) { b.type = TABLE; }

void MakeTable(Block &b, CTable *cells)
{
    b.table = cells;
    b.type = TABLE;
}

void MakeNoTable(Block &b, char type)
{
    b.table = nullptr;
    b.type = b.type == TABLE ? type : b.type;
}

int AddBlock(Context &c, const RECT &rect)
{
    if (c.blockCount >= Context::MAX_BLOCKS)
        return -1;
    if (c.blockCount > c.firstWorking)
        c.blocks[c.blockCount] = c.blocks[c.firstWorking];
    Block b;
    b.rect = rect;
    b.active = LIVE;
    c.blocks[c.firstWorking] = b;
    ++c.blockCount;
    return c.firstWorking++;
}

int AddZoneBlock(Context &c, const RECT &rect)
{
    if (c.blockCount >= Context::MAX_BLOCKS)
        return -1;
    Block b;
    b.rect = rect;
    b.active = LIVE;
    b.type = TEXT;
    c.blocks[c.blockCount] = b;
    return c.blockCount++;
}

int InsertZoneBlock(Context &c, const RECT &rect, int before)
{
    const int seq = before < 0 ? 1 : c.blocks[before].seq + 1;
    const int at = AddZoneBlock(c, rect);
    if (at < 0)
        return at;
    for (int i = 0; i < at; ++i)
        c.blocks[i].seq += c.blocks[i].seq >= seq;
    c.blocks[at].seq = seq;
    return at;
}

int AddPictureBlock(Context &c, const RECT &rect, BlockType type)
{
    const int i = AddBlock(c, rect);
    if (i >= 0)
        c.blocks[i].type = type;
    return i;
}

int AddTableBlock(Context &c, const RECT &rect, int tableClass)
{
    const int i = AddBlock(c, rect);
    if (i >= 0) {
        SuspectTable(c.blocks[i]);
        c.blocks[i].active = GRIDDED;
        c.blocks[i].next = tableClass;
    }
    return i;
}

namespace {

struct Content {
    int speck;
    int letters = 0, others = 0;
};

int32_t count_component(const RECT *box, int32_t, int32_t, void *user)
{
    Content &content = *static_cast<Content *>(user);
    const int w = Width(*box), h = Height(*box);
    const bool other = (w < content.speck && h < content.speck) || w > 5 * h || h > 5 * w;
    ++(other ? content.others : content.letters);
    return 1;
}

} // namespace

void CheckLetterContent(Context &c, int i)
{
    Content content{c.unit / 75}; // the small digits that number the lines of a page are no specks
    const RECT area = Intersect(c.blocks[i].rect, {0, 0, c.pageWidth, c.pageHeight});
    if (!Empty(area))
        ImageSegmentation(c.image, &area, count_component, &content);
    if (content.letters == 0 || content.letters < content.others)
        c.blocks[i].active = REMOVED;
}

} // namespace decomp
