// Texts in frames of their own that other text runs around, as word processors set them.
//
// Their lines stand level with those beside them, and both would be read as one.
#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

constexpr int NEAR = 10; // a tenth of an inch by which the sides of a frame may miss each other, as at round corners

const RuleLine *line_below(const Context &c, const RuleLine &top)
{
    const RuleLine *found = nullptr;
    for (const RuleLine &h : c.horizontalRules)
        if (h.y > top.y && h.x1 < top.x2 && h.x2 > top.x1 && (!found || h.y < found->y))
            found = &h;
    return found;
}

// Four lines with no others among them, close by or upright beside them: those of cells and fields go on or have neighbours, and
// cards and advertisements stand side by side.
bool is_frame_alone(const Context &c, const RECT &box)
{
    const int near = c.unit / NEAR;
    const RECT around = Widened(box, near);
    int sides = 0, others = 0;
    for (const RuleLine &h : c.horizontalRules)
        if (h.y > around.top && h.y < around.bottom && h.x1 < around.right && h.x2 > around.left)
            ++(Near(h.x1, box.left, near) && Near(h.x2, box.right, near) ? sides : others);
    for (const RuleLine &v : c.verticalRules)
        if (v.y1 < around.bottom && v.y2 > around.top) {
            const bool atEdge = Near(v.x, box.left, near) || Near(v.x, box.right, near);
            ++(atEdge && Near(v.y1, box.top, near) && Near(v.y2, box.bottom, near) ? sides : others);
        }
    return sides == 4 && !others;
}

// Lines end at one of its sides, and right above or below it they go on across it.
bool has_text_around(const Context &c, const RECT &box)
{
    constexpr int FEWEST = 2; // lines beside it
    constexpr int REACH = 3;  // heights of a word to the next whole line
    const int height = c.words.height();
    int inside = 0, left = 0, right = 0;
    bool crosses = false, goesOnFromLeft = false, goesOnFromRight = false;
    c.words.each_between(box.top - REACH * height, box.bottom + REACH * height, [&](const PageWord &word) {
        const RECT &r = word.rect;
        const int middle = (r.top + r.bottom) / 2;
        if (middle < box.top || middle > box.bottom) {
            if (Height(r) > 2 * height) // a title
                return true;
            goesOnFromLeft |= r.left < box.left - height && r.right > box.left + height;
            goesOnFromRight |= r.right > box.right + height && r.left < box.right - height;
        } else if (OverlapAcross(r, box)) {
            ++inside;
            crosses |= !Contains(box, r);
        } else {
            ++(r.right <= box.left ? left : right);
        }
        return true;
    });
    const bool onLeft = left >= FEWEST && !right && goesOnFromLeft;
    const bool onRight = right >= FEWEST && !left && goesOnFromRight;
    return inside && !crosses && (onLeft || onRight);
}

} // namespace

void FindTextBoxes(Context &c)
{
    constexpr int SIDES = 15; // a fifteenth of an inch around them: the frame may count as a word of its text
    std::vector<RECT> boxes;
    for (const RuleLine &top : c.horizontalRules)
        if (const RuleLine *bottom = line_below(c, top)) {
            const RECT box = {top.x1, top.y, top.x2, bottom->y};
            if (is_frame_alone(c, box) && has_text_around(c, box))
                boxes.push_back(Widened(box, c.unit / SIDES));
        }
    SetAreas(c, TEXT_BOXES, boxes);
}

} // namespace decomp
