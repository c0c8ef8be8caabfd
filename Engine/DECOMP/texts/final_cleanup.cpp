// The last look at the block table: captions and spanning blocks carved out of the text around them, text carved out of
// pictures, and numbers given to groups.
//
// Blocks with the same number are one text that needs several rectangles. They leave here side by side in the table.
#include "DECOMP/columns/columns.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr int MOST_PICTURE_PARTS = 4; // a picture that text cuts into more is no picture

// ---- cut-outs ----

// Gives a block the words of another one's lines that have their middle in its rectangle.
void take_lines_inside(Context &c, const Block &from, Block &to)
{
    const int first = int(c.lines.size()), begin = from.firstLine, end = begin + from.lineCount;
    for (int l = begin; l < end; ++l) {
        TextLine line = c.lines[l];
        const int word = line.firstSegment, behind = word + line.segmentCount;
        line.firstSegment = int(c.segments.size());
        line.rect = {};
        for (int s = word; s < behind; ++s) {
            const Segment copy = c.segments[s];
            const int x = (copy.rect.left + copy.rect.right) / 2, y = (copy.rect.top + copy.rect.bottom) / 2;
            if (Contains(to.rect, {x, y, x, y})) {
                c.segments.push_back(copy);
                line.rect = Hull(line.rect, copy.rect);
            }
        }
        line.segmentCount = int(c.segments.size()) - line.firstSegment;
        if (line.segmentCount)
            c.lines.push_back(line);
    }
    to.firstLine = first;
    to.lineCount = int(c.lines.size()) - first;
}

// Moves the edges of a cut-out to between the lines of the block, so that a line beside it stays whole. Beyond the
// outermost lines that are known it goes on for less than a line: there may be text that nobody has seen yet.
RECT between_lines(const Context &c, const Block &b, RECT cut)
{
    if (!b.lineCount)
        return cut;
    const int line = b.lineHeight > 0 ? b.lineHeight : c.yres / 8;
    const int first = b.firstLine, end = first + b.lineCount;
    const auto rect = [&](int l) -> const RECT & { return c.lines[l].rect; };
    if (b.rect.top < cut.top) {
        int l = first;
        while (l < end && rect(l).bottom <= cut.top)
            ++l;
        if (l == end || !OverlapAcross(rect(l), cut))
            cut.top = l > first ? rect(l - 1).bottom + 1 : cut.top - b.rect.top < line ? b.rect.top : cut.top;
    }
    if (cut.bottom < b.rect.bottom) {
        int l = end - 1;
        while (l >= first && rect(l).top >= cut.bottom)
            --l;
        if (l < first || !OverlapAcross(rect(l), cut))
            cut.bottom = l < end - 1                         ? rect(l + 1).top - 1
                         : b.rect.bottom - cut.bottom < line ? b.rect.bottom
                                                             : cut.bottom;
    }
    return cut;
}

// Leaves of a block what lies around a rectangle, each part as a block of its own. Inside it everything is read with what took
// its place.
void carve_around(Context &c, int i, const RECT &rect)
{
    const Block whole = c.blocks[i];
    const int parts = SubtractRect(c, whole.rect, between_lines(c, whole, rect));
    if (!parts)
        c.blocks[i].active = REMOVED;
    for (int part = 0; part < parts; ++part) {
        const int at = part ? AppendCopy(c, whole) : i;
        if (at < 0)
            return;
        Block &b = c.blocks[at];
        b.rect = c.pieces[part];
        b.flags = whole.flags;
        take_lines_inside(c, whole, b);
    }
}

// ---- dark boxes with white print ----

// An inset over two columns is a text of its own, read after the column on its left.
void set_inset_apart(Context &c, const RECT &box)
{
    int columns = 0, first = -1;
    for (int i = 0; i < c.blockCount; ++i) {
        const Block &b = c.blocks[i];
        if (!b.active || !IsTextLike(b) || !Overlap(b.rect, box))
            continue;
        if (b.table || b.passFlags || Contains(box, b.rect) || Contains(b.rect, box))
            return;
        ++columns;
        if (first < 0 || b.rect.left < c.blocks[first].rect.left)
            first = i;
    }
    if (columns < 2)
        return;
    const int at = InsertZoneBlock(c, box, first);
    if (at < 0)
        return;
    c.blocks[at].type = SPANNING;
    c.blocks[at].passFlags = 1;
}

// The words beside an inset would be read together with its black: all of it is cut out of the text around.
RECT with_dark_box(const std::vector<RECT> &boxes, const RECT &r)
{
    for (const RECT &box : boxes)
        if (Contains(box, r))
            return box;
    return r;
}

void carve_cutouts(Context &c)
{
    const std::vector<RECT> boxes = TurnedAreas(c);
    for (const RECT &box : boxes)
        set_inset_apart(c, box);
    for (int i = 0; i < c.blockCount; ++i) {
        const Block cutout = c.blocks[i];
        if (!cutout.active || !cutout.passFlags)
            continue;
        for (int k = 0; k < c.blockCount; ++k) {
            const Block &b = c.blocks[k];
            if (k == i || !b.active || IsPicture(b) || !Overlap(b.rect, cutout.rect))
                continue;
            if (Contains(b.rect, cutout.rect)) {
                c.blocks[i].table = nullptr;
                c.blocks[i].active = REMOVED;
                break;
            }
            if (!b.table)
                carve_around(c, k, Intersect(b.rect, with_dark_box(boxes, cutout.rect)));
        }
    }
}

// ---- groups ----

// The block goes on with the text of the one before it.
bool continues(const Context &c, const Block &before, const Block &b)
{
    const RECT &p = before.rect, &r = b.rect;
    return !IsPicture(b) && b.type != CAPTION && p.bottom >= r.top && p.bottom <= r.bottom && p.left <= r.right &&
           p.right >= r.left && TypeClass(before.type) == TypeClass(b.type) &&
           (r.left > p.left || r.left <= p.left - c.xres / 10 || b.lineCount < 5);
}

bool join_next(Context &c, int i)
{
    if (!c.blocks[i].active || c.blocks[i].table)
        return false;
    int next = i + 1;
    while (next < c.blockCount && !c.blocks[next].active)
        ++next;
    if (next == c.blockCount)
        return false;
    Block &b = c.blocks[i], &other = c.blocks[next];
    const RECT both = Bounds(b.rect, other.rect);
    if (other.table || other.seq != b.seq || CountActiveOverlapping(c, both) != 2)
        return false;
    if (b.lineCount > 1 && other.lineCount > 1 && AlleyAcross(c, both))
        return false; // columns whose edges touch; a page's head may have been cut there
    b.rect = both;
    TakeLines(c, i, next);
    other.active = REMOVED;
    return true;
}

void group_blocks(Context &c)
{
    ReindexBlocks(c);
    int group = c.blockCount ? c.blocks[0].seq : 0;
    for (int i = 1; i < c.blockCount; ++i) {
        group += !continues(c, c.blocks[i - 1], c.blocks[i]);
        c.blocks[i].seq = group;
    }
    for (bool joined = true; joined;) {
        joined = false;
        for (int i = 0; i < c.blockCount; ++i)
            joined |= join_next(c, i);
    }
}

// ---- pictures ----

// What is left of a picture when the side that text reaches into is cut off over its whole length.
RECT without_side(const RECT &picture, const RECT &text)
{
    RECT best{};
    for (const RECT &r : {RECT{picture.left, picture.top, text.left, picture.bottom},
                          RECT{text.right, picture.top, picture.right, picture.bottom},
                          RECT{picture.left, picture.top, picture.right, text.top},
                          RECT{picture.left, text.bottom, picture.right, picture.bottom}})
        if (!Empty(r) && Area(r) > Area(best))
            best = r;
    return best;
}

void carve_picture(Context &c, int i)
{
    const auto tooSmall = [&](const RECT &r) { return Width(r) <= c.xres / 10 || Height(r) <= c.yres / 10; };
    for (int k = 0; k < c.blockCount; ++k) {
        const Block picture = c.blocks[i];
        const Block &b = c.blocks[k];
        if (k == i || !b.active || IsPicture(b) || !Overlap(b.rect, picture.rect))
            continue;
        // One picture that lost up to a fifth is better than several that lost less.
        if (const RECT most = without_side(picture.rect, b.rect); 5 * Area(most) >= 4 * Area(picture.rect)) {
            c.blocks[i].rect = most;
            continue;
        }
        RECT pieces[4];
        const int count = SubtractRectFolded(c, picture.rect, b.rect, c.yres / 4, pieces);
        if (count)
            c.blocks[i].rect = pieces[0];
        for (int part = 1; part < count; ++part)
            if (!tooSmall(pieces[part]))
                if (const int at = AppendCopy(c, picture); at >= 0)
                    c.blocks[at].rect = pieces[part];
        if (!count || tooSmall(c.blocks[i].rect)) {
            c.blocks[i].active = REMOVED;
            return;
        }
    }
}

void carve_pictures(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        if (c.blocks[i].active && c.blocks[i].type == PICTURE)
            carve_picture(c, i);
    for (int i = 0; i < c.blockCount; ++i) {
        if (!c.blocks[i].active || c.blocks[i].type != PICTURE)
            continue;
        std::vector<int> parts = {i};
        for (int k = i + 1; k < c.blockCount; ++k)
            if (c.blocks[k].active && c.blocks[k].seq == c.blocks[i].seq)
                parts.push_back(k);
        if (int(parts.size()) > MOST_PICTURE_PARTS)
            for (int k : parts)
                c.blocks[k].active = REMOVED;
    }
}

} // namespace

void FinalBlockCleanup(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        c.blocks[i].active = LIVE;
    DropEmptyBlocks(c);
    carve_cutouts(c);
    stop_point();
    group_blocks(c);
    carve_pictures(c);
    ReindexBlocks(c);
}

} // namespace decomp
