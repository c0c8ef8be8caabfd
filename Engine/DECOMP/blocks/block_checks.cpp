// Blocks that are not what they seem: noise in margins, text in pictures, text across columns.
#include "DECOMP/blocks/pipeline.h"

namespace decomp {

void SettleSpanningBlocks(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        const bool leading = i < c.firstWorking;
        if (leading && IsPicture(b))
            b.subKind = 0;
        if (b.active == GUTTER || b.active == ACROSS) {
            b.passFlags = 1;
            if (leading)
                b.subKind = 1;
            else
                b.type = SPANNING;
            if (leading || b.active == GUTTER)
                b.active = LIVE;
        }
        if (IsLive(b) && b.type == CAPTION)
            b.passFlags = 1;
    }
}

void SettleKeptBlocks(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (Block &b = c.blocks[i]; b.type == SPANNING && (b.active >= ACROSS || b.rect.top < c.pageHeight / 2))
            b.type = TEXT;
}

void DropSpecksOnPictures(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        if (!IsLive(c.blocks[i]) || c.blocks[i].type != PICTURE)
            continue;
        for (int k = c.firstWorking; k < c.blockCount; ++k)
            if (Block &b = c.blocks[k]; IsLive(b) && Width(b.rect) < c.unit / 4 && Height(b.rect) < c.unit / 8 &&
                                        Overlap(b.rect, c.blocks[i].rect))
                b.active = REMOVED;
    }
}

void DropTextFilledPictures(Context &c)
{
    const int64_t square = int64_t(c.unit) * c.unit;
    for (int i = 0; i < c.firstWorking; ++i) {
        Block &picture = c.blocks[i];
        if (!IsLivePicture(picture) || Area(picture.rect) < 30 * square)
            continue;
        int64_t text = 0;
        bool column = false;
        for (int k = c.firstWorking; k < c.blockCount; ++k)
            if (const Block &b = c.blocks[k]; IsLive(b) && Contains(picture.rect, b.rect)) {
                text += Area(b.rect);
                column |= b.type == COLUMN;
            }
        if (column || text > 10 * square)
            picture.active = REMOVED;
    }
}

void CutOutOfPictures(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        if (!c.blocks[i].active || c.blocks[i].type != BIG_PICTURE)
            continue;
        for (int k = c.firstWorking; k < c.blockCount; ++k) {
            Block &b = c.blocks[k];
            if (k == i || !b.active || !Overlap(b.rect, c.blocks[i].rect))
                continue;
            const int n = SubtractRectSized(c, b.rect, c.blocks[i].rect, c.unit / 10, c.unit / 30);
            if (n == 0)
                b.active = REMOVED;
            else if (n == 1)
                b.rect = c.pieces[0];
        }
    }
}

namespace {

// True when text stands close enough that a sliver in the margin may belong to it.
bool has_text_beside(const Context &c, int i, bool rightMargin)
{
    const int k = rightMargin ? LeftOfBlock(c, i) : RightOfBlock(c, i);
    if (!IsWorking(c, k))
        return false;
    const int gap = rightMargin ? GapAcross(c.blocks[k], c.blocks[i]) : GapAcross(c.blocks[i], c.blocks[k]);
    return gap < c.unit / 8 || (gap < c.unit / 4 && Height(c.blocks[k].rect) < 2 * Height(c.blocks[i].rect));
}

} // namespace

void CheckMarginSlivers(Context &c)
{
    const int margin = c.unit / 3;
    int left = 0, right = 0; // large blocks that reach into the margins
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (const RECT &r = c.blocks[i].rect; IsLive(c.blocks[i]) && Width(r) >= 2 * c.unit && Height(r) >= c.unit) {
            left += r.left < margin;
            right += r.right > c.pageWidth - margin;
        }
    const int leftMargin = left > 2 ? margin / 2 : margin, rightMargin = right > 2 ? margin / 2 : margin;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const RECT r = c.blocks[i].rect;
        const bool atRight = r.right > c.pageWidth - rightMargin;
        if (!IsLive(c.blocks[i]) || Width(r) >= c.unit / 3 || (r.left >= leftMargin && !atRight) || r.top < c.unit ||
            r.bottom > c.pageHeight - c.unit)
            continue;
        if (Height(r) > c.unit || !has_text_beside(c, i, atRight))
            CheckLetterContent(c, i);
    }
}

void CheckRulesAndSlivers(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        const Block &b = c.blocks[i];
        const bool rule = b.type == RULE && b.subKind == VERTICAL_RULE;
        if (!b.active || (!rule && !IsPicture(b)))
            continue;
        const bool first = LeftOfBlock(c, i) < 0, last = RightOfBlock(c, i) < 0;
        if ((first && (rule || b.rect.right < c.unit)) || (last && (rule || b.rect.left > c.pageWidth - c.unit)))
            CheckLetterContent(c, i);
    }
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const int w = Width(c.blocks[i].rect), h = Height(c.blocks[i].rect);
        if (IsLive(c.blocks[i]) && (h < c.unit / 30 || (w < c.unit / 10 && h > 3 * w) || (w < c.unit / 5 && h > 6 * w)))
            CheckLetterContent(c, i);
    }
}

void CheckThinBlocks(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i];
            b.active && ((IsLive(b) && Width(b.rect) < c.unit / 25) || Height(b.rect) < c.unit / 20))
            CheckLetterContent(c, i);
}

} // namespace decomp
