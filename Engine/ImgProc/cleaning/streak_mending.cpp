// A streak dims what lies behind it by the same share in each line of pixels. That share is given back, so letters stay whole.
// Where nothing is left of them, both sides tell.
#include "ImgProc/cleaning/streak_mending.h"

#include <algorithm>

namespace {

struct Extent {
    int from, to;
};

// A streak that begins within the sheet does so anywhere in its first band.
Extent extent_of(const LineStrip &strip, const ScanLine &streak)
{
    constexpr int LIGHT = 3; // lines of pixels
    const auto goes_on = [&](int y, int step, int end) {
        int light = 0, last = y;
        for (; y != end && light < LIGHT; y += step)
            if (strip.on_paper(y)) {
                light = strip.is_dark(y) ? 0 : light + 1;
                last = light ? last : y;
            }
        return last;
    };
    return {streak.from > 0 ? goes_on(streak.from, -1, -1) : 0,
            streak.to < strip.length() ? goes_on(streak.to - 1, 1, strip.length()) + 1 : strip.length()};
}

// How much light comes through at one place across the streak.
struct Light {
    int64_t own = 0, sides = 0;

    Light(const LineStrip &strip, const Extent &extent, int x)
    {
        for (int y = extent.from; y < extent.to; ++y)
            if (strip.on_paper(y)) {
                const uint8_t *const line = strip[y];
                own += 2 * line[x];
                sides += line[strip.left()] + line[strip.right()];
            }
    }
};

void mend_grey(LineStrip &strip, const Extent &extent)
{
    constexpr int DARKEST = 8; // times darker than paper; beyond that, noise is all there is
    for (int x = strip.left() + 1; x < strip.right(); ++x) {
        const Light light(strip, extent, x);
        if (light.own >= light.sides)
            continue;
        const bool isOpaque = DARKEST * light.own < light.sides;
        for (int y = extent.from; y < extent.to; ++y) {
            uint8_t *const line = strip[y];
            const int left = strip.left(), right = strip.right();
            line[x] = uint8_t(isOpaque ? (line[left] * (right - x) + line[right] * (x - left)) / (right - left)
                                       : std::min<int64_t>(255, line[x] * light.sides / light.own));
        }
    }
}

// On a black-and-white page nothing is left of the letters. Each half of the streak goes on as its side does; but black on both
// sides that is higher than a stroke, along a streak wider than one, is two letters, or two strokes of one.
void mend_black(LineStrip &strip, const Extent &extent)
{
    constexpr int STROKES_PER_INCH = 50;
    int left = strip.right(), right = strip.left(); // the outermost places without dust
    for (int x = strip.left() + 1; x < strip.right(); ++x)
        if (const Light light(strip, extent, x); 50 * (light.sides - light.own) > light.sides) {
            left = std::min(left, x - 1);
            right = std::max(right, x + 1);
        }
    if (left > right)
        return;
    const int stroke = strip.dpi() / STROKES_PER_INCH, width = right - left - 1, middle = (left + right + 1) / 2;
    for (int y = extent.from, top = y; y < extent.to; top = y) {
        while (y < extent.to && !strip[y][left] && !strip[y][right])
            ++y;
        const bool crosses = y - top <= 2 * stroke || width <= stroke;
        for (; top < y; ++top)
            std::fill(strip[top] + left + 1, strip[top] + right, uint8_t(crosses ? 0 : 255));
        if (y == extent.to)
            break;
        uint8_t *const line = strip[y++];
        std::fill(line + left + 1, line + middle, line[left]);
        std::fill(line + middle, line + right, line[right]);
    }
}

} // namespace

void mend_streak(LineStrip &strip, const ScanLine &streak)
{
    const Extent extent = extent_of(strip, streak);
    (strip.is_grey() ? mend_grey : mend_black)(strip, extent);
    strip.write(extent.from, extent.to);
}
