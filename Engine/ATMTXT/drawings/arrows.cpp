// Along a line its ink is as high as the line is thick. At the head it grows at once, and falls off evenly to the tip. A box that the
// arrow points to, or a line that crosses, is higher and has no slope.
#include "ATMTXT/drawings/arrows.h"

#include <algorithm>
#include <cstdlib>

#include "rects.h"

namespace atm {

namespace {

// The black-and-white page, with lines of both directions lying.
class Lines {
public:
    Lines(CImage &bits, bool standing) : bits_(bits), standing_(standing) {}

    bool ink(int along, int across) const
    {
        const POINT p = standing_ ? POINT{across, along} : POINT{along, across};
        return p.x >= 0 && p.y >= 0 && p.x < bits_.Width() && p.y < bits_.Height() && bits_.GetPixel(p.x, p.y);
    }

    // Of the ink at a place, up to a limit.
    int height(int along, int across, int most) const
    {
        int height = 0;
        for (const int step : {-1, 1}) {
            for (int at = across + (step > 0); height <= most && ink(along, at); at += step)
                ++height;
        }
        return height;
    }

private:
    CImage &bits_;
    const bool standing_;
};

// From the last part of the line outwards.
bool has_head(const Lines &lines, int end, int across, int step, int inch)
{
    constexpr int BEFORE_SHARE = 3, BEYOND_SHARE = 5, LOWEST_SHARE = 32, HIGHEST_SHARE = 6; // of an inch
    const int highest = inch / HIGHEST_SHARE;
    std::vector<int> heights;
    for (int i = -inch / BEFORE_SHARE; i <= inch / BEYOND_SHARE; ++i) {
        const int height = lines.height(end + i * step, across, highest);
        if (height == 0 || height > highest) // the box that it points to
            break;
        heights.push_back(height);
    }
    const auto top = std::max_element(heights.begin(), heights.end());
    if (top == heights.end() || LOWEST_SHARE * *top < inch)
        return false;
    const auto tip = std::find_if(top, heights.end(), [&](int height) { return 3 * height <= *top; });
    const bool falls = std::is_sorted(top, tip, [](int next, int before) { return next > before + 1; });
    return tip != heights.end() && falls && 2 * (tip - top) > *top && top - heights.begin() > *top / 2 &&
           3 * heights.front() < 2 * *top;
}

} // namespace

std::vector<POINT> find_arrow_heads(const CImage &image, CImage &bits, const std::vector<RECT> &rules)
{
    const BitmapLock lock(&bits);
    const int inch = image.Or2Bn(image.XRes());
    std::vector<POINT> heads;
    for (const RECT &rule : rules) {
        const bool standing = Height(rule) > Width(rule);
        const Lines lines(bits, standing);
        const int across = image.Or2Bn(standing ? rule.left + rule.right : rule.top + rule.bottom) / 2;
        for (const int step : {-1, 1}) {
            const int end = standing ? step < 0 ? rule.top : rule.bottom : step < 0 ? rule.left : rule.right;
            if (lock && has_head(lines, image.Or2Bn(end), across, step, inch))
                heads.push_back(standing ? POINT{rule.left, end} : POINT{end, rule.top});
        }
    }
    return heads;
}

} // namespace atm
