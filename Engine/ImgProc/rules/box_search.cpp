// Every long horizontal line is tried as the top of a box: from its ends the outline is followed from line to line,
// clockwise and anticlockwise. Lines may end a little before the corner or run past it.
//
// Where the outline does not close by itself, the two walks together can: they may lack one side that is short and
// stands in the image after all, leave a corner open, or have found one side as two pieces.

#include "ImgProc/rules/box_search.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "imgproc.h"
#include "rects.h"
#include "zovcore.h"

namespace {

// Corners: 0 top right, 1 bottom right, 2 bottom left, 3 top left.
bool is_right(int corner) { return corner < 2; }
bool is_bottom(int corner) { return corner == 1 || corner == 2; }
bool is_horizontal(int side) { return side % 2 == 0; }

POINT end_of(const tagZOVLINE &line, bool second) { return second ? POINT{line.x2, line.y2} : POINT{line.x1, line.y1}; }
POINT swapped(POINT point) { return {point.y, point.x}; }

} // namespace

BoxSearch::BoxSearch(const CImage *image, CImage *bin, std::span<const tagZOVLINE> horizontal,
                     std::span<const tagZOVLINE> vertical, Shortest shortest)
    : image_(image), bin_(bin), horizontal_(horizontal), vertical_(vertical), shortest_(shortest),
      xres_(image->Bn2Or(bin->XRes())), yres_(image->Bn2Or(bin->YRes()))
{
}

std::vector<tagZOVBOX> BoxSearch::run() const
{
    std::vector<tagZOVBOX> boxes;
    for (int top = 0; top < int(horizontal_.size()); ++top) {
        Sides box;
        if (horizontal_[top].x2 - horizontal_[top].x1 < shortest_.horizontal || !find_box(top, box))
            continue;
        const RECT rect = {std::min(box[Left].x1, box[Left].x2), std::min(box[Top].y1, box[Top].y2),
                           std::max(box[Right].x1, box[Right].x2), std::max(box[Bottom].y1, box[Bottom].y2)};
        if (!Empty(rect))
            boxes.push_back({rect, box[Left], box[Top], box[Right], box[Bottom]});
    }
    return boxes;
}

bool BoxSearch::find_box(int top, Sides &box) const
{
    bool closed = false, lost = false;
    const Outline first = clockwise(top, closed, lost);
    box = first.sides;
    if (closed || lost)
        return closed;
    const Outline second = anticlockwise(top);
    for (int side = first.found; side < 4; ++side)
        box[side] = second.sides[side];
    const int last = first.found - 1; // the last side of the clockwise walk
    switch (first.found + second.found) {
    case 0:
    case 1:
    case 2: return false;
    case 3: return find_missing_side(first.found, box);
    case 4: return mend_corner(last, box);
    default: return join_side(last, first.sides[last], second.sides[last], box[last]);
    }
}

// ---- following the outline ----

// From the right end of the top line. The outline is lost when it comes back to another line.
BoxSearch::Outline BoxSearch::clockwise(int top, bool &closed, bool &lost) const
{
    Outline outline;
    outline.sides[Top] = horizontal_[top];
    outline.indices[Top] = top;
    outline.found = 1;
    for (int side = Right; side <= Left; ++side) {
        const int line = next(outline, side - 1, side, side - 1);
        if (line < 0)
            return outline;
        outline.sides[side] = is_horizontal(side) ? horizontal_[line] : vertical_[line];
        outline.indices[side] = line;
        ++outline.found;
    }
    outline.indices[Top] = -1;
    const int back = next(outline, Left, Top, 3);
    closed = back == top;
    lost = back >= 0 && !closed;
    return outline;
}

// From its left end.
BoxSearch::Outline BoxSearch::anticlockwise(int top) const
{
    Outline outline;
    outline.sides[Top] = horizontal_[top];
    for (int known = 4; known > 0; --known) {
        const int side = known - 1;
        const int line = next(outline, known % 4, side, side);
        if (line < 0)
            return outline;
        outline.sides[side] = is_horizontal(side) ? horizontal_[line] : vertical_[line];
        outline.indices[side] = line;
        ++outline.found;
    }
    return outline;
}

// The line that goes on from the known side at a corner; -1 when none ends there.
int BoxSearch::next(const Outline &outline, int known, int wanted, int corner) const
{
    const tagZOVLINE &from = outline.sides[known];
    const bool fromHorizontal = is_horizontal(known);
    const bool fromSecond = fromHorizontal ? is_right(corner) : is_bottom(corner);
    const bool toSecond = fromHorizontal ? is_bottom(corner) : is_right(corner);
    const int line = nearest(outline, wanted, toSecond, end_of(from, fromSecond));
    if (line < 0)
        return line;
    return (fromHorizontal ? meet(from, vertical_[line], corner) : meet(horizontal_[line], from, corner)) ? line : -1;
}

// The line whose end lies nearest to a point, without those of the outline.
int BoxSearch::nearest(const Outline &outline, int side, bool secondEnd, POINT point) const
{
    const bool horizontal = is_horizontal(side);
    const std::span<const tagZOVLINE> lines = horizontal ? horizontal_ : vertical_;
    const int taken = outline.indices[side], opposite = outline.indices[(side + 2) % 4];
    int best = -1, bestDistance = 0;
    for (int i = 0; i < int(lines.size()); ++i) {
        const tagZOVLINE &line = lines[i];
        const int length = horizontal ? line.x2 - line.x1 : line.y2 - line.y1;
        if (i == taken || i == opposite || length < (horizontal ? shortest_.horizontal : shortest_.vertical))
            continue;
        const POINT end = end_of(line, secondEnd);
        const int dx = std::abs(end.x - point.x), dy = std::abs(end.y - point.y);
        const int distance = dx + dy + std::max(dx, dy);
        if (best < 0 || distance < bestDistance) {
            best = i;
            bestDistance = distance;
        }
    }
    return best;
}

// A line may run past the corner by a tenth of an inch, or half its length, and end before it by half as much.
bool BoxSearch::meet(const tagZOVLINE &horizontal, const tagZOVLINE &vertical, int corner) const
{
    const POINT h = end_of(horizontal, is_right(corner)), v = end_of(vertical, is_bottom(corner));
    const int pastX = is_right(corner) ? h.x - v.x : v.x - h.x, pastY = is_bottom(corner) ? v.y - h.y : h.y - v.y;
    const int a = std::min(xres_ / 5, horizontal.x2 - horizontal.x1),
              b = std::min(yres_ / 5, vertical.y2 - vertical.y1);
    return pastX >= -(a / 4) && pastX <= a / 2 && pastY >= -(b / 4) && pastY <= b / 2;
}

// ---- mending ----

// Closes a corner whose sides end within a quarter of their lengths of each other.
bool BoxSearch::mend_corner(int corner, Sides &box) const
{
    tagZOVLINE &horizontal = box[is_bottom(corner) ? Bottom : Top], &vertical = box[is_right(corner) ? Right : Left];
    const bool right = is_right(corner), bottom = is_bottom(corner);
    const POINT h = end_of(horizontal, right), v = end_of(vertical, bottom);
    const int farX = end_of(horizontal, !right).x, farY = end_of(vertical, !bottom).y;
    if (std::abs(v.x - h.x) >= (right ? v.x - farX : farX - v.x) / 4 ||
        std::abs(v.y - h.y) >= (bottom ? h.y - farY : farY - h.y) / 4)
        return false;
    (right ? horizontal.x2 : horizontal.x1) = v.x;
    (bottom ? vertical.y2 : vertical.y1) = h.y;
    return true;
}

// Joins the two pieces of a side when the gap is short or lines lie in it.
bool BoxSearch::join_side(int side, const tagZOVLINE &clockwise, const tagZOVLINE &anticlockwise,
                          tagZOVLINE &joined) const
{
    const bool clockwiseFirst = side == Top || side == Right, horizontal = is_horizontal(side);
    const tagZOVLINE &a = clockwiseFirst ? clockwise : anticlockwise, &b = clockwiseFirst ? anticlockwise : clockwise;
    const int gap = horizontal ? b.x1 - a.x2 : b.y1 - a.y2;
    const int offset = horizontal ? b.y1 - a.y2 : b.x1 - a.x2;
    const int length = horizontal ? b.x2 - a.x1 : b.y2 - a.y1;
    if (gap < 0 || offset > gap / 10)
        return false;
    if (gap > length / 4 && gap - covered(horizontal, end_of(a, true), end_of(b, false)) > length / 4)
        return false;
    const uint16_t thickness = clockwise.thickness;
    joined = {a.x1, a.y1, b.x2, b.y2, 0, thickness, 0};
    return true;
}

// Length of the lines that lie on a segment.
int BoxSearch::covered(bool horizontal, POINT from, POINT to) const
{
    const int tolerance = (horizontal ? yres_ : xres_) / 50;
    if (!horizontal) {
        from = swapped(from);
        to = swapped(to);
    }
    auto liesOn = [&](POINT point) {
        const int64_t y = int64_t(point.x - from.x) * (to.y - from.y) / (to.x - from.x) + from.y;
        return std::abs(y - point.y) <= tolerance;
    };
    int length = 0;
    for (const tagZOVLINE &line : horizontal ? horizontal_ : vertical_) {
        const POINT a = horizontal ? end_of(line, false) : swapped(end_of(line, false));
        const POINT b = horizontal ? end_of(line, true) : swapped(end_of(line, true));
        if (a.x >= from.x && b.x <= to.x && liesOn(a) && liesOn(b))
            length += b.x - a.x;
    }
    return length;
}

// Looks in the image for a side of at most half an inch between the ends of its neighbours.
bool BoxSearch::find_missing_side(int side, Sides &box) const
{
    const tagZOVLINE &top = box[Top], &right = box[Right], &bottom = box[Bottom], &left = box[Left];
    tagZOVLINE found{};
    POINT from, to;
    int length;
    if (side == Right) {
        length = bottom.y2 - top.y2;
        from = {top.x2 - top.thickness, top.y2};
        to = {bottom.x2 - bottom.thickness, bottom.y2};
        found = {top.x2, top.y2, bottom.x2, bottom.y2, 0, 0, 0};
    } else if (side == Bottom) {
        length = right.x2 - left.x2;
        from = {left.x2, left.y2 - left.thickness};
        to = {right.x2, right.y2 - right.thickness};
        found = {right.x2, right.y2, left.x2, left.y2, 0, 0, 0};
    } else {
        length = bottom.y1 - top.y1;
        from = {bottom.x1 + top.thickness, bottom.y1};
        to = {top.x1 + bottom.thickness, top.y1};
        found = {bottom.x1, bottom.y1, top.x1, top.y1, 0, 0, 0};
    }
    if (length > xres_ / 2 || !is_mostly_black(from, to))
        return false;
    found.thickness = top.thickness;
    box[side] = found;
    return true;
}

bool BoxSearch::is_mostly_black(POINT from, POINT to) const
{
    uint8_t *pixels = nullptr;
    int32_t count = 0;
    if (!ImgReadLine(bin_, image_->Or2Bn(from.x), image_->Or2Bn(from.y), image_->Or2Bn(to.x), image_->Or2Bn(to.y),
                     &pixels, &count))
        return false;
    const std::unique_ptr<uint8_t, int32_t (*)(const void *)> owned(
        pixels, [](const void *block) { return ZovMemFree(const_cast<void *>(block)); });
    return std::count_if(pixels, pixels + count, [](uint8_t pixel) { return pixel != 0; }) >= count / 2;
}
