// Marks in the page margins: specks and slivers go, columns of bullets or numbers stay.
#include "DECOMP/blocks/pipeline.h"

namespace decomp {

void DropMarginBlocks(Context &c)
{
    if (c.pageWidth < c.unit || c.pageHeight < c.unit)
        return;
    const int margin = c.unit / 5, apart = c.unit / 20;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        if (!IsLive(b))
            continue;
        bool drop = b.rect.right < margin || b.rect.left > c.pageWidth - margin;
        if (!drop && c.topEdgeDark && b.rect.bottom < margin) {
            const int below = BelowBlock(c, i);
            drop = IsWorking(c, below) && GapDown(b, c.blocks[below]) > apart;
        } else if (!drop && c.bottomEdgeDark && b.rect.top > c.pageHeight - margin) {
            const int above = AboveBlock(c, i);
            drop = IsWorking(c, above) && GapDown(c.blocks[above], b) > apart;
        }
        if (drop)
            b.active = REMOVED;
    }
}

namespace {

// Links every small mark to the one below it. Marks stand off the page's edges and have room for text on their right.
bool link_marks(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        c.blocks[i].next = -1;
        c.blocks[i].prev = 0;
    }
    bool any = false;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &mark = c.blocks[i];
        if (!IsLive(mark) || !SmallerThan(mark.rect, c.unit / 6) || mark.rect.left <= c.unit / 4 ||
            mark.rect.right >= c.pageWidth - 2 * c.unit)
            continue;
        const int k = BelowBlock(c, i);
        if (!IsWorking(c, k) || c.blocks[k].prev)
            continue;
        Block &below = c.blocks[k];
        if (GapDown(mark, below) <= c.unit && Height(below.rect) <= c.unit / 3 &&
            SameColumn(mark.rect, below.rect, c.unit / 10 + 1)) {
            mark.next = k;
            below.prev = 1;
            any = true;
        }
    }
    return any;
}

// True when the text right of the marks may reach over them: nothing else is in the way.
bool can_take_marks(const Context &c, const RECT &text, const RECT &between)
{
    for (int k = 0; k < c.blockCount; ++k) {
        const Block &b = c.blocks[k];
        if (!b.active || !Overlap(b.rect, between))
            continue;
        const bool sticksOut = b.rect.left < between.left - c.unit / 6 || b.rect.top < between.top - c.unit / 6 ||
                               b.rect.bottom > between.bottom + c.unit / 6;
        if (b.active == GRIDDED || (!Overlap(b.rect, text) && sticksOut))
            return false;
    }
    return true;
}

// The marks beside one and the same text become one block.
void group_marks(Context &c, int mark)
{
    while (mark >= 0) {
        const int right = RightOfBlock(c, mark);
        if (!IsWorking(c, right)) {
            mark = c.blocks[mark].next;
            continue;
        }
        Block &text = c.blocks[right];
        if (!IsLive(text))
            return;
        int last = mark;
        while (c.blocks[last].next >= 0 && RightOfBlock(c, c.blocks[last].next) == right)
            last = c.blocks[last].next;
        const int after = c.blocks[last].next;
        c.blocks[last].next = -1;
        TakeChain(c, mark);
        Block &marks = c.blocks[mark];
        SuspectTable(marks);
        if (can_take_marks(c, text.rect, {marks.rect.left, text.rect.top, text.rect.left, text.rect.bottom}))
            text.rect.left = marks.rect.left;
        mark = after;
    }
}

} // namespace

void FindMarkerColumns(Context &c)
{
    constexpr int FEWEST_MARKS = 4;
    if (!link_marks(c))
        return;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        int count = 0;
        for (int k = c.blocks[i].prev ? -1 : i; k >= 0; k = c.blocks[k].next)
            ++count;
        if (count >= FEWEST_MARKS)
            group_marks(c, i);
    }
}

namespace {

// A large I or l that stands on the line of its word is as narrow as a stroke.
bool is_letter_beside(const RECT &stroke, const RECT &word)
{
    return StandLevel(stroke, word) && 2 * Height(stroke) < 3 * Height(word);
}

void absorb_specks(Context &c)
{
    const auto taker = [&](int k) { return IsWorking(c, k) && c.blocks[k].type != TABLE; };
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &speck = c.blocks[i];
        if (!IsLive(speck) || speck.type == TABLE || Width(speck.rect) >= c.unit / 8 || Height(speck.rect) >= c.unit)
            continue;
        const int left = LeftOfBlock(c, i), right = RightOfBlock(c, i);
        const int toLeft = taker(left) ? GapAcross(c.blocks[left], speck) : FAR;
        const int toRight = taker(right) ? GapAcross(speck, c.blocks[right]) : FAR;
        const int nearer = toRight <= toLeft ? right : left;
        const bool close = std::min(toLeft, toRight) < c.unit / 6 && Height(c.blocks[nearer].rect) < c.unit;
        if (close && (MergeIfFree(c, nearer, i) || is_letter_beside(speck.rect, c.blocks[nearer].rect)))
            continue;
        CheckLetterContent(c, i); // the page number may be a single digit
    }
}

// Shadows of the paper's edge: narrow, high, at the side of the page and with no text close by.
void drop_edge_slivers(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        const int width = Width(b.rect);
        if (!IsLive(b) || width >= c.unit / 2 || Height(b.rect) < 10 * std::max(width / (c.unit / 8), 1) * width)
            continue;
        const bool offLeft = b.rect.left > c.unit / 2, offRight = b.rect.right < c.pageWidth - c.unit / 2;
        bool keep = offLeft && offRight;
        if (!keep) {
            const int k = offLeft ? LeftOfBlock(c, i) : RightOfBlock(c, i);
            keep = IsWorking(c, k) && (offLeft ? GapAcross(c.blocks[k], b) : GapAcross(b, c.blocks[k])) < c.unit / 6;
        }
        if (!keep)
            b.active = REMOVED;
    }
}

} // namespace

void AbsorbSlivers(Context &c)
{
    absorb_specks(c);
    drop_edge_slivers(c);
}

} // namespace decomp
