// Small blocks side by side in the gaps between stacked, aligned blocks: they are rows, not columns.
//
// Aligned blocks form groups; Block::next is the first block of its group, -1 outside of all.
#include "DECOMP/blocks/pipeline.h"

namespace decomp {

namespace {

// A block takes the low blocks that abut it above (below) and do not reach beyond its sides.
void absorb_abutting(Context &c, int i, bool above)
{
    const RECT r = c.blocks[i].rect;
    int edge = above ? r.top : r.bottom;
    for (int k = c.firstWorking; k < c.blockCount; ++k) {
        const RECT &b = c.blocks[k].rect;
        if (k == i || !IsLive(c.blocks[k]) || b.left < r.left || b.right > r.right)
            continue;
        if (above && b.bottom == r.top)
            edge = std::min(edge, int(b.top));
        else if (!above && b.top == r.bottom)
            edge = std::max(edge, int(b.bottom));
    }
    const RECT strip = above ? RECT{r.left, edge, r.right, r.top} : RECT{r.left, r.bottom, r.right, edge};
    if (Empty(strip) || Height(strip) > c.unit / 2)
        return;
    std::vector<int> inside;
    for (int k = c.firstWorking; k < c.blockCount; ++k)
        if (IsLive(c.blocks[k]) && Overlap(c.blocks[k].rect, strip)) {
            if (!Contains(strip, c.blocks[k].rect))
                return;
            inside.push_back(k);
        }
    for (int k : inside)
        c.blocks[k].active = REMOVED;
    c.blocks[i].rect = Hull(r, strip);
}

bool aligned(const Context &c, const RECT &a, const RECT &b)
{
    return SameColumn(a, b, c.unit / 8 + 1) && b.left <= a.right && b.right >= a.left;
}

// Groups of blocks with the same sides, more than two inches high together.
void find_groups(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        c.blocks[i].next = -1;
    for (int i = 0; i < c.blockCount; ++i) {
        if (!IsLive(c.blocks[i]) || c.blocks[i].next >= 0)
            continue;
        int height = 0;
        for (int k = 0; k < c.blockCount; ++k)
            if (Block &b = c.blocks[k]; IsLive(b) && b.next < 0 && aligned(c, c.blocks[i].rect, b.rect)) {
                b.next = i;
                height += Height(b.rect);
            }
        for (int k = 0; k < c.blockCount && height <= 2 * c.unit; ++k)
            if (c.blocks[k].next == i)
                c.blocks[k].next = -1;
    }
}

enum class Gap { ROWS, UNSURE, COLUMNS };

// Two narrow columns that fill the gap from side to side are columns when they stand well apart.
Gap look_at(const Context &c, const std::vector<int> &blocks, const RECT &gap)
{
    const int middle = (gap.left + gap.right) / 2;
    int64_t area = 0;
    int nearest = FAR;
    for (int k : blocks) {
        const RECT &b = c.blocks[k].rect;
        const bool left = b.left < gap.left + c.unit / 10 && Near(b.right, middle, c.unit / 8);
        const bool right = Near(b.left, middle, c.unit / 8) && b.right > gap.right - c.unit / 10;
        if ((!left && !right) || Width(b) > c.unit)
            return Gap::UNSURE;
        area += Area(b);
        for (int other : blocks)
            if (const RECT &o = c.blocks[other].rect; o.left >= b.right && OverlapDown(o, b))
                nearest = std::min(nearest, o.left - b.right);
    }
    return area > Area(gap) / 2 ? Gap::UNSURE : nearest > c.unit ? Gap::COLUMNS : Gap::ROWS;
}

void merge_rows(Context &c, const std::vector<int> &blocks)
{
    for (int k : blocks)
        if (const int group = c.blocks[k].next; group >= 0)
            for (int i = 0; i < c.blockCount; ++i)
                if (c.blocks[i].next == group)
                    c.blocks[i].next = -1;
    for (size_t i = 0; i < blocks.size(); ++i)
        for (size_t j = i + 1; j < blocks.size(); ++j) {
            Block &a = c.blocks[blocks[i]], &b = c.blocks[blocks[j]];
            if (!a.active || !b.active || !OverlapDown(Widened(a.rect, 0, c.unit / 50), b.rect))
                continue;
            MergeInto(c, blocks[j], blocks[i]);
            if (a.type == TABLE || Height(b.rect) > c.unit)
                SuspectTable(b);
            break;
        }
}

// Looks at the space above (below) a block of a group. True when something else reaches into it.
bool join_in_gap(Context &c, RECT gap, bool fromTop)
{
    gap = Widened(gap, c.unit / 20, 0);
    bool pushed = false, column = false;
    int texts = 0;
    for (int k = 0; k < c.blockCount; ++k) {
        const Block &b = c.blocks[k];
        if (!IsLive(b) || !Overlap(b.rect, gap))
            continue;
        if (b.type == COLUMN) {
            column = true;
        } else if (b.type == TEXT && Contains(gap, b.rect)) {
            ++texts;
        } else {
            if (fromTop)
                gap.top = std::max(gap.top, b.rect.bottom);
            else
                gap.bottom = std::min(gap.bottom, b.rect.top);
            pushed = true;
        }
    }
    if (column || texts < 2 || Empty(gap))
        return pushed;
    std::vector<int> blocks;
    RECT around{};
    for (int k = 0; k < c.blockCount; ++k)
        if (IsLive(c.blocks[k]) && Overlap(c.blocks[k].rect, gap)) {
            blocks.push_back(k);
            around = Hull(around, c.blocks[k].rect);
        }
    const Gap kind = look_at(c, blocks, gap);
    const bool large = Height(around) > c.unit / 2 && Width(around) > 4 * c.unit;
    if (kind == Gap::ROWS || (kind == Gap::UNSURE && !large))
        merge_rows(c, blocks);
    return pushed;
}

void join_in_gaps(Context &c, int group)
{
    std::vector<RECT> members;
    for (int k = 0; k < c.blockCount; ++k)
        if (c.blocks[k].next == group)
            members.push_back(c.blocks[k].rect);
    if (members.empty())
        return;
    std::stable_sort(members.begin(), members.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    const RECT first = members.front(), last = members.back();
    join_in_gap(c, {first.left, 0, first.right, first.top}, true);
    for (size_t k = 1; k < members.size(); ++k) {
        const RECT gap = {members[k - 1].left, members[k - 1].bottom, members[k - 1].right, members[k].top};
        if (join_in_gap(c, gap, true))
            join_in_gap(c, gap, false);
    }
    join_in_gap(c, {last.left, last.bottom, last.right, c.pageHeight}, false);
}

} // namespace

void GroupAlignedColumns(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (Height(c.blocks[i].rect) <= 0)
            c.blocks[i].active = REMOVED;
    for (const bool above : {true, false})
        for (int i = c.firstWorking; i < c.blockCount; ++i)
            if (IsLive(c.blocks[i]))
                absorb_abutting(c, i, above);
    find_groups(c);
    for (int i = 0; i < c.blockCount; ++i)
        if (c.blocks[i].next == i)
            join_in_gaps(c, i);
}

} // namespace decomp
