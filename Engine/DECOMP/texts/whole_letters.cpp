// Edges of text that run through letters, as those do that come from the reduced page or from a cut between columns.
//
// Components are looked for in a strip along each edge. One that begins inside and ends soon after the edge is a letter,
// and the block takes all of it. So it does with a full stop behind its longest line.
#include <algorithm>

#include "DECOMP/texts/texts.h"
#include "img.h"
#include "qvkit/kernels.h"
#include "zonetable.h"

namespace decomp {

namespace {

struct Edge {
    int32_t RECT::*near, RECT::*far; // the block's edge is `far`; in its strip `near` lies inside the block
    int step;                        // outwards

    // The extent of a letter across the edge: letters are less wide than high.
    int least(int line) const
    {
        constexpr int WIDTH = 4, HEIGHT = 2; // a quarter of a line's height, half of it
        return line / (far == &RECT::left || far == &RECT::right ? WIDTH : HEIGHT);
    }
};
constexpr Edge EDGES[] = {{&RECT::right, &RECT::left, -1},
                          {&RECT::left, &RECT::right, 1},
                          {&RECT::bottom, &RECT::top, -1},
                          {&RECT::top, &RECT::bottom, 1}};

// How far letters reach over an edge of a block. What goes on for more than half a line is none, nor are the dashes of
// a frame, of which there would be more than letters.
int letters_beyond(const Context &c, const RECT &block, const Edge &edge, int line)
{
    constexpr int LARGEST = 2;    // heights of a line
    constexpr int SMALLEST = 4;   // a quarter of it: smaller marks are dust, or full stops
    constexpr int FULL_STOP = 14; // the part of it that one has at least
    struct Search {
        const Edge &edge;
        const int at, end, line;
        int reach, letters = 0;
        bool goesOn = false;          // a line to write on, beyond the strip
        std::vector<int> others = {}; // where what lies outside begins
        std::vector<RECT> stops = {}; // marks as small as they
    } search = {edge, block.*edge.far, block.*edge.far + edge.step * (line / 2), line, block.*edge.far};
    RECT strip = block;
    strip.*edge.near = search.at - edge.step * (line / 2);
    strip.*edge.far = search.at + edge.step * line;
    strip = Intersect(strip, c.image->Bounds());
    if (Empty(strip))
        return search.at;
    ImageSegmentation(
        c.image, &strip,
        [](const RECT *box, int32_t, int32_t, void *user) {
            Search &s = *static_cast<Search *>(user);
            const int near = box->*s.edge.near, far = box->*s.edge.far, step = s.edge.step;
            const bool cut = step * (s.at - near) > 0 && step * (far - s.at) > 0 && step * (s.end - far) > 0;
            const bool letter = std::abs(far - near) >= s.edge.least(s.line);
            s.goesOn |= step * (s.at - near) > 0 && step * (s.end - far) <= 0;
            if (cut && letter && std::max(Width(*box), Height(*box)) < LARGEST * s.line) {
                s.reach = step < 0 ? std::min(s.reach, far) : std::max(s.reach, far);
                ++s.letters;
            } else if (!letter && step * (near - s.at) >= 0 &&
                       SMALLEST * std::max(Width(*box), Height(*box)) > s.line) {
                s.others.push_back(near);
            } else if (s.edge.far == &RECT::right && near >= s.at &&
                       FULL_STOP * std::min(Width(*box), Height(*box)) >= s.line) {
                s.stops.push_back(*box);
            }
            return 1;
        },
        &search);
    const auto inReach = [&](int near) { return edge.step * (search.reach - near) > 0; };
    if (std::count_if(search.others.begin(), search.others.end(), inReach) >= search.letters)
        search.reach = search.at;
    int last = search.reach;
    for (const RECT &stop : search.stops) {
        const auto inRow = [&](const RECT &other) { return &other != &stop && OverlapDown(stop, other); };
        if (search.goesOn || std::ranges::any_of(search.stops, inRow)) // a line to write on
            return search.reach;
        if (stop.left < search.end)
            last = std::max(last, int(stop.right));
    }
    const auto isBefore = [&](int near) { return near >= search.reach && near < last; };
    return std::ranges::any_of(search.others, isBefore) ? search.reach : last;
}

} // namespace

void EndAtWholeLetters(Context &c)
{
    const int usual = UsualWordHeight(c);
    for (int i = 0; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        const bool drawn = b.table && b.gridded; // its sides are rules
        if (!b.active || !IsTextLike(b) || drawn)
            continue;
        for (const Edge &edge : EDGES) {
            RECT whole = b.rect;
            whole.*edge.far = letters_beyond(c, b.rect, edge, b.lineHeight ? b.lineHeight : usual);
            if (b.lineHeight > usual && SameRect(whole, b.rect)) // a headline, and the names of its authors below it
                whole.*edge.far = letters_beyond(c, b.rect, edge, usual);
            if (SameRect(whole, b.rect) || !HasRoomFor(c, i, whole))
                continue;
            if (b.table)
                b.table->Resize({whole.left - b.rect.left, whole.top - b.rect.top}, {Width(whole), Height(whole)});
            b.rect = whole;
        }
    }
}

} // namespace decomp
