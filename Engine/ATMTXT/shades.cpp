// The ground of a line is what most pixels around it have. Where it differs from the paper, a rectangle grows around the line
// as long as some of that ground lies beyond its sides. It is a shade when paper lies close beyond them: light that falls off
// across a photographed page has no such ends. Only samples are looked at, so that a page of many shades costs next to nothing.
#include "ATMTXT/shades.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "ATMTXT/pixels.h"
#include "medians.h"
#include "rects.h"

namespace atm {

namespace {

constexpr int LEAST_DIFFERENCE = 9; // grey levels between the paper and the palest shade
constexpr int STEPS_PER_INCH = 100;

// Some of the pixels of a strip.
template <class Use>
void sample(const RECT &strip, Use use)
{
    constexpr int SAMPLES = 24;
    const int length = std::max(Width(strip), Height(strip)), step = std::max(length / SAMPLES, 1);
    const bool across = Width(strip) >= Height(strip);
    for (int i = step / 2; i < length; i += step)
        across ? use(strip.left + i, strip.top) : use(strip.left, strip.top + i);
}

// The strips that lie just beyond the sides of a rectangle, as left, top, right and bottom.
std::array<RECT, 4> sides(const RECT &r)
{
    return {{{r.left - 1, r.top, r.left, r.bottom},
             {r.left, r.top - 1, r.right, r.top},
             {r.right, r.top, r.right + 1, r.bottom},
             {r.left, r.bottom, r.right, r.bottom + 1}}};
}

class ShadeSearch {
public:
    ShadeSearch(CImage &image, const Page &page)
        : pixels_(image), all_(image.Bounds()), step_(std::max(page.resolution / STEPS_PER_INCH, 1)),
          wasWhitePrint_(image.GetInversion())
    {
    }

    std::vector<Shade> find(const std::vector<RECT> &lines)
    {
        if (!pixels_)
            return {};
        std::vector<int> grounds;
        for (const RECT &line : lines)
            grounds.push_back(ground_around(line));
        if (!grounds.empty())
            paper_ = wasWhitePrint_ ? median(grounds) : std::ranges::max(grounds);
        for (size_t i = 0; i < lines.size(); ++i) {
            const auto holds = [&](const Shade &shade) { return Contains(shade.rect, lines[i]); };
            if (paper_ - grounds[i] < LEAST_DIFFERENCE || std::any_of(shades_.begin(), shades_.end(), holds))
                continue;
            const RECT rect = grown(lines[i], grounds[i]);
            if (Empty(rect))
                continue;
            std::erase_if(shades_, [&](const Shade &part) { return Contains(Widened(rect, 2 * step_), part.rect); });
            shades_.push_back({rect, color_of(lines[i], grounds[i])});
        }
        std::erase_if(shades_, [&](const Shade &shade) { return is_light(shade.rect, lines); });
        for (Shade &shade : shades_) {
            int lighter = 0;
            for (size_t i = 0; i < lines.size(); ++i)
                lighter += Contains(shade.rect, lines[i]) ? lighter_pixels(lines[i], grounds[i]) : 0;
            shade.lightPrint = lighter > 0;
        }
        return std::move(shades_);
    }

private:
    template <class Use>
    void sample_around(const RECT &line, Use use) const
    {
        for (const RECT &side : sides(Widened(line, step_)))
            sample(Intersect(side, all_), use);
    }

    int ground_around(const RECT &line) const
    {
        std::vector<int> levels;
        sample_around(line, [&](int x, int y) { levels.push_back(pixels_.grey(x, y)); });
        return levels.empty() ? 0 : median(levels);
    }

    // Of the pixels that have the ground's level, as it were beside white paper.
    uint32_t color_of(const RECT &line, int ground) const
    {
        int red = 0, green = 0, blue = 0, count = 0;
        sample_around(line, [&](int x, int y) {
            if (std::abs(pixels_.grey(x, y) - ground) > reach(ground))
                return;
            const uint32_t color = pixels_.color(x, y);
            red += int(color >> 16);
            green += int(color >> 8 & 255);
            blue += int(color & 255);
            ++count;
        });
        const auto on_white = [&](int sum) { return uint32_t(std::min(255 * sum / std::max(count * paper_, 1), 255)); };
        return on_white(red) << 16 | on_white(green) << 8 | on_white(blue);
    }

    int reach(int ground) const { return (paper_ - ground) / 3; }

    // Whether it is paper in uneven light: its ground differs in itself about as much as it does from the lightest paper. That of a
    // printed panel is even. A few lines tell too little.
    bool is_light(const RECT &rect, const std::vector<RECT> &lines) const
    {
        constexpr size_t FEWEST_LINES = 5, ENDS_SHARE = 10; // those left out at both ends
        std::vector<int> levels;
        for (const RECT &line : lines) {
            if (!Contains(rect, line))
                continue;
            const int middle = (line.left + line.right) / 2;
            levels.push_back(ground_around({line.left, line.top, middle, line.bottom}));
            levels.push_back(ground_around({middle, line.top, line.right, line.bottom}));
        }
        if (levels.size() < 2 * FEWEST_LINES)
            return false;
        std::ranges::sort(levels);
        const size_t end = levels.size() / ENDS_SHARE;
        const int difference = paper_ - levels[levels.size() / 2],
                  spread = levels[levels.size() - 1 - end] - levels[end];
        return 2 * spread > difference;
    }

    // How many more of a line's pixels are lighter than its ground than darker.
    int lighter_pixels(const RECT &line, int ground) const
    {
        constexpr int ROWS = 5;
        int lighter = 0;
        for (int row = 1; row <= ROWS; ++row) {
            const int y = line.top + Height(line) * row / (ROWS + 1);
            for (int x = line.left; x < line.right; x += step_) {
                const int level = pixels_.grey(x, y);
                lighter += (level > ground + reach(ground)) - (level < ground - reach(ground));
            }
        }
        return lighter;
    }

    // Of a strip's pixels, those within these levels; per cent.
    int share(const RECT &strip, int darkest, int lightest) const
    {
        int in = 0, count = 0;
        sample(strip, [&](int x, int y) {
            const int level = pixels_.grey(x, y);
            in += level >= darkest && level <= lightest;
            ++count;
        });
        return count ? 100 * in / count : 0;
    }

    // Beyond a side, or beyond the ruling line there.
    bool goes_on(const RECT &rect, size_t side, int ground) const
    {
        constexpr int SOME = 20, RULE = 3; // per cent: letters and pictures on the shade reach to its sides, too; steps
        const auto has_ground = [&](const RECT &strip) {
            return share(Intersect(strip, all_), ground - reach(ground), ground + reach(ground)) >= SOME;
        };
        return has_ground(sides(rect)[side]) || has_ground(sides(Widened(rect, RULE * step_))[side]);
    }

    RECT grown(const RECT &line, int ground) const
    {
        constexpr int LEAST_WIDTH = 25; // steps
        RECT rect = Intersect(Widened(line, step_), all_);
        int32_t *const edges[] = {&rect.left, &rect.top, &rect.right, &rect.bottom};
        for (bool grows = true; grows;) {
            grows = false;
            for (size_t side = 0; side < 4; ++side) {
                while (goes_on(rect, side, ground)) {
                    *edges[side] += side < 2 ? -step_ : step_;
                    grows = true;
                }
            }
        }
        rect = Intersect(rect, all_);
        return Width(rect) > LEAST_WIDTH * step_ && lies_on_paper(rect, ground) ? rect : RECT{};
    }

    // Beyond one side may be something darker, such as a picture.
    bool lies_on_paper(const RECT &rect, int ground) const
    {
        constexpr int FEW = 5, HALF = 50, MOST = 70, DARKEST = 0, LIGHTEST = 255; // per cent; levels
        constexpr int NEAR = 2, FAR = 4;                                          // steps
        const int above = ground + 2 * reach(ground), below = ground - 2 * reach(ground);
        int onPaper = 0, besideDarker = 0, sharp = 0, soft = 0;
        const std::array<RECT, 4> near = sides(Widened(rect, NEAR * step_)), far = sides(Widened(rect, FAR * step_));
        for (size_t side = 0; side < far.size(); ++side) {
            RECT beyond = Intersect(far[side], all_);
            if (Empty(beyond))
                continue;
            if (share(beyond, below, above) >= MOST) // the next field of a form, behind a little paper
                beyond = Intersect(near[side], all_);
            ++(share(beyond, below, above) < FEW ? sharp : soft);
            if (share(beyond, above + 1, LIGHTEST) >= MOST)
                ++onPaper;
            else if (share(beyond, DARKEST, below - 1) < HALF || ++besideDarker > 1)
                return false;
        }
        return onPaper > 0 && sharp > 0 && sharp >= soft;
    }

    const Pixels pixels_;
    const RECT all_;
    const int step_;           // pixels
    const bool wasWhitePrint_; // its ground is the paper, and lighter is the margin around a slide
    int paper_ = 0;            // its level
    std::vector<Shade> shades_;
};

} // namespace

std::vector<Shade> find_shades(CImage &image, const Page &page)
{
    std::vector<RECT> lines;
    for (const Line &line : page.lines) {
        const RECT rect = page.box_of(line);
        const auto lies_below = [&rect](const Zone &zone) { return zone.graphic() && Contains(zone.rect, rect); };
        if (!Empty(rect) && std::none_of(page.zones.begin(), page.zones.end(), lies_below))
            lines.push_back(rect);
    }
    return ShadeSearch(image, page).find(lines);
}

} // namespace atm
