// Letters and bar codes part a row of pixels many times. Shadows, holes and the edges of a sheet do so once or twice, and dust has
// next to no ink.
#include "ATMTXT/unread_print.h"

#include <algorithm>

#include "medians.h"
#include "rects.h"

namespace atm {

bool holds_print(const Pixels &black, const RECT &area, int inch)
{
    constexpr int LOWEST_SHARE = 14;            // of an inch: dashes below each other are a ruling line
    constexpr int LEAST_INK = 6, MOST_INK = 65; // per cent
    constexpr int FEWEST_STROKES = 6;           // in most rows, and half as many in an inch of them
    RECT ink{};
    int64_t count = 0;
    std::vector<int> strokes;
    for (int y = area.top; y < area.bottom; ++y) {
        int begun = 0, first = area.right, last = area.left;
        bool before = false;
        for (int x = area.left; x < area.right; ++x) {
            const bool now = black.grey(x, y) == 0;
            if (now) {
                first = std::min(first, x);
                last = x;
                ++count;
            }
            begun += now && !before;
            before = now;
        }
        if (!begun)
            continue;
        ink = Hull(ink, {first, y, last + 1, y + 1});
        strokes.push_back(begun);
    }
    const int usual = median(std::move(strokes));
    return LOWEST_SHARE * Height(ink) >= inch && 100 * count >= LEAST_INK * Area(ink) &&
           100 * count <= (MOST_INK + 1) * Area(ink) && usual >= FEWEST_STROKES &&
           2 * usual * inch >= FEWEST_STROKES * Width(ink);
}

} // namespace atm
