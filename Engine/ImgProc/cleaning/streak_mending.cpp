// A streak dims what lies behind it by the same share in each line of pixels. That share is given back, so letters stay whole.
// Where nothing is left of them, both sides tell.
#include "ImgProc/cleaning/streak_mending.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "medians.h"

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

// What reaches one place across the streak, and what lies at its sides.
struct Light {
    int64_t own = 0, sides = 0;

    static Light at(const LineStrip &strip, int y, int x)
    {
        const uint8_t *const line = strip[y];
        return {2 * line[x], line[strip.left()] + line[strip.right()]};
    }
    Light &operator+=(const Light &more)
    {
        own += more.own, sides += more.sides;
        return *this;
    }
    int share() const { return int(std::min<int64_t>(100, 100 * own / std::max<int64_t>(1, sides))); } // percent
};

// Dust stirs, so that more light comes through here than there. Letters behind it tell nothing: they are darker than the most of
// the streak.
class LightAlong {
public:
    LightAlong(const LineStrip &strip, const Extent &extent, int x) : from_(extent.from)
    {
        constexpr int STIRS = 10; // percent of the light
        std::vector<int> shares;
        for (int y = extent.from; y < extent.to; ++y)
            if (strip.on_paper(y))
                shares.push_back(Light::at(strip, y, x).share());
        const int usual = median(shares);
        sums_.reserve(size_t(extent.to - extent.from + 1));
        sums_.emplace_back();
        for (int y = extent.from; y < extent.to; ++y) {
            sums_.push_back(sums_.back());
            if (const Light here = Light::at(strip, y, x); strip.on_paper(y) && std::abs(here.share() - usual) <= STIRS)
                sums_.back() += here;
        }
    }

    Light all() const { return sums_.back(); }
    // Within so many lines of pixels of one, or more where there is little paper.
    Light around(int y, int reach) const
    {
        const int at = y - from_, count = int(sums_.size()) - 1;
        for (;; reach *= 2) {
            const Light &first = sums_[size_t(std::max(0, at - reach))],
                        &last = sums_[size_t(std::min(count, at + reach))];
            const Light light = {last.own - first.own, last.sides - first.sides};
            if (reach >= count || light.sides * count > all().sides * reach)
                return light;
        }
    }

private:
    const int from_;
    std::vector<Light> sums_; // of all lines before
};

void mend_grey(LineStrip &strip, const Extent &extent)
{
    constexpr int DARKEST = 8; // times darker than paper; beyond that, noise is all there is
    constexpr int EVEN = 4;    // parts of an inch
    const int left = strip.left(), right = strip.right();
    for (int x = left + 1; x < right; ++x) {
        const LightAlong light(strip, extent, x);
        if (light.all().own >= light.all().sides)
            continue;
        for (int y = extent.from; y < extent.to; ++y) {
            const Light here = light.around(y, strip.dpi() / EVEN);
            uint8_t *const line = strip[y];
            line[x] = uint8_t(DARKEST * here.own < here.sides
                                  ? (line[left] * (right - x) + line[right] * (x - left)) / (right - left)
                                  : std::min<int64_t>(255, line[x] * here.sides / here.own));
        }
    }
}

// On a black-and-white page nothing is left of the letters. Each half of the streak goes on as its side does; but black on both
// sides that is higher than a stroke, along a streak wider than one, is two letters, or two strokes of one.
void mend_black(LineStrip &strip, const Extent &extent)
{
    constexpr int STROKES_PER_INCH = 50;
    int left = strip.right(), right = strip.left(); // the outermost places without dust
    for (int x = strip.left() + 1; x < strip.right(); ++x) {
        Light light;
        for (int y = extent.from; y < extent.to; ++y)
            if (strip.on_paper(y))
                light += Light::at(strip, y, x);
        if (50 * (light.sides - light.own) > light.sides) {
            left = std::min(left, x - 1);
            right = std::max(right, x + 1);
        }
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
