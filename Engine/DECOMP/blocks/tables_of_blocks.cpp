// Tables seen in the arrangement of blocks: narrow blocks in a box, text with a column of labels. Tables grow over the
// rules and the headings at their edges.
#include "DECOMP/blocks/pipeline.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

int box_side(const Context &c, const RECT &box, int side)
{
    for (int k = 0; k < c.firstWorking; ++k)
        if (const Block &b = c.blocks[k]; IsLive(b) && b.type == BOX && b.subKind == side && SameRect(b.inner, box))
            return k;
    return -1;
}

// Blocks that reach from side to side are paragraphs. When the others are narrow, the box is a table.
bool holds_narrow_blocks(const Context &c, const RECT &box, const std::vector<int> &inside)
{
    const int leftSide = box_side(c, box, BOX_LEFT), rightSide = box_side(c, box, BOX_RIGHT);
    int64_t area = 0, heights = 0;
    for (int k : inside)
        if (leftSide < 0 || rightSide < 0 || LeftOfBlock(c, k) != leftSide || RightOfBlock(c, k) != rightSide) {
            area += Area(c.blocks[k].rect);
            heights += Height(c.blocks[k].rect);
        }
    return heights && area / heights < c.unit;
}

// The sheet's own edge may be such a box. Tables and lists that are known already would be read twice.
bool holds_table(const Context &c, const RECT &box)
{
    return std::any_of(c.blocks.begin(), c.blocks.begin() + c.blockCount,
                       [&](const Block &b) { return b.active == GRIDDED && Contains(box, b.rect); });
}

} // namespace

void TablesFromBoxes(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        const RECT box = c.blocks[i].inner;
        if (!IsLiveBox(c.blocks[i]))
            continue;
        std::vector<int> inside;
        bool column = false;
        for (int k = c.firstWorking; k < c.blockCount; ++k)
            if (IsLive(c.blocks[k]) && Contains(box, c.blocks[k].rect)) {
                inside.push_back(k);
                column |= c.blocks[k].type == COLUMN;
            }
        if (column || !holds_narrow_blocks(c, box, inside) || holds_table(c, box))
            continue;
        for (int k : inside)
            c.blocks[k].active = REMOVED;
        Block &table = c.blocks[inside[0]];
        table.active = LIVE;
        SuspectTable(table);
        table.rect = {box.left, box.top + 2, box.right, box.bottom - 2};
        for (int k = 0; k < c.firstWorking; ++k)
            if (IsLive(c.blocks[k]) && Contains(Widened(box, -2), c.blocks[k].rect))
                c.blocks[k].active = REMOVED;
    }
}

namespace {

// The labels left of a text: lower than the text, about as high as its start.
int labels_beside(const Context &c, int i)
{
    const RECT &text = c.blocks[i].rect;
    const int k = LeftOfBlock(c, i);
    if (!IsWorking(c, k))
        return -1;
    const Block &b = c.blocks[k];
    const RECT &r = b.rect;
    const bool fits = r.right <= text.left && r.top >= text.top - c.unit / 10 && r.top <= text.top + c.unit / 2 &&
                      b.type != COLUMN && b.active != GRIDDED && Width(r) <= Width(text) / 2 &&
                      Height(r) <= 2 * c.unit && r.left >= text.left - 3 * c.unit;
    return fits ? k : -1;
}

// Text and labels in one chain; false when they do not make a table.
bool chain_label_table(Context &c, int i, int labels)
{
    const RECT label = c.blocks[labels].rect, first = c.blocks[i].rect;
    RECT text = first;
    int last = i;
    c.blocks[i].next = -1;
    const auto chain = [&](int k) {
        c.blocks[last].next = k;
        c.blocks[k].next = -1;
        last = k;
    };
    while (label.bottom > text.bottom + c.unit / 50 || Height(label) > Height(text) * 3 / 4) {
        const int below = BelowBlock(c, last);
        if (!IsWorking(c, below))
            return false;
        const Block &b = c.blocks[below];
        if (b.type == COLUMN || !Near(b.rect.left, first.left, c.unit / 20) || b.rect.right >= c.blocks[i].inner.right)
            return false;
        text = Hull(text, b.rect);
        chain(below);
    }
    const RECT column = {label.left, text.top, text.left, text.bottom}, reach = Widened(column, c.unit / 15);
    for (int k = 0; k < c.blockCount; ++k)
        if (IsLive(c.blocks[k]) && Overlap(c.blocks[k].rect, column)) {
            if (!IsWorking(c, k) || !Contains(reach, c.blocks[k].rect))
                return false;
            chain(k);
        }
    return true;
}

} // namespace

void TablesFromLabelColumns(Context &c)
{
    SetFreeSpans(c);
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        if (!IsLive(b) || b.type == COLUMN || Height(b.rect) <= c.unit / 2 || Width(b.rect) <= c.unit)
            continue;
        const int labels = labels_beside(c, i);
        if (labels >= 0 && chain_label_table(c, i, labels) && ChainUnionIfFree(c, i))
            SuspectTable(b);
    }
}

namespace {

bool is_table(const Block &b) { return IsLive(b) && b.type == TABLE; }

// Takes a rule at the edge of a table with everything in between, unless the table would change its width.
bool join_rule(Context &c, int table, int rule)
{
    const RECT t = c.blocks[table].rect;
    int left, right;
    RuleBandEnds(c, table, rule, left, right);
    if (left < t.left - c.unit / 2 || right > t.right + c.unit / 2)
        return false;
    const RECT both = Hull(t, c.blocks[rule].rect);
    RECT all = both;
    if (!FloodAbsorb(c, table, all, true) || !Contains(Widened(both, c.unit / 6), all))
        return false;
    for (int k = c.blocks[table].next; k >= 0; k = c.blocks[k].next)
        c.blocks[k].active = REMOVED;
    c.blocks[table].rect = all;
    return true;
}

// A heading or a last line that stands at the edge of a table becomes a table itself; touching tables join later.
bool suspect(Context &c, int k)
{
    if (k < 0 || (c.blocks[k].type == TABLE && c.blocks[k].next < 0))
        return false;
    SuspectTable(c.blocks[k]);
    return true;
}

bool grow_table(Context &c, int i)
{
    const auto rect = [&]() -> const RECT & { return c.blocks[i].rect; };
    const int above = RuleAbove(c, i);
    bool changed = above >= 0 && c.blocks[above].rect.bottom > rect().top - c.unit && join_rule(c, i, above);
    changed |= suspect(c, CaptionAbove(c, rect().left, rect().right, rect().top, rect().top + 1, c.unit, true));
    const int below = RuleBelow(c, i);
    changed |= below >= 0 && c.blocks[below].rect.top < rect().bottom + c.unit && join_rule(c, i, below);
    changed |= suspect(c, CaptionBelow(c, rect().left, rect().right, rect().bottom - 1, rect().bottom, c.unit, true));
    return changed;
}

} // namespace

bool TableGrowth(Context &c)
{
    bool any = false;
    for (bool changed = true; changed; any |= changed) {
        stop_point();
        changed = false;
        for (int i = c.firstWorking; i < c.blockCount; ++i)
            changed |= is_table(c.blocks[i]) && grow_table(c, i);
    }
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (int k; is_table(c.blocks[i]) && IsWorking(c, k = BelowBlock(c, i)) && is_table(c.blocks[k]) &&
                    GapDown(c.blocks[i], c.blocks[k]) <= c.unit / 20 && MergeIfFree(c, i, k);)
            any = true;
    return any;
}

} // namespace decomp
