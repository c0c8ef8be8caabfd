// Small, thin and clustered blocks joined with their neighbours.
#include "DECOMP/blocks/pipeline.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

bool absorb_strip(Context &c, int i, int strip, bool below)
{
    if (!IsWorking(c, strip))
        return false;
    const Block &b = c.blocks[i], &s = c.blocks[strip];
    return (below ? GapDown(b, s) : GapDown(s, b)) < c.unit / 50 && Height(s.rect) < c.unit / 15 &&
           s.rect.left >= b.rect.left - c.unit / 15 && s.rect.right <= b.rect.right + c.unit / 15 &&
           MergeIfFree(c, i, strip);
}

} // namespace

void AbsorbThinStrips(Context &c)
{
    for (bool merged = true; merged;) {
        merged = false;
        for (int i = c.firstWorking; i < c.blockCount; ++i)
            if (const RECT &r = c.blocks[i].rect; IsLive(c.blocks[i]) && Height(r) > c.unit / 2 && Width(r) > c.unit)
                merged |= absorb_strip(c, i, BelowBlock(c, i), true) || absorb_strip(c, i, AboveBlock(c, i), false);
    }
}

void MergeSmallBlocks(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const Block &b = c.blocks[i];
        if (!IsLive(b) || b.type != TEXT || !SmallerThan(b.rect, c.unit))
            continue;
        const int left = LeftOfBlock(c, i), right = RightOfBlock(c, i), above = AboveBlock(c, i),
                  below = BelowBlock(c, i);
        const int toLeft = left < 0 ? FAR : GapAcross(c.blocks[left], b),
                  toRight = right < 0 ? FAR : GapAcross(b, c.blocks[right]);
        const int toAbove = above < 0 ? FAR : GapDown(c.blocks[above], b),
                  toBelow = below < 0 ? FAR : GapDown(b, c.blocks[below]);
        const int across = std::min(toLeft, toRight), down = std::min(toAbove, toBelow);
        const int beside = toRight <= toLeft ? right : left, stacked = toBelow <= toAbove ? below : above;
        const int nearest = across <= down ? beside : stacked, distance = std::min(across, down);
        if (!IsWorking(c, nearest))
            continue;
        // What stands alone at the foot or the head of the page is a footer or a header.
        const bool footer = b.rect.top > c.pageHeight - c.unit && below < 0 && nearest == above;
        const bool header = b.rect.bottom < c.unit && above < 0 && nearest == below;
        if (!footer && !header && (distance < c.unit / 15 || (distance < c.unit / 8 && Width(b.rect) < c.unit / 2)))
            MergeIfFree(c, nearest, i);
    }
}

namespace {

enum BesideMark { LEFT_SETTLED = 1, RIGHT_SETTLED = 2 };

using NextBeside = int (*)(const Context &, int, int);

std::vector<int> blocks_beside(const Context &c, int i, NextBeside next)
{
    std::vector<int> found;
    for (int k = c.firstWorking - 1; (k = next(c, i, k)) >= 0;)
        found.push_back(k);
    return found;
}

int64_t area_beside(const Context &c, int i, NextBeside next)
{
    int64_t area = 0;
    for (int k : blocks_beside(c, i, next))
        area += Area(c.blocks[k].rect);
    return area;
}

// True when what stands side by side is little: then the page has no columns.
bool has_no_columns(Context &c)
{
    const int64_t most = int64_t(c.unit) * c.unit / 2;
    int64_t beside = 0;
    for (int i = c.firstWorking; i < c.blockCount && beside <= most; ++i) {
        Block &b = c.blocks[i];
        b.mark = 0;
        if (!IsLive(b))
            continue;
        const int64_t own = Area(b.rect), left = area_beside(c, i, FirstLeftOverlapping),
                      right = area_beside(c, i, FirstRightOverlapping);
        b.mark = (left ? 0 : LEFT_SETTLED) | (right ? 0 : RIGHT_SETTLED);
        if (own > left || right < own)
            beside += (own > left ? left : 0) + (right < own ? right : 0);
        else
            beside += std::min(left, right);
    }
    return beside <= most;
}

// Joins a block with everything on one side of it.
bool take_beside(Context &c, int i, NextBeside next)
{
    Block &b = c.blocks[i];
    RECT others{};
    int last = i;
    bool table = false;
    for (int k : blocks_beside(c, i, next)) {
        c.blocks[last].next = k;
        last = k;
        others = Hull(others, c.blocks[k].rect);
        table |= c.blocks[k].type == TABLE;
    }
    c.blocks[last].next = -1;
    const bool close = next == FirstLeftOverlapping ? others.right > b.rect.left - 2 * c.unit
                                                    : others.left < b.rect.right + 2 * c.unit;
    if (last == i || Height(others) <= Height(b.rect) / 3 || !close || !ChainUnionIfFree(c, i))
        return false;
    if (table)
        SuspectTable(b);
    return true;
}

} // namespace

void BandSideBySide(Context &c)
{
    if (c.pipelineMode != PLAIN || !has_no_columns(c))
        return;
    bool all = true;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        if (!IsLive(b))
            continue;
        if (!(b.mark & LEFT_SETTLED) && take_beside(c, i, FirstLeftOverlapping))
            b.mark |= LEFT_SETTLED;
        if (!(b.mark & RIGHT_SETTLED) && take_beside(c, i, FirstRightOverlapping))
            b.mark |= RIGHT_SETTLED;
        if (b.mark != (LEFT_SETTLED | RIGHT_SETTLED))
            all = false;
        else if (b.type == TEXT)
            b.type = MERGED;
    }
    c.pipelineMode = all ? SIMPLE : BANDED;
}

void MergeDownInBands(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        for (int k; IsLive(b) && IsWorking(c, k = BelowBlock(c, i)) && GapDown(b, c.blocks[k]) < c.unit / 20 &&
                    MergeIfFree(c, i, k);)
            if (c.blocks[k].type == TABLE)
                SuspectTable(b);
    }
}

namespace {

// Closer edges are asked of high blocks than of single lines.
bool continues(const Context &c, const Block &a, const Block &b)
{
    const int right = std::abs(b.rect.right - a.rect.right);
    const bool line = Height(a.rect) < c.unit / 3 || Height(b.rect) < c.unit / 3;
    return Near(a.rect.left, b.rect.left, c.unit / 10) && GapDown(a, b) < c.unit / 10 &&
           (right < c.unit / 6 || (right < c.unit / 2 && line) || (right < c.unit && Height(b.rect) < c.unit / 5));
}

} // namespace

void MergeStacked(Context &c)
{
    const auto isText = [](char type) { return type != TABLE && type != CAPTION; };
    for (bool merged = true; merged;) {
        stop_point();
        merged = false;
        for (int i = c.firstWorking; i < c.blockCount; ++i) {
            Block &a = c.blocks[i];
            const int k = IsLive(a) ? BelowBlock(c, i) : -1;
            if (!IsWorking(c, k) || !continues(c, a, c.blocks[k]) || !isText(a.type) || !isText(c.blocks[k].type))
                continue;
            const char other = c.blocks[k].type;
            if (!MergeIfFree(c, i, k))
                continue;
            a.type = a.type == MERGED || other == MERGED ? MERGED : a.type == COLUMN || other == COLUMN ? COLUMN : TEXT;
            merged = true;
        }
    }
}

namespace {

RECT around(const Context &c, int i)
{
    return Intersect(Widened(c.blocks[i].rect, c.unit), {0, 0, c.pageWidth, c.pageHeight});
}

// Chains all blocks near a small one; answers their number, the small ones counting up to three times.
int chain_cluster(Context &c, int i)
{
    const RECT near = around(c, i);
    int last = i, count = 0;
    for (int k = c.firstWorking; k < c.blockCount; ++k) {
        const RECT &r = c.blocks[k].rect;
        if (k == i || !c.blocks[k].active || !Contains(near, r))
            continue;
        count += 1 + (Width(r) < c.unit / 2) + (Height(r) < c.unit / 2);
        c.blocks[last].next = k;
        last = k;
    }
    c.blocks[last].next = -1;
    return count;
}

bool take_one_near(Context &c, int i)
{
    const RECT near = around(c, i);
    for (int k = c.firstWorking; k < c.blockCount; ++k)
        if (k != i && c.blocks[k].active && Contains(near, c.blocks[k].rect) && MergeIfFreeWorking(c, i, k))
            return true;
    return false;
}

} // namespace

void MergeClusters(Context &c)
{
    constexpr int FEW = 6;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        if (!c.blocks[i].active || !SmallerThan(c.blocks[i].rect, c.unit) || chain_cluster(c, i) <= FEW)
            continue;
        ChainUnionIfFreeWorking(c, i);
        while (take_one_near(c, i)) {}
    }
}

} // namespace decomp
