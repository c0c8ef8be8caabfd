#include "ATMTXT/drawings/drawn_pictures.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>

#include "rects.h"

namespace atm {

namespace {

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

bool DrawnPictures::is_drawn(const RECT &picture) const
{
    constexpr int STEPS_PER_INCH = 100;
    constexpr int LEAST_PAPER = 12, LEAST_COMMON = 80; // per cent
    constexpr int LEAST_EVEN = 85;                     // per cent: in black and white, photographs are dots
    if (!pixels_)
        return false;
    const Shades shades(pixels_, Intersect(picture, all_), std::max(resolution_ / STEPS_PER_INCH, 1));
    if (pixels_.black_and_white())
        return shades.even() > LEAST_EVEN;
    return shades.share(paper_) > LEAST_PAPER && shades.share_of_few() > LEAST_COMMON;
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
        run = std::abs(grey / SHADE - paper_) > 2 * NOISE ? run + 1 : 0;
    }
    return run >= least;
}

RECT DrawnPictures::with_pale_parts(RECT drawing) const
{
    if (!pixels_ || pixels_.black_and_white())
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
