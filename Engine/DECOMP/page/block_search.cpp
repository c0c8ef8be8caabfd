// Linear scans over the block table; with at most a thousand blocks nothing cleverer pays.
#include "DECOMP/page/block_search.h"

#include <climits>

#include "DECOMP/page/page.h"
#include "medians.h"

namespace decomp {

namespace {

// The candidate must overlap the reference on one axis and, on the other, lie beyond it with at least one edge and
// short of it with none. Of those the one that comes closest wins.
template <class Beside, class Beyond, class Reach>
int find(const Context &c, int first, int end, Beside beside, Beyond beyond, Reach reach)
{
    int found = -1, best = INT_MIN;
    for (int k = first; k < end; ++k) {
        const Block &b = c.blocks[k];
        if (!b.active || !beside(b.rect) || !beyond(b.rect))
            continue;
        if (const int value = reach(b.rect); found < 0 || value > best) {
            best = value;
            found = k;
        }
    }
    return found;
}

// Neither edge of a lies beyond its counterpart of b, and one lies short of it.
bool comes_before(int a0, int a1, int b0, int b1) { return a0 <= b0 && a1 <= b1 && (a0 < b0 || a1 < b1); }

} // namespace

int FindLeftBlock(const Context &c, const RECT &r, int first, int end)
{
    return find(
        c, first, end, [&](const RECT &b) { return OverlapDown(b, r); },
        [&](const RECT &b) { return comes_before(b.left, b.right, r.left, r.right) && b.right >= 0; },
        [](const RECT &b) { return b.right; });
}

int FindRightBlock(const Context &c, const RECT &r, int first, int end)
{
    return find(
        c, first, end, [&](const RECT &b) { return OverlapDown(b, r); },
        [&](const RECT &b) { return comes_before(r.left, r.right, b.left, b.right); },
        [](const RECT &b) { return -b.left; });
}

int FindAboveBlock(const Context &c, const RECT &r, int first, int end)
{
    return find(
        c, first, end, [&](const RECT &b) { return OverlapAcross(b, r); },
        [&](const RECT &b) { return comes_before(b.top, b.bottom, r.top, r.bottom) && b.bottom >= 0; },
        [](const RECT &b) { return b.bottom; });
}

int FindBelowBlock(const Context &c, const RECT &r, int first, int end)
{
    return find(
        c, first, end, [&](const RECT &b) { return OverlapAcross(b, r); },
        [&](const RECT &b) { return comes_before(r.top, r.bottom, b.top, b.bottom); },
        [](const RECT &b) { return -b.top; });
}

int LeftOfBlock(const Context &c, int i) { return FindLeftBlock(c, c.blocks[i].rect, 0, c.blockCount); }
int RightOfBlock(const Context &c, int i) { return FindRightBlock(c, c.blocks[i].rect, 0, c.blockCount); }
int AboveBlock(const Context &c, int i) { return FindAboveBlock(c, c.blocks[i].rect, 0, c.blockCount); }
int BelowBlock(const Context &c, int i) { return FindBelowBlock(c, c.blocks[i].rect, 0, c.blockCount); }
int AboveRect(const Context &c, const RECT &r) { return FindAboveBlock(c, r, 0, c.blockCount); }
int BelowRect(const Context &c, const RECT &r) { return FindBelowBlock(c, r, 0, c.blockCount); }

int UpperLeftOfBlock(const Context &c, int i)
{
    return FindLeftBlock(c, c.blocks[i].rect, c.upperStart, Context::RECORD_COUNT);
}
int UpperRightOfBlock(const Context &c, int i)
{
    return FindRightBlock(c, c.blocks[i].rect, c.upperStart, Context::RECORD_COUNT);
}
int UpperAboveBlock(const Context &c, int i)
{
    return FindAboveBlock(c, c.blocks[i].rect, c.upperStart, Context::RECORD_COUNT);
}
int UpperBelowBlock(const Context &c, int i)
{
    return FindBelowBlock(c, c.blocks[i].rect, c.upperStart, Context::RECORD_COUNT);
}
int UpperAboveRect(const Context &c, const RECT &r)
{
    return FindAboveBlock(c, r, c.upperStart, Context::RECORD_COUNT);
}

int NearestAboveByBottom(const Context &c, const RECT &r)
{
    return find(
        c, 0, c.blockCount, [&](const RECT &b) { return OverlapAcross(b, r); },
        [&](const RECT &b) { return b.bottom <= r.top && b.bottom > 0; }, [](const RECT &b) { return b.bottom; });
}

int NearestBelowByTop(const Context &c, const RECT &r)
{
    return find(
        c, 0, c.blockCount, [&](const RECT &b) { return OverlapAcross(b, r); },
        [&](const RECT &b) { return b.top >= r.bottom; }, [](const RECT &b) { return -b.top; });
}

int FirstLeftOverlapping(const Context &c, int i, int k)
{
    const RECT &r = c.blocks[i].rect;
    for (++k; k < c.blockCount; ++k)
        if (const Block &b = c.blocks[k]; b.active && b.rect.left < r.left && OverlapDown(b.rect, r))
            return k;
    return -1;
}

int FirstRightOverlapping(const Context &c, int i, int k)
{
    const RECT &r = c.blocks[i].rect;
    for (++k; k < c.blockCount; ++k)
        if (const Block &b = c.blocks[k]; b.active && b.rect.right > r.right && OverlapDown(b.rect, r))
            return k;
    return -1;
}

namespace {

bool hits(const Context &c, const RECT &r, int first, int end)
{
    for (int k = first; k < end; ++k)
        if (const Block &b = c.blocks[k]; b.active && Overlap(b.rect, r))
            return true;
    return false;
}

} // namespace

bool AnyBlockOverlaps(const Context &c, const RECT &r) { return hits(c, r, 0, c.blockCount); }
bool HitsWorkingBlock(const Context &c, const RECT &r) { return hits(c, r, c.firstWorking, c.blockCount); }
bool HitsFixedBlock(const Context &c, const RECT &r)
{
    return hits(c, r, 0, c.firstWorking) || hits(c, r, c.upperStart, Context::RECORD_COUNT);
}

int FreeSpanLeft(const Context &c, int i)
{
    const int l = LeftOfBlock(c, i);
    return l < 0 ? 0 : c.blocks[l].rect.right;
}

int FreeSpanRight(const Context &c, int i)
{
    const int r = RightOfBlock(c, i);
    return r < 0 ? c.pageWidth : c.blocks[r].rect.left;
}

void SetFreeSpans(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (c.blocks[i].active) {
            c.blocks[i].inner.right = FreeSpanRight(c, i);
            c.blocks[i].inner.left = FreeSpanLeft(c, i);
        }
}

bool LeftAligned(const Context &c, const Block &a, const Block &b)
{
    return Near(a.rect.left, b.rect.left, c.unit / 6);
}

bool Centred(const Context &c, const Block &a, const Block &b)
{
    return Near(a.rect.left + a.rect.right, b.rect.left + b.rect.right, c.unit / 6);
}

bool HasRoomFor(const Context &c, int i, const RECT &r)
{
    for (int k = 0; k < c.blockCount; ++k)
        if (const Block &b = c.blocks[k]; k != i && b.active && (IsTextLike(b) || IsPicture(b)) && Overlap(b.rect, r))
            return false;
    return true;
}

int UsualWordHeight(const Context &c)
{
    std::vector<int> heights;
    for (const Segment &word : c.segments)
        heights.push_back(Height(word.rect));
    return median(std::move(heights));
}

int CountBlocksOverlapping(const Context &c, const RECT &r)
{
    int count = 0;
    for (int i = 0; i < c.blockCount; ++i)
        count += Overlap(c.blocks[i].rect, r);
    return count;
}

int CountActiveOverlapping(const Context &c, const RECT &r)
{
    int count = 0;
    for (int i = 0; i < c.blockCount; ++i)
        count += c.blocks[i].active && Overlap(c.blocks[i].rect, r);
    return count;
}

} // namespace decomp
