#include "ATMTXT/drawings/drawn_pictures.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>

#include "rects.h"

namespace atm {

namespace {

constexpr int STEPS_PER_INCH = 100; // that a picture is looked at in
constexpr int LEAST_COMMON = 80;    // per cent in the most common shades
constexpr int SHADE = 4, NOISE = 2; // grey levels; shades on both sides that a scanner makes of one

// How often each shade occurs in a rectangle. Only samples are looked at.
class Shades {
public:
    Shades(const Pixels &pixels, const RECT &rect, int step)
    {
        for (int y = rect.top; y + 1 < rect.bottom; y += step) {
            for (int x = rect.left; x + 1 < rect.right; x += step) {
                const int grey = pixels.grey(x, y);
                ++counts_[size_t(grey / SHADE + NOISE)];
                ++count_;
                even_ += grey == pixels.grey(x + 1, y) && grey == pixels.grey(x, y + 1);
            }
        }
    }

    int most_common() const
    {
        int most = 0;
        for (int shade = 0; shade < COUNT; ++shade)
            most = around(shade) > around(most) ? shade : most;
        return most;
    }
    int share(int shade) const { return count_ ? 100 * around(shade) / count_ : 0; } // per cent
    int even() const { return count_ ? 100 * even_ / count_ : 0; } // pixels like their neighbours, per cent

    // Of the few most common ones, per cent.
    int share_of_few() const
    {
        constexpr int FEW = 4;
        Shades rest = *this;
        int share = 0;
        for (int i = 0; i < FEW; ++i) {
            const int most = rest.most_common();
            share += rest.share(most);
            std::fill_n(rest.counts_.begin() + most, 2 * NOISE + 1, 0);
        }
        return share;
    }

private:
    static constexpr int COUNT = 256 / SHADE;

    int around(int shade) const
    {
        return std::accumulate(counts_.begin() + shade, counts_.begin() + shade + 2 * NOISE + 1, 0);
    }

    std::array<int, COUNT + 2 * NOISE> counts_{};
    int count_ = 0, even_ = 0;
};

} // namespace

DrawnPictures::DrawnPictures(CImage &image, int resolution)
    : pixels_(image), all_(image.Bounds()), resolution_(resolution)
{
    constexpr int STEPS_PER_INCH = 25;
    if (pixels_)
        paper_ = Shades(pixels_, all_, std::max(resolution / STEPS_PER_INCH, 1)).most_common();
}

bool DrawnPictures::has_few_shades(const RECT &picture) const
{
    if (!pixels_)
        return false;
    const Shades shades(pixels_, Intersect(picture, all_), std::max(resolution_ / STEPS_PER_INCH, 1));
    return shades.share_of_few() > LEAST_COMMON || is_striped(picture);
}

// Each row has one shade, but for its ends.
bool DrawnPictures::is_striped(const RECT &picture) const
{
    constexpr int MOST_OFF = 16, LEAST = 90; // levels; per cent of the pixels
    const RECT r = Intersect(Widened(picture, -Width(picture) / 8, 0), all_);
    int64_t even = 0;
    for (int y = r.top; y < r.bottom; ++y) {
        int sum = 0;
        for (int x = r.left; x < r.right; ++x)
            sum += pixels_.grey(x, y);
        const int usual = sum / Width(r);
        for (int x = r.left; x < r.right; ++x)
            even += std::abs(pixels_.grey(x, y) - usual) <= MOST_OFF;
    }
    return 100 * even > LEAST * Area(r);
}

bool DrawnPictures::is_drawn(const RECT &picture) const
{
    constexpr int LEAST_PAPER = 12, MUCH_PAPER = 20; // per cent
    constexpr int LEAST_EVEN = 85;                   // per cent: in black and white, photographs are dots
    if (!pixels_)
        return false;
    const Shades shades(pixels_, Intersect(picture, all_), std::max(resolution_ / STEPS_PER_INCH, 1));
    if (pixels_.black_and_white())
        return shades.even() > LEAST_EVEN;
    const int paper = shades.share(paper_);
    return paper > MUCH_PAPER || (paper > LEAST_PAPER && shades.share_of_few() > LEAST_COMMON);
}

bool DrawnPictures::is_paper(int grey) const { return std::abs(grey / SHADE - paper_) <= 2 * NOISE; }

bool DrawnPictures::is_toned(const RECT &place) const
{
    constexpr int EVEN = 24, PALEST = 24; // levels; what shows through the paper is paler
    const RECT r = Intersect(place, all_);
    if (!have_tones() || Empty(r))
        return false;
    int darkest = 255, lightest = 0;
    for (const int y : {r.top, (r.top + r.bottom) / 2, r.bottom - 1}) {
        for (const int x : {r.left, (r.left + r.right) / 2, r.right - 1}) {
            const int grey = pixels_.grey(x, y);
            darkest = std::min(darkest, grey);
            lightest = std::max(lightest, grey);
            if (grey > SHADE * paper_ - PALEST || lightest - darkest > EVEN)
                return false;
        }
    }
    return true;
}

// How far they go on from a line of pixels. What goes on for longer is no small part of a drawing.
int DrawnPictures::cut_strokes_beside(const RECT &line, POINT step) const
{
    constexpr int LONGEST_SHARE = 2; // of an inch
    constexpr int PALEST = 48;       // levels below the paper
    const int darkest = SHADE * paper_ - PALEST;
    const auto is_stroke = [&](int x, int y) {
        return Contains(all_, {x, y, x + 1, y + 1}) && pixels_.grey(x, y) < darkest;
    };
    const auto is_cut = [&](const RECT &edge) {
        for (int y = edge.top; y < edge.bottom; ++y) {
            for (int x = edge.left; x < edge.right; ++x) {
                const int u = x + step.x, v = y + step.y;
                if (is_stroke(x, y) &&
                    (is_stroke(u, v) || is_stroke(u + step.y, v + step.x) || is_stroke(u - step.y, v - step.x)))
                    return true;
            }
        }
        return false;
    };
    for (int steps = 0; steps <= resolution_ / LONGEST_SHARE; ++steps) {
        const int x = steps * step.x, y = steps * step.y;
        if (!is_cut({line.left + x, line.top + y, line.right + x, line.bottom + y}))
            return steps;
    }
    return 0;
}

RECT DrawnPictures::with_cut_strokes(const RECT &drawing) const
{
    RECT all = Intersect(drawing, all_);
    if (!pixels_ || Empty(all))
        return drawing;
    all.left -= cut_strokes_beside({all.left, all.top, all.left + 1, all.bottom}, {-1, 0});
    all.right += cut_strokes_beside({all.right - 1, all.top, all.right, all.bottom}, {1, 0});
    all.top -= cut_strokes_beside({all.left, all.top, all.right, all.top + 1}, {0, -1});
    all.bottom += cut_strokes_beside({all.left, all.bottom - 1, all.right, all.bottom}, {0, 1});
    return all;
}

std::optional<int> DrawnPictures::mark_before(const RECT &name, int from) const
{
    constexpr int WIDEST = 5; // times the height of the name, with the white before it
    const int height = Height(name), top = std::max(name.top, 0), bottom = std::min(name.bottom, all_.bottom);
    const auto has_ink = [&](int x) {
        for (int y = top; y < bottom; ++y) {
            if (!is_paper(pixels_.grey(x, y)))
                return true;
        }
        return false;
    };
    // A photograph in black and white falls into pieces like marks, which go on above or below the name.
    const auto goes_on = [&](const RECT &area) {
        bool hasInk = !have_tones() && Contains(all_, area);
        for (int y = area.top; hasInk && y < area.bottom; ++y) {
            hasInk = false;
            for (int x = area.left; !hasInk && x < area.right; ++x)
                hasInk = !is_paper(pixels_.grey(x, y));
        }
        return hasInk;
    };
    int width = 0;
    for (int x = std::min(name.left - 2, all_.right - 1); pixels_ && x >= std::max(name.left - WIDEST * height, from);
         --x) {
        if (has_ink(x))
            ++width;
        else if (const int right = x + 1 + width; 2 * width > height)
            return goes_on({x + 1, top - height, right, top}) || goes_on({x + 1, bottom, right, bottom + height})
                       ? std::nullopt
                       : std::optional(pixels_.grey(x + width / 2, (top + bottom) / 2));
        else
            width = 0;
    }
    return std::nullopt;
}

bool DrawnPictures::are_of_legend(const std::vector<int> &marks) const
{
    constexpr int LEAST = 12; // levels
    const auto [darkest, lightest] = std::minmax_element(marks.begin(), marks.end());
    return marks.size() > 1 && (*lightest - *darkest > LEAST || is_paper(*darkest));
}

// Strokes of letters are thinner.
bool DrawnPictures::goes_on(const RECT &strip) const
{
    constexpr int LEAST_SHARE = 10; // of an inch
    const bool across = Width(strip) > Height(strip);
    const int length = std::max(Width(strip), Height(strip)), least = resolution_ / LEAST_SHARE;
    int run = 0;
    for (int i = 0; i < length && run < least; ++i) {
        const int grey = across ? pixels_.grey(strip.left + i, strip.top) : pixels_.grey(strip.left, strip.top + i);
        run = is_paper(grey) ? 0 : run + 1;
    }
    return run >= least;
}

RECT DrawnPictures::with_pale_parts(RECT drawing) const
{
    if (!have_tones())
        return drawing;
    drawing = Intersect(drawing, all_);
    for (bool grows = true; grows;) {
        const RECT before = drawing;
        while (drawing.left > 0 && goes_on({drawing.left - 1, drawing.top, drawing.left, drawing.bottom}))
            --drawing.left;
        while (drawing.top > 0 && goes_on({drawing.left, drawing.top - 1, drawing.right, drawing.top}))
            --drawing.top;
        while (drawing.right < all_.right && goes_on({drawing.right, drawing.top, drawing.right + 1, drawing.bottom}))
            ++drawing.right;
        while (drawing.bottom < all_.bottom &&
               goes_on({drawing.left, drawing.bottom, drawing.right, drawing.bottom + 1}))
            ++drawing.bottom;
        grows = !SameRect(before, drawing);
    }
    return drawing;
}

} // namespace atm
