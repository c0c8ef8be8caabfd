// Rules, boxes and pictures: gathered in the leading region, joined, and dropped where they mean nothing.
#include "DECOMP/blocks/pipeline.h"
#include "DECOMP/ink/ink.h"

namespace decomp {

void GatherLeadingBlocks(Context &c)
{
    c.firstWorking = 0;
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.type == RULE || b.type == BOX || IsPicture(b))
            MoveToLeading(c, i);
}

namespace {

// A picture takes the small things that it covers and the pictures that it touches.
void grow_picture(Context &c, int i)
{
    Block &picture = c.blocks[i];
    RECT reach = Widened(picture.rect, c.unit / 30);
    for (int j = 0; j < c.blockCount; ++j) {
        const Block &b = c.blocks[j];
        if (j == i || !IsLive(b) || !Overlap(b.rect, reach))
            continue;
        if (Contains(reach, b.rect) && (Width(b.rect) < c.unit || Height(b.rect) < c.unit / 5)) {
            MergeInto(c, i, j);
        } else if (IsPicture(b) && !ArePicturesOfRows(c, picture.rect, b.rect)) {
            MergeInto(c, i, j);
            picture.type = PICTURE;
            j = -1; // it may reach others now
        }
        reach = Widened(picture.rect, c.unit / 30);
    }
}

bool is_border_strip(const Context &c, const RECT &r)
{
    const int margin = c.unit / 30;
    return r.left < margin && r.right > c.pageWidth - margin && Height(r) < c.unit &&
           (r.top < margin || r.bottom > c.pageHeight - margin);
}

// The dark ground that a photographed sheet lies on. A picture as large as the page has ink in its middle.
bool surrounds_sheet(const Context &c, const RECT &r)
{
    constexpr int INK = 25; // per cent
    const RECT page = {0, 0, c.pageWidth, c.pageHeight}, middle = Widened(page, -c.pageWidth / 4, -c.pageHeight / 4);
    const RECT reduced = ToReduced(c, middle);
    return IsAsLargeAsPage(c, r) && 100 * CountInk(c.reduced, reduced) < INK * Area(reduced);
}

// The picture fills a box and everything in it.
void make_big_picture(Context &c, int i, const RECT &box)
{
    Block &picture = c.blocks[i];
    picture.rect = Hull(picture.rect, box);
    picture.type = BIG_PICTURE;
    for (int j = 0; j < c.blockCount; ++j)
        if (j != i && IsLive(c.blocks[j]) && Contains(picture.rect, c.blocks[j].rect))
            c.blocks[j].active = REMOVED;
}

void fill_boxes_with_pictures(Context &c)
{
    bool pictures = false;
    for (int i = 0; i < c.firstWorking; ++i) {
        if (!IsLivePicture(c.blocks[i]))
            continue;
        pictures = true;
        for (int j = 0; j < c.firstWorking; ++j) {
            const RECT reach = Widened(c.blocks[i].rect, c.unit / 2, c.unit / 4), box = c.blocks[j].inner;
            if (IsLiveBox(c.blocks[j]) && box.left > reach.left && box.right < reach.right && box.top > reach.top &&
                box.bottom < reach.bottom)
                make_big_picture(c, i, box);
        }
    }
    if (!pictures)
        return;
    for (int j = 0; j < c.firstWorking; ++j) {
        if (!IsLiveBox(c.blocks[j]))
            continue;
        const RECT box = c.blocks[j].inner;
        int64_t covered = 0;
        int first = -1;
        for (int i = 0; i < c.firstWorking; ++i)
            if (IsLivePicture(c.blocks[i]) && Contains(box, c.blocks[i].rect)) {
                covered += Area(c.blocks[i].rect);
                first = first < 0 ? i : first;
            }
        // The larger the box, the more of it must be pictures: from a half to nine tenths.
        const int squares = int(std::clamp<int64_t>(Area(box) / c.unit / c.unit, 10, 50));
        if (covered > Area(box) / 100 * (40 + squares))
            make_big_picture(c, first, box);
    }
}

} // namespace

void MergePictures(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        if (!IsLivePicture(c.blocks[i]))
            continue;
        if (is_border_strip(c, c.blocks[i].rect) || surrounds_sheet(c, c.blocks[i].rect))
            c.blocks[i].active = REMOVED;
        else
            grow_picture(c, i);
    }
    fill_boxes_with_pictures(c);
}

namespace {

// Takes one short piece that continues the rule; false when there is none.
bool extend_vertical_rule(Context &c, int i)
{
    RECT &rule = c.blocks[i].rect;
    for (int j = 0; j < c.blockCount; ++j) {
        const RECT piece = c.blocks[j].rect;
        if (j == i || !IsLive(c.blocks[j]) || Width(piece) >= c.unit / 20 || !Near(piece.left, rule.left, c.unit / 20))
            continue;
        const int below = piece.top - rule.bottom, above = rule.top - piece.bottom;
        if (below >= 0 && below < c.unit / 8)
            rule.bottom = piece.bottom;
        else if (above >= 0 && above < c.unit / 8)
            rule.top = piece.top;
        else
            continue;
        c.blocks[j].active = REMOVED;
        return true;
    }
    return false;
}

// Where another rule ends at the same place, the end is meant.
bool extend_horizontal_rule(Context &c, int i)
{
    RECT &rule = c.blocks[i].rect;
    bool left = true, right = true;
    for (int k = 0; k < c.firstWorking; ++k)
        if (k != i && IsLiveHorizontalRule(c.blocks[k])) {
            left &= !Near(c.blocks[k].rect.left, rule.left, c.unit / 8);
            right &= !Near(c.blocks[k].rect.right, rule.right, c.unit / 8);
        }
    for (int j = 0; j < c.blockCount; ++j) {
        const RECT piece = c.blocks[j].rect;
        if (j == i || !IsLive(c.blocks[j]) || Height(piece) >= c.unit / 20 || !Near(piece.top, rule.top, c.unit / 20))
            continue;
        const int after = piece.left - rule.right, before = rule.left - piece.right;
        if (right && after >= 0 && after < c.unit / 8)
            rule.right = piece.right;
        else if (left && before >= 0 && before < c.unit / 8)
            rule.left = piece.left;
        else
            continue;
        c.blocks[j].active = REMOVED;
        return true;
    }
    return false;
}

} // namespace

void ExtendRules(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i)
        if (IsLiveRule(c.blocks[i]))
            while (IsHorizontalRule(c.blocks[i]) ? extend_horizontal_rule(c, i) : extend_vertical_rule(c, i)) {}
}

void DropShortRules(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i)
        if (Block &b = c.blocks[i]; IsLiveRule(b) && (IsHorizontalRule(b) ? Width(b.rect) : Height(b.rect)) < c.unit)
            b.active = REMOVED;
}

void FillSmallBoxes(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        const RECT box = c.blocks[i].inner;
        if (!IsLiveBox(c.blocks[i]) || Height(box) >= c.unit)
            continue;
        bool filled = false;
        for (int j = c.firstWorking; j < c.blockCount; ++j) {
            Block &b = c.blocks[j];
            if (!IsLive(b) || !Contains(box, b.rect))
                continue;
            if (filled) {
                b.active = REMOVED;
            } else {
                b.rect = {box.left, box.top + 2, box.right, box.bottom - 2};
                b.type = TEXT;
                filled = true;
            }
        }
    }
}

void DropIsolatedRules(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        Block &rule = c.blocks[i];
        if (!IsLiveRule(rule))
            continue;
        RECT before = rule.rect, after = rule.rect;
        if (IsHorizontalRule(rule)) {
            before.bottom = before.top, before.top = 0;
            after.top = after.bottom, after.bottom = c.pageHeight;
        } else {
            before.right = before.left, before.left = 0;
            after.left = after.right, after.right = c.pageWidth;
        }
        if (!AnyBlockOverlaps(c, before) || !AnyBlockOverlaps(c, after))
            rule.active = REMOVED;
    }
}

} // namespace decomp
