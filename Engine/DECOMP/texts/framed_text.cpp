// Text that comes so close to its frame that letters left the reduced page together with it. The block takes them back.
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "img.h"
#include "imgproc.h"

namespace decomp {

namespace {

struct Side {
    int32_t RECT::*edge;
    bool vertical; // the edge runs from top to bottom
    bool last;     // right or bottom
};
constexpr Side SIDES[] = {
    {&RECT::left, true, false}, {&RECT::right, true, true}, {&RECT::top, false, false}, {&RECT::bottom, false, true}};

// Looks at the strip between a frame and a block: how far the frame's stroke reaches in, when there is ink right behind
// it, else 0.
int stroke_before_ink(const Context &c, const RECT &strip, const Side &side)
{
    constexpr int STROKE = 3; // quarters of the side that are black; a slanting stroke ends where less than half is
    constexpr int BEHIND = 2; // pixels of the reduced page, in which letters and frame come together
    const int length = side.vertical ? Height(strip) : Width(strip);
    std::vector<uint16_t> ink(size_t(side.vertical ? Width(strip) : Height(strip)) + 1);
    if ((side.vertical ? ImageRowHist : ImageLineHist)(c.image, &strip, ink.data()) != ZOV_OK)
        return 0;
    ink.pop_back();
    if (side.last)
        std::reverse(ink.begin(), ink.end());
    const auto stroke = std::find_if(ink.begin(), ink.end(), [&](int count) { return 4 * count >= STROKE * length; });
    const auto end = std::find_if(stroke, ink.end(), [&](int count) { return 2 * count < length; });
    const auto near = end + std::min(ink.end() - end, ptrdiff_t(BEHIND * (side.vertical ? c.reduceX : c.reduceY)));
    return std::any_of(end, near, [](int count) { return count > 0; }) ? int(end - ink.begin()) : 0;
}

bool is_free(const Context &c, const RECT &strip)
{
    return std::none_of(c.blocks.begin(), c.blocks.begin() + c.blockCount,
                        [&](const Block &b) { return (IsTextLike(b) || IsPicture(b)) && Overlap(b.rect, strip); });
}

void grow(Context &c, RECT &text, const RECT &frame, const Side &side)
{
    constexpr int FARTHEST = 1; // inches
    RECT strip = text;
    const auto [from, to] =
        side.last ? std::pair(text.*side.edge, frame.*side.edge) : std::pair(frame.*side.edge, text.*side.edge);
    (side.vertical ? strip.left : strip.top) = from;
    (side.vertical ? strip.right : strip.bottom) = to;
    if (from >= to || to - from > FARTHEST * c.unit || !is_free(c, strip))
        return;
    if (const int stroke = stroke_before_ink(c, strip, side))
        text.*side.edge = frame.*side.edge + (side.last ? -stroke : stroke);
}

} // namespace

void GrowToFrames(Context &c)
{
    for (int k = 0; k < c.blockCount; ++k) {
        if (!IsLiveBox(c.blocks[k]))
            continue;
        stop_point();
        const RECT frame = Intersect(c.blocks[k].inner, c.image->Bounds());
        for (int i = 0; i < c.blockCount; ++i)
            if (Block &b = c.blocks[i]; IsTextLike(b) && Contains(frame, b.rect))
                for (const Side &side : SIDES)
                    grow(c, b.rect, frame, side);
    }
}

} // namespace decomp
