// Raw blocks made clean: contained ones absorbed, the words of a line joined, edges put back where the ink is.
#include "DECOMP/blocks/pipeline.h"
#include "DECOMP/blocks/sides.h"
#include "DECOMP/columns/columns.h"

namespace decomp {

namespace {

// A large block in a corner of another: the outer one gives up the corner's rows, what is beside the corner becomes a
// block of its own. All edges will go back by the smearing; those made here meet the corner's after that.
bool split_around(Context &c, int outer, int corner)
{
    const int near = c.unit / 20, x = 2 * c.smearX, y = 2 * c.smearY;
    RECT &a = c.blocks[outer].rect;
    Block rest = c.blocks[corner];
    const RECT b = rest.rect;
    if (Near(a.left, b.left, near)) {
        rest.rect.left = b.right - x;
        rest.rect.right = a.right;
    } else if (Near(a.right, b.right, near)) {
        rest.rect.left = a.left;
        rest.rect.right = b.left + x;
    } else {
        return false;
    }
    if (Near(a.top, b.top, near))
        a.top = b.bottom - y;
    else if (Near(a.bottom, b.bottom, near))
        a.bottom = b.top + y;
    else
        return false;
    AppendCopy(c, rest);
    return true;
}

bool nearly_contains(const Context &c, const RECT &outer, const RECT &inner)
{
    const int dx = std::min(c.unit / 10, Width(outer) / 10), dy = std::min(c.unit / 10, Height(outer) / 10);
    return outer.left < inner.left + dx && outer.right > inner.right - dx && outer.top < inner.top + dy &&
           outer.bottom > inner.bottom - dy;
}

} // namespace

void ResolveContainment(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        for (int j = c.firstWorking; j < c.blockCount && IsLive(c.blocks[i]); ++j) {
            const RECT inner = c.blocks[j].rect;
            if (j == i || !IsLive(c.blocks[j]) || !nearly_contains(c, c.blocks[i].rect, inner))
                continue;
            const bool large = Height(inner) > 2 * c.unit && Width(inner) > 2 * c.unit;
            if (!large || !split_around(c, i, j))
                MergeInto(c, i, j);
            if (c.overflow)
                return;
            j = c.firstWorking - 1;
        }
}

namespace {

// How an edge of one block lies to the next: 1 at the same height, 2 and 3 at the other's middle, 0 elsewhere.
int edge_class(int edge, int middle, int otherEdge, int otherMiddle, int tolerance)
{
    return Near(edge, otherEdge, tolerance)     ? 1
           : Near(middle, otherEdge, tolerance) ? 2
           : Near(edge, otherMiddle, tolerance) ? 3
                                                : 0;
}

bool same_line(const Context &c, const RECT &a, const RECT &b)
{
    const int gap = std::abs(a.right - b.left);
    if (gap > c.unit / 5)
        return false;
    if (Near(a.top, b.top, c.unit / 50) && Near(a.bottom, b.bottom, c.unit / 50))
        return true;
    if (gap > c.unit / 10)
        return false;
    const int middleA = (a.top + a.bottom) / 2, middleB = (b.top + b.bottom) / 2;
    const auto aligned = [&](int tolerance) {
        const int top = edge_class(a.top, middleA, b.top, middleB, tolerance);
        const int bottom = edge_class(a.bottom, middleA, b.bottom, middleB, tolerance);
        return (top == 1 && bottom) || (bottom == 1 && top);
    };
    return aligned(c.unit / 15) || (gap <= c.unit / 20 && aligned(c.unit / 10));
}

// True when text stands above the block with the same left edge: then it starts a line of a column.
bool in_column(const Context &c, int i)
{
    const RECT r = c.blocks[i].rect;
    int top = FAR, bottom = 0;
    for (int current = i; c.blocks[current].rect.top > r.top - 2 * c.unit;) {
        const int above = AboveBlock(c, current);
        if (!IsWorking(c, above) || GapDown(c.blocks[above], c.blocks[current]) > c.unit / 2)
            return false;
        const RECT &a = c.blocks[above].rect;
        if (a.left < r.left - c.unit / 10)
            return false;
        if (a.left <= r.left + c.unit / 10) {
            top = std::min(top, int(a.top));
            bottom = std::max(bottom, int(a.bottom));
        }
        current = above;
    }
    return bottom > r.top - c.unit / 5 && bottom - top > c.unit;
}

// The live block that starts closest to the upper right corner.
int next_word(const Context &c, int i)
{
    const RECT &r = c.blocks[i].rect;
    int found = -1, nearest = FAR;
    for (int k = 0; k < c.blockCount; ++k) {
        const RECT &b = c.blocks[k].rect;
        const int distance = std::abs(r.right - b.left) + std::abs(r.top - b.top);
        if (k != i && IsLive(c.blocks[k]) && distance < nearest) {
            nearest = distance;
            found = k;
        }
    }
    return found;
}

} // namespace

void LinkWordsOnLines(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        c.blocks[i].next = c.blocks[i].prev = -1;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &word = c.blocks[i];
        if (!IsLive(word) || Height(word.rect) >= c.unit / 2)
            continue;
        const int n = next_word(c, i);
        if (IsWorking(c, n) && c.blocks[n].prev < 0 && same_line(c, word.rect, c.blocks[n].rect) &&
            !(in_column(c, i) && in_column(c, n))) {
            word.next = n;
            c.blocks[n].prev = i;
        }
    }
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (c.blocks[i].next >= 0 && c.blocks[i].prev < 0)
            TakeChain(c, i);
}

namespace {

// Sides of a block that rest on a rule or a ruled table. The smearing stopped there, so they are right already.
enum Side : uint8_t { SIDE_BOTTOM = 1, SIDE_TOP = 2, SIDE_RIGHT = 4, SIDE_LEFT = 8 };

void mark_ruled_sides(Context &c, const Block &b)
{
    const bool table = b.active == GRIDDED;
    const int d = table ? c.unit / 50 : 0;
    const RECT edge = Widened(b.rect, d);
    const bool horizontal = b.subKind == HORIZONTAL_RULE || b.subKind == BOX_TOP || b.subKind == BOX_BOTTOM;
    const RECT rows = horizontal || table ? Widened(edge, 0, 4 * c.reduceY) : RECT{};
    const RECT columns = !horizontal || table ? Widened(edge, 4 * c.reduceX, 0) : RECT{};
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        Block &w = c.blocks[i];
        if (!w.active)
            continue;
        if (Overlap(w.rect, rows)) {
            if (b.rect.bottom <= w.rect.top)
                w.subKind |= SIDE_TOP;
            if (w.rect.bottom <= b.rect.top)
                w.subKind |= SIDE_BOTTOM;
        }
        if (Overlap(w.rect, columns)) {
            if (b.rect.right <= w.rect.left)
                w.subKind |= SIDE_LEFT;
            if (w.rect.right <= b.rect.left)
                w.subKind |= SIDE_RIGHT;
        }
    }
}

bool in_box(const Context &c, const RECT &r)
{
    for (int i = 0; i < c.firstWorking; ++i)
        if (IsLiveBox(c.blocks[i]) && Contains(c.blocks[i].inner, r))
            return true;
    return false;
}

// Text at the very edge of the page reaches to the edge.
void correct_edges(const Context &c, Block &b)
{
    const bool boxed = in_box(c, b.rect);
    const RECT old = b.rect;
    const int edge = c.unit / 10;
    const auto correct = [&](int &side, bool atEdge, int pageEdge, bool ruled, int smear) {
        if (atEdge)
            side = boxed ? side : pageEdge;
        else if (!ruled)
            side += smear;
    };
    if (Width(old) >= c.reduceX + 2 * c.smearX) {
        correct(b.rect.left, old.left <= edge, c.contentLeft, b.subKind & SIDE_LEFT, c.smearX);
        correct(b.rect.right, old.right >= c.pageWidth - edge, c.pageWidth, b.subKind & SIDE_RIGHT, -c.smearX);
    }
    if (Height(old) >= c.reduceY + 2 * c.smearY) {
        correct(b.rect.top, old.top <= edge, 0, b.subKind & SIDE_TOP, c.smearY);
        correct(b.rect.bottom, old.bottom >= c.pageHeight - edge, c.pageHeight, b.subKind & SIDE_BOTTOM, -c.smearY);
    }
}

// As much as the smearing grew every block was taken back from all, but those beside white that was kept had not grown that
// far.
void end_at_white(RECT &r, const RECT &white, int reach, const Sides &sides)
{
    const auto [start, end, low, high] = sides;
    if (2 * (std::min(r.*high, white.*high) - std::max(r.*low, white.*low)) < r.*high - r.*low)
        return;
    if (r.*end < white.*start && r.*end + reach >= white.*start)
        r.*end = white.*start;
    if (r.*start > white.*end && r.*start - reach <= white.*end)
        r.*start = white.*end;
}

} // namespace

void CorrectSmearedEdges(Context &c)
{
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        c.blocks[i].subKind = 0;
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.active && (b.type == RULE || b.type == BOX || b.active == GRIDDED))
            mark_ruled_sides(c, b);
    for (int i = c.firstWorking; i < c.blockCount; ++i)
        if (IsLive(c.blocks[i]))
            correct_edges(c, c.blocks[i]);
    for (int i = 0; i < c.blockCount; ++i)
        if (Block &b = c.blocks[i]; IsLive(b)) {
            RECT &r = b.rect;
            r = {std::max(r.left, c.area.left), std::max(r.top, c.area.top), std::min(r.right, c.area.right),
                 std::min(r.bottom, c.area.bottom)};
            if (Empty(r))
                b.active = REMOVED;
        }
    c.smearX = c.smearY = 0; // a second pass finds the edges right
}

void EndAtAlleys(Context &c)
{
    constexpr int SMEARED = 6; // a sixth of an inch that blocks grew by
    const int reach = c.unit / SMEARED;
    const std::vector<RECT> headlines = WhiteAroundHeadlines(c);
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        if (!c.blocks[i].active || !IsTextLike(c.blocks[i]))
            continue;
        RECT &r = c.blocks[i].rect;
        for (const Alley &alley : c.alleys)
            end_at_white(r, alley.rect, reach, RIGHTWARDS);
        for (const RECT &white : headlines)
            end_at_white(r, white, reach, DOWNWARDS);
    }
}

} // namespace decomp
