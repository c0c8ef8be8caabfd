// Overlapping blocks: cut by the rules and boxes that cross them, joined, or divided.
//
// Block::mark counts the blocks that a block overlaps and Block::prev is one of them.
#include "DECOMP/blocks/column_grid.h"
#include "DECOMP/blocks/pipeline.h"
#include "DECOMP/blocks/sides.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

// Where the lines at the head of a text end that go on over the place of a rule between columns: their headline.
int end_of_headline(const Context &c, const RECT &text, int x)
{
    int end = text.top;
    c.words.each_between(text.top, text.bottom, [&](const PageWord &word) {
        if (word.rect.left < x && word.rect.right > x && word.rect.top < end + Height(word.rect))
            end = std::max(end, int(word.rect.bottom));
        return true;
    });
    return end;
}

// A rule beside or inside the text's width means nothing; one that crosses most of the text divides it.
void cut_by_rule(Context &c, int r, int w)
{
    const RECT rule = c.blocks[r].rect;
    const bool horizontal = IsHorizontalRule(c.blocks[r]);
    RECT &text = c.blocks[w].rect;
    const RECT both = Intersect(rule, text);
    const int inside = c.unit / 15;
    if (horizontal ? rule.left >= text.left && rule.right <= text.right
                   : rule.top >= text.top && rule.bottom <= text.bottom) {
        c.blocks[r].active = REMOVED;
        return;
    }
    Block rest = c.blocks[w];
    if (horizontal) {
        if (rule.top < text.top + inside || rule.bottom > text.bottom - inside || Width(both) < Width(text) * 3 / 4)
            return;
        rest.rect.top = rule.bottom + 2;
        text.bottom = rule.top - 2;
    } else {
        if (rule.left < text.left + inside || rule.right > text.right - inside || Height(both) < Height(text) * 3 / 4)
            return;
        if (const int end = end_of_headline(c, text, (rule.left + rule.right) / 2); end > text.top) {
            Block headline = rest;
            headline.rect.bottom = end;
            if (AppendCopy(c, headline) >= 0)
                rest.rect.top = text.top = end + 1;
        }
        rest.rect.left = rule.right + 2;
        text.right = rule.left - 2;
    }
    AppendCopy(c, rest);
}

void cut_by_crossing_rules(Context &c)
{
    for (int r = 0; r < c.firstWorking; ++r)
        for (int w = c.firstWorking; w < c.blockCount && IsLiveRule(c.blocks[r]) && !c.overflow; ++w)
            if (IsLive(c.blocks[w]) && Overlap(c.blocks[r].rect, c.blocks[w].rect))
                cut_by_rule(c, r, w);
}

bool is_content(const Context &c, const RECT &box, const RECT &r)
{
    return SameColumn(box, r, c.unit / 6) && Near(box.top, r.top, c.unit / 6) && Near(box.bottom, r.bottom, c.unit / 6);
}

// Text that runs around it is parted by its words later on, and no line of it is cut.
bool is_text_box(const Context &c, const RECT &box)
{
    const std::vector<RECT> known = AreasOf(c, TEXT_BOXES);
    return std::any_of(known.begin(), known.end(), [&](const RECT &r) { return Contains(r, box); });
}

void cut_by_boxes(Context &c)
{
    for (int k = 0; k < c.blockCount; ++k) {
        const Block &b = c.blocks[k];
        if (!IsLiveBox(b) && !(b.type == TABLE && b.active == GRIDDED))
            continue;
        const RECT box = IsBox(b) ? b.inner : b.rect;
        if (IsBox(b) && is_text_box(c, box))
            continue;
        for (int w = c.firstWorking; w < c.blockCount; ++w) {
            RECT &r = c.blocks[w].rect;
            if (w == k || !IsLive(c.blocks[w]) || !Overlap(box, r))
                continue;
            if (is_content(c, box, r))
                break;
            if (IsBox(b) && Contains(Widened(box, c.unit / 6, 0), r)) // text grew to an alley behind its frame
                r = Intersect(box, r);
            else if (!Contains(box, r))
                CutBlockByRect(c, w, box);
        }
    }
}

// A block over the gutter of two columns shares about half of itself with each and is part of neither.
bool lies_on_both(const Context &c, int i, int j, int block)
{
    const RECT &r = c.blocks[block].rect;
    for (int k = c.firstWorking; k < c.blockCount; ++k)
        if (k != i && k != j && IsLive(c.blocks[k]) && 4 * Area(Intersect(c.blocks[k].rect, r)) > Area(r))
            return true;
    return false;
}

// Blocks that share much of one and some of the other are one. Groups are chains; Block::prev is their first block.
void group_overlaps(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        c.blocks[i].next = -1;
        c.blocks[i].prev = i;
    }
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (int j = i + 1; j < c.blockCount; ++j) {
            const Block &a = c.blocks[i], &b = c.blocks[j];
            if (!IsLive(a) || !IsLive(b) || a.prev == b.prev)
                continue;
            const int64_t common = Area(Intersect(a.rect, b.rect)), areaA = Area(a.rect), areaB = Area(b.rect);
            const bool one = (common > areaA / 2 && common > areaB / 8) || (common > areaA / 8 && common > areaB / 2);
            if (!common || common > 4 * int64_t(c.unit) * c.unit || !one ||
                lies_on_both(c, i, j, areaA < areaB ? i : j))
                continue;
            int last = i;
            while (c.blocks[last].next >= 0)
                last = c.blocks[last].next;
            c.blocks[last].next = b.prev;
            for (int k = b.prev; k >= 0; k = c.blocks[k].next)
                c.blocks[k].prev = a.prev;
        }
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (c.blocks[i].next >= 0 && c.blocks[i].prev == i)
            TakeChain(c, i);
}

// One covers the other's whole width or height.
bool spans_across(const RECT &a, const RECT &b)
{
    const auto covers = [](int a0, int a1, int b0, int b1) { return a0 <= b0 && a1 >= b1; };
    return covers(a.left, a.right, b.left, b.right) || covers(b.left, b.right, a.left, a.right) ||
           covers(a.top, a.bottom, b.top, b.bottom) || covers(b.top, b.bottom, a.top, a.bottom);
}

void count_overlaps(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        c.blocks[i].mark = 0;
    for (int i = 0; i < c.blockCount; ++i)
        for (int j = i + 1; j < c.blockCount; ++j) {
            Block &a = c.blocks[i], &b = c.blocks[j];
            if (!IsLive(a) || !IsLive(b) || !Overlap(a.rect, b.rect))
                continue;
            const RECT common = Intersect(a.rect, b.rect);
            const bool thin = Width(common) <= c.unit / 10 || Height(common) <= c.unit / 10;
            if (thin && !spans_across(a.rect, b.rect) && !RectHasInk(c, common))
                continue;
            ++a.mark;
            ++b.mark;
            a.prev = j;
            b.prev = i;
        }
}

void merge_single_partners(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (Block &b = c.blocks[i]; b.mark == 1 && IsWorking(c, b.prev) && MergeIfFree(c, i, b.prev))
            b.mark = c.blocks[b.prev].mark = 0;
}

// Two working blocks that other blocks overlap as well.
bool overlapping_pair(const Context &c, int i, int j)
{
    const Block &a = c.blocks[i], &b = c.blocks[j];
    return i != j && a.mark && b.mark && a.active && b.active && Overlap(a.rect, b.rect);
}

// Blocks that overlap by a thin strip are moved apart. A thin one inside the other is text of its own only when it
// holds letters.
bool move_apart(Context &c, int i, int j)
{
    const RECT common = Intersect(c.blocks[i].rect, c.blocks[j].rect);
    const auto [thickness, length] = std::minmax({Width(common), Height(common)});
    if (thickness >= c.unit / 15 || (thickness >= c.unit / 30 && length >= c.unit / 10))
        return false;
    const auto [start, end, low, high] = Width(common) >= Height(common) ? DOWNWARDS : RIGHTWARDS;
    if (c.blocks[i].rect.*start > c.blocks[j].rect.*start)
        std::swap(i, j);
    RECT &first = c.blocks[i].rect, &second = c.blocks[j].rect;
    if (first.*end < second.*end)
        first.*end = second.*start;
    else if (second.*low >= first.*low && second.*high <= first.*high)
        CheckLetterContent(c, j);
    else if (second.*low >= first.*low)
        second.*low = first.*high;
    else
        second.*high = first.*low;
    return true;
}

void resolve_overlap_pairs(Context &c)
{
    bool changed = false;
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (int j = c.firstWorking; j < c.blockCount; ++j)
            if (overlapping_pair(c, i, j))
                changed |= move_apart(c, i, j);
    if (changed)
        count_overlaps(c);
}

// High blocks side by side that overlap a little: the higher one keeps its edge.
void trim_tall_pairs(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (int j = c.firstWorking; j < c.blockCount; ++j) {
            if (!overlapping_pair(c, i, j) || Height(c.blocks[i].rect) <= 2 * c.unit ||
                Height(c.blocks[j].rect) <= 2 * c.unit)
                continue;
            const bool swap = c.blocks[j].rect.left < c.blocks[i].rect.left;
            RECT &a = c.blocks[swap ? j : i].rect, &b = c.blocks[swap ? i : j].rect;
            if (a.right - b.left > std::max(c.unit / 30, Height(Bounds(a, b)) / 50))
                continue;
            if (Height(a) > Height(b))
                b.left = a.right;
            else
                a.right = b.left;
        }
}

// The outline of two overlapping rectangles as horizontal bands, slivers folded into their neighbours.
int union_bands(Context &c, const RECT &a, const RECT &b)
{
    const int levels[] = {std::min(a.top, b.top), std::max(a.top, b.top), std::min(a.bottom, b.bottom),
                          std::max(a.bottom, b.bottom)};
    RECT *bands = c.pieces;
    int n = 0;
    for (int k = 0; k < 3; ++k) {
        const int y = levels[k];
        if (y >= levels[k + 1])
            continue;
        RECT band{};
        for (const RECT &r : {a, b})
            if (r.top <= y && y < r.bottom)
                band = Hull(band, {r.left, y, r.right, levels[k + 1]});
        if (n && bands[n - 1].left == band.left && bands[n - 1].right == band.right)
            bands[n - 1].bottom = band.bottom;
        else
            bands[n++] = band;
    }
    const auto sliver = [&](const RECT &r) { return Height(r) <= c.unit / 30; };
    if (n > 1 && sliver(bands[0])) {
        bands[1].top = bands[0].top;
        std::copy(bands + 1, bands + n--, bands);
    }
    if (n > 1 && sliver(bands[n - 1])) {
        bands[n - 2].bottom = bands[n - 1].bottom;
        --n;
    }
    if (n == 3 && sliver(bands[1])) {
        bands[2].top = bands[1].top;
        bands[1] = bands[2];
        --n;
    }
    return n;
}

void resolve_pair(Context &c, int i, int j)
{
    Block &a = c.blocks[i], &b = c.blocks[j];
    if ((a.type == COLUMN) != (b.type == COLUMN)) {
        CutBlockByRect(c, a.type == COLUMN ? j : i, a.type == COLUMN ? a.rect : b.rect);
        return;
    }
    const int n = union_bands(c, a.rect, b.rect);
    if (n == 3) {
        Block third = b;
        third.rect = c.pieces[2];
        if (AppendCopy(c, third) < 0)
            return;
    }
    a.rect = c.pieces[0];
    if (n > 1) {
        b.rect = c.pieces[1];
    } else {
        b.active = REMOVED;
        b.mark = 0;
    }
}

void resolve_remaining_overlaps(Context &c)
{
    constexpr int MOST_SWEEPS = 50; // pieces of pieces: a page that needs more is hopeless
    for (int sweep = 0; sweep < MOST_SWEEPS; ++sweep) {
        stop_point();
        bool any = false;
        for (int i = c.firstWorking; i < c.blockCount; ++i) {
            if (!c.blocks[i].mark)
                continue;
            bool found = false;
            for (int j = c.firstWorking; j < c.blockCount; ++j)
                if (overlapping_pair(c, i, j)) {
                    resolve_pair(c, i, j);
                    found = true;
                    if (c.overflow)
                        return;
                }
            c.blocks[i].mark = found;
            any |= found;
        }
        if (!any)
            return;
    }
}

// A piece is worth a block when it could hold a word, or when there is ink in it.
bool keeps_piece(const Context &c, const RECT &r)
{
    const bool large =
        Height(r) > c.unit / 10 && Width(r) > c.unit / 10 && (Height(r) > c.unit / 6 || Width(r) > c.unit / 3);
    return large || RectHasInk(c, r);
}

} // namespace

void CutBlockByRect(Context &c, int i, const RECT &rect)
{
    const int n = SubtractRect(c, c.blocks[i].rect, rect);
    RECT pieces[4];
    const auto end = std::copy_if(c.pieces, c.pieces + n, pieces, [&](const RECT &r) { return keeps_piece(c, r); });
    Block &b = c.blocks[i];
    if (end == pieces) {
        b.active = REMOVED;
        b.mark = 0;
        return;
    }
    b.rect = pieces[0];
    for (const RECT *piece = pieces + 1; piece < end; ++piece) {
        Block rest = b;
        rest.rect = *piece;
        if (AppendCopy(c, rest) < 0)
            return;
    }
}

void ResolveOverlapsAndGrid(Context &c)
{
    CompactPipelineBlocks(c);
    cut_by_crossing_rules(c);
    cut_by_boxes(c);
    group_overlaps(c);
    count_overlaps(c);
    merge_single_partners(c);
    resolve_overlap_pairs(c);
    CompactPipelineBlocks(c);
    FindColumnGrid(c);
    MarkGutterSpanners(c);
    trim_tall_pairs(c);
    MarkCrossingHeadlines(c);
    resolve_remaining_overlaps(c);
    GrowGridsOverColumnText(c);
    MarkGridColumnText(c);
    CaptionsIntoGrid(c);
    RecheckColumnText(c);
    MergeVerticalRuns(c);
    CompactPipelineBlocks(c);
    ColumnStatistics(c);
    GridArea(c);
}

} // namespace decomp
