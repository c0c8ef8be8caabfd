// Text stacked with aligned edges, and rules that underline text.
#include "DECOMP/blocks/pipeline.h"
#include "Ground/stop_point.h"

namespace decomp {

void BandSimplePage(Context &c)
{
    c.pipelineMode = SIMPLE;
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (int j = i + 1; j < c.blockCount && c.blocks[i].active; ++j) {
            Block &band = c.blocks[i];
            if (!c.blocks[j].active)
                continue;
            const bool beside = OverlapDown(band.rect, c.blocks[j].rect);
            if (beside)
                MergeInto(c, i, j);
            if (beside || band.active != GRIDDED)
                band.type = MERGED;
        }
    AttachUnderRules(c);
    MergeRuleUnderLine(c);
    for (int i = 0; i < c.firstWorking; ++i)
        if (!IsPicture(c.blocks[i]))
            c.blocks[i].active = REMOVED;
    CompactPipelineBlocks(c);
}

void ChainAlignedText(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        c.blocks[i].next = -1;
        c.blocks[i].prev = 1;
    }
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        if (!IsLive(b) || b.type != TEXT)
            continue;
        const int k = BelowBlock(c, i);
        if (!IsWorking(c, k) || !c.blocks[k].prev)
            continue;
        Block &below = c.blocks[k];
        if (IsLive(below) && SameColumn(b.rect, below.rect, c.unit / 6) && GapDown(b, below) < c.unit / 15) {
            b.next = k;
            below.prev = 0;
        }
    }
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (c.blocks[i].next >= 0 && c.blocks[i].prev)
            TakeChain(c, i);
}

void AttachLastLines(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const Block &text = c.blocks[i];
        if (!IsLive(text) || Width(text.rect) <= c.unit || Height(text.rect) <= c.unit / 2)
            continue;
        const int k = BelowBlock(c, i);
        if (!IsWorking(c, k))
            continue;
        const Block &line = c.blocks[k];
        if (Height(line.rect) >= c.unit / 4 || GapDown(text, line) >= c.unit / 15 ||
            !Near(line.rect.left, text.rect.left, c.unit / 15) || line.rect.right >= text.rect.right)
            continue;
        const int after = BelowBlock(c, k);
        if (!IsWorking(c, after) || GapDown(text, line) < GapDown(line, c.blocks[after]))
            MergeIfFree(c, i, k);
    }
}

namespace {

// A rule that underlines only a part of the text.
int partial_rule_under(const Context &c, const RECT &text)
{
    const int d = c.unit / 10;
    const RECT reach = {text.left - d, text.top, text.right + d, text.bottom + c.unit / 20};
    for (int k = 0; k < c.firstWorking; ++k) {
        const RECT &rule = c.blocks[k].rect;
        if (IsLiveHorizontalRule(c.blocks[k]) && Contains(reach, rule) &&
            (rule.left >= text.left + d || rule.right <= text.right - d))
            return k;
    }
    return -1;
}

} // namespace

void AttachUnderRules(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &text = c.blocks[i];
        const int rule = text.active ? partial_rule_under(c, text.rect) : -1;
        if (rule < 0)
            continue;
        const bool close = c.blocks[rule].rect.top < text.rect.bottom + c.unit / 10;
        if (!MergeIfFree(c, i, rule) || !close)
            continue;
        const int below = BelowBlock(c, rule);
        const int apart = c.unit / 15;
        if (!IsWorking(c, below) || c.blocks[below].rect.top <= text.rect.bottom + apart)
            continue;
        // Letters that reach below the line were taken for a part of the rule.
        const RECT strip = {text.rect.left, text.rect.bottom, text.rect.right,
                            std::min(text.rect.bottom + apart, c.blocks[below].rect.top - apart)};
        if (!AnyBlockOverlaps(c, strip))
            text.rect.bottom = strip.bottom;
    }
}

void MergeRuleUnderLine(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const Block &line = c.blocks[i];
        if (!line.active || Height(line.rect) >= c.unit / 3)
            continue;
        const int k = BelowBlock(c, i);
        if (k < 0 || !IsHorizontalRule(c.blocks[k]))
            continue;
        Block &rule = c.blocks[k];
        const RECT was = rule.rect;
        const bool close = was.top < line.rect.bottom + c.unit / 50;
        const int tolerance = close ? c.unit / 2 : c.unit / 10;
        if (was.top >= line.rect.bottom + c.unit / 10 || was.left <= line.rect.left - tolerance ||
            was.right >= line.rect.right + tolerance)
            continue;
        // The whole thickness of the rule, unless the next text starts in it.
        if (close)
            rule.rect.bottom = rule.inner.bottom;
        if (const int next = BelowBlock(c, k); next >= 0)
            rule.rect.bottom = std::min(rule.rect.bottom, c.blocks[next].rect.top);
        MergeIfFree(c, i, k);
        rule.rect.bottom = was.bottom;
    }
}

// Blocks that continue each other downwards.

namespace {

// Each block is linked to the first one that starts where it ends, with much the same sides.
void link_runs(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &upper = c.blocks[i];
        upper.next = -1;
        for (int j = c.firstWorking; IsLive(upper) && upper.next < 0 && j < c.blockCount; ++j) {
            const RECT &a = upper.rect, &b = c.blocks[j].rect;
            if (IsLive(c.blocks[j]) && OverlapAcross(a, b) && b.top > a.top && SameColumn(a, b, c.unit / 2 + 1) &&
                std::abs(b.top - a.bottom) <= c.unit / 10)
                upper.next = j;
        }
    }
}

enum class Fit { NONE, WHOLE, TRIMMED };

// Whether the union of two blocks is free, as it is or after white edges are cut off. Blocks that overlap one of the
// two already are not in the way.
Fit fit_together(const Context &c, int i, int j, RECT &both)
{
    const RECT a = c.blocks[i].rect, b = c.blocks[j].rect;
    const auto free = [&](const RECT &r) {
        for (int k = 0; k < c.blockCount; ++k) {
            const Block &other = c.blocks[k];
            if (other.active && Overlap(other.rect, r) && !Overlap(other.rect, a) && !Overlap(other.rect, b))
                return false;
        }
        return true;
    };
    both = Hull(a, b);
    if (free(both))
        return Fit::WHOLE;
    RECT trimmedA = a, trimmedB = b;
    // Cuts the block that reaches further, unless there is ink in what it would lose.
    const auto trim = [&](int32_t RECT::*side) {
        RECT &longer = (trimmedA.*side < trimmedB.*side) == (side == &RECT::left) ? trimmedA : trimmedB;
        const int to = (&longer == &trimmedA ? trimmedB : trimmedA).*side;
        const RECT lost = side == &RECT::left ? RECT{longer.left, longer.top, to, longer.bottom}
                                              : RECT{to, longer.top, longer.right, longer.bottom};
        if (longer.*side == to || RectHasInk(c, lost))
            return false;
        longer.*side = to;
        return true;
    };
    const bool left = trim(&RECT::left), right = trim(&RECT::right);
    both = Hull(trimmedA, trimmedB);
    return (left || right) && free(both) ? Fit::TRIMMED : Fit::NONE;
}

char merged_type(char a, char b)
{
    return a == b ? a : a == COLUMN || b == COLUMN ? char(COLUMN) : a == TABLE || b == TABLE ? char(TABLE) : char(0);
}

// Text joins a column only where it stands in it.
bool within_column(const Context &c, const RECT &column, const RECT &text)
{
    return text.left >= column.left - c.unit / 20 && text.left <= column.left + c.unit / 5 &&
           text.right >= column.right - c.unit / 5 && text.right <= column.right + c.unit / 20;
}

// One step along the run of block i; true when blocks changed.
bool merge_next(Context &c, int i)
{
    Block &a = c.blocks[i], &b = c.blocks[a.next];
    if (!b.active) {
        a.next = -1;
        return false;
    }
    const bool sameSides = a.rect.left == b.rect.left && a.rect.right == b.rect.right;
    if (sameSides && b.rect.top != a.rect.bottom)
        return false;
    RECT both;
    const Fit fit = fit_together(c, i, a.next, both);
    if (fit == Fit::NONE || (a.type == COLUMN && b.type != COLUMN && !within_column(c, a.rect, b.rect)) ||
        (b.type == COLUMN && a.type != COLUMN && !within_column(c, b.rect, a.rect))) {
        a.next = -1;
        return false;
    }
    if (fit == Fit::WHOLE) {
        a.rect.left = b.rect.left = both.left;
        a.rect.right = b.rect.right = both.right;
    }
    const char type = merged_type(a.type, b.type);
    if (b.rect.top > a.rect.bottom + c.unit / 50 || !type)
        return fit == Fit::WHOLE && !sameSides;
    a.rect = both;
    a.type = type;
    a.next = b.next;
    b.next = -1;
    b.active = REMOVED;
    return true;
}

} // namespace

void MergeVerticalRuns(Context &c)
{
    link_runs(c);
    for (bool changed = true; changed;) {
        stop_point();
        changed = false;
        for (int i = c.firstWorking; i < c.blockCount; ++i)
            if (c.blocks[i].active && c.blocks[i].next >= 0)
                changed |= merge_next(c, i);
    }
}

} // namespace decomp
