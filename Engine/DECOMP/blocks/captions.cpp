// Captions above and below pictures.
#include "DECOMP/blocks/pipeline.h"

namespace decomp {

namespace {

// Takes everything that touches the area `reach` around block i, which grows with it. False when that runs into column
// text or out of bounds.
template <class InBounds>
bool take_touching(Context &c, int i, RECT &reach, InBounds inBounds)
{
    for (int k = 0; k < c.blockCount; ++k)
        c.blocks[k].prev = c.blocks[k].active;
    c.blocks[i].prev = 0;
    c.blocks[i].next = -1;
    int last = i;
    for (int k = 0; k < c.blockCount; ++k) {
        Block &b = c.blocks[k];
        if (!b.prev || !Overlap(b.rect, reach))
            continue;
        if (b.type == COLUMN)
            return false;
        b.prev = 0;
        b.next = -1;
        c.blocks[last].next = k;
        last = k;
        if (!Contains(reach, b.rect)) {
            reach = Bounds(reach, b.rect);
            if (!inBounds(reach))
                return false;
            k = -1;
        }
    }
    return inBounds(reach);
}

int make_caption(Context &c, int i, const RECT &reach, bool inPlace)
{
    const RECT chain = ChainUnion(c, i);
    c.blocks[i].rect = inPlace ? reach : chain;
    return i;
}

} // namespace

int CaptionBelow(Context &c, int x0, int x1, int y0, int y1, int maxHeight, bool inPlace)
{
    const int i = BelowRect(c, {x0, y0, x1, y1}), d = c.unit / 6;
    if (!IsWorking(c, i) || c.blocks[i].type == COLUMN)
        return -1;
    const auto fits = [&](const RECT &r) {
        return r.left >= x0 - d && r.right <= x1 + d && r.top >= y0 && r.top <= y1 + d && Height(r) <= maxHeight;
    };
    const RECT b = c.blocks[i].rect;
    if (!fits(b) || b.bottom < y1 + c.unit / 30)
        return -1;
    RECT reach = {std::min(x0, b.left), y1 + 2, std::max(x1, b.right), b.bottom};
    const auto inBounds = [&](const RECT &r) { return fits(r) && Height(r) >= c.unit / 30; };
    return take_touching(c, i, reach, inBounds) ? make_caption(c, i, reach, inPlace) : -1;
}

int CaptionAbove(Context &c, int x0, int x1, int y0, int y1, int maxHeight, bool inPlace)
{
    const int i = AboveRect(c, {x0, y0, x1, y1}), d = c.unit / 6;
    if (!IsWorking(c, i) || c.blocks[i].type == COLUMN)
        return -1;
    const auto fits = [&](const RECT &r) {
        return r.left >= x0 - d && r.right <= x1 + d && r.bottom >= y0 - d && r.bottom <= y1 && Height(r) <= maxHeight;
    };
    const RECT b = c.blocks[i].rect;
    if (!fits(b) || b.top > y0 - c.unit / 30)
        return -1;
    RECT reach = {std::min(x0, b.left), b.top, std::max(x1, b.right), y0 - 2};
    const auto inBounds = [&](const RECT &r) { return fits(r) && Height(r) >= c.unit / 30; };
    return take_touching(c, i, reach, inBounds) ? make_caption(c, i, reach, inPlace) : -1;
}

namespace {

bool is_large_picture(const Context &c, const Block &b)
{
    return IsLivePicture(b) && Area(b.rect) > 2 * int64_t(c.unit) * c.unit;
}

void mark_caption(Context &c, int i)
{
    c.blocks[i].inner = c.blocks[i].rect; // as it was found
    c.blocks[i].type = CAPTION;
}

// A caption under (else over) the picture, while what lies on the picture itself is out of the way.
int find_caption(Context &c, int picture)
{
    const RECT r = c.blocks[picture].rect;
    const int edge = c.unit / 10;
    std::vector<int> hidden;
    for (int k = 0; k < c.blockCount; ++k)
        if (k != picture && IsLive(c.blocks[k]) &&
            Overlap(c.blocks[k].rect, {r.left, r.top + edge, r.right, r.bottom - edge})) {
            c.blocks[k].active = REMOVED;
            hidden.push_back(k);
        }
    int caption = CaptionBelow(c, r.left, r.right, r.bottom - edge, r.bottom, c.unit, false);
    if (caption < 0)
        caption = CaptionAbove(c, r.left, r.right, r.top, r.top + edge, c.unit, false);
    for (int k : hidden)
        c.blocks[k].active = LIVE;
    return caption;
}

} // namespace

void FindCaptions(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        if (!is_large_picture(c, c.blocks[i]))
            continue;
        const RECT picture = c.blocks[i].rect;
        const int k = find_caption(c, i);
        if (k < 0 || Width(c.blocks[k].rect) <= Width(picture) / 4)
            continue;
        mark_caption(c, k);
        const int left = FreeSpanLeft(c, k), right = FreeSpanRight(c, k);
        RECT &r = c.blocks[k].rect;
        r.left = std::min(r.left, std::max(picture.left, left));
        r.right = std::max(r.right, std::min(picture.right, right));
        MoveToLeading(c, k);
    }
}

void FindCaptionsAgain(Context &c)
{
    for (int i = 0; i < c.firstWorking; ++i) {
        const Block &picture = c.blocks[i];
        if (!is_large_picture(c, picture))
            continue;
        const RECT p = picture.rect;
        const RECT probe = {p.left + c.unit / 5, p.top, p.right - c.unit / 5, p.bottom};
        const int below = NearestBelowByTop(c, probe), above = NearestAboveByBottom(c, probe);
        if ((below >= 0 && c.blocks[below].type == CAPTION) || (above >= 0 && c.blocks[above].type == CAPTION))
            continue;
        const auto distance = [&](int k, int gap) {
            if (!IsWorking(c, k))
                return FAR;
            const Block &b = c.blocks[k];
            const bool fits = b.rect.left >= p.left - c.unit / 8 && b.rect.right <= p.right + c.unit / 8 &&
                              Height(b.rect) <= c.unit / 2 && gap >= 0 && gap < c.unit / 6 &&
                              (LeftAligned(c, b, picture) || Centred(c, b, picture));
            return fits ? gap : FAR;
        };
        const int toBelow = distance(below, below < 0 ? 0 : c.blocks[below].rect.top - p.bottom);
        const int toAbove = distance(above, above < 0 ? 0 : p.top - c.blocks[above].rect.bottom);
        const int k = toBelow <= toAbove ? below : above;
        if (std::min(toBelow, toAbove) != FAR && Width(c.blocks[k].rect) > Width(p) / 4) {
            mark_caption(c, k);
            MoveToLeading(c, k);
        }
    }
}

} // namespace decomp
