// The shades of a page around a letter, between its pixels, or its black and white where it has none. Places are those of the
// black-and-white page. White print on a dark ground comes as black on light.
#pragma once

#include <algorithm>
#include <cmath>

#include "print/zones.h"

namespace reading {

class PageShades {
public:
    PageShades(const PageToRead &page, const Box &letter)
        : page_(page), pixel_(page.shades.empty() ? 1 : page.shades.enlarged()),
          right_((page.shades.empty() ? page.bits.width() : page.shades.page().right) - 1),
          bottom_((page.shades.empty() ? page.bits.height() : page.shades.page().bottom) - 1)
    {
        measure(letter);
    }

    float paper() const { return paper_; } // on average
    float ink() const { return ink_; }

    float at(float x, float y) const
    {
        x = x / pixel_ - 0.5f, y = y / pixel_ - 0.5f;
        const int left = int(std::floor(x)), top = int(std::floor(y));
        const float right = x - float(left), below = y - float(top);
        return std::lerp(std::lerp(pixel(left, top), pixel(left + 1, top), right),
                         std::lerp(pixel(left, top + 1), pixel(left + 1, top + 1), right), below);
    }

    float mean(float left, float top, float width, float height) const
    {
        const int across = samples(width), down = samples(height);
        float sum = 0;
        for (int i = 0; i < down; ++i)
            for (int j = 0; j < across; ++j)
                sum += at(left + width * (float(j) + 0.5f) / float(across),
                          top + height * (float(i) + 0.5f) / float(down));
        return sum / float(across * down);
    }

private:
    void measure(const Box &letter)
    {
        constexpr int AROUND = 4; // pixels
        const Box area =
            common({letter.left - AROUND, letter.top - AROUND, letter.right + AROUND, letter.bottom + AROUND},
                   {0, 0, page_.bits.width(), page_.bits.height()});
        float sums[2]{}, counts[2]{}; // of paper and ink
        for (int y = area.top; y < area.bottom; ++y)
            for (int x = area.left; x < area.right; ++x) {
                const bool black = page_.bits.is_black(x, y);
                sums[black] += at(float(x) + 0.5f, float(y) + 0.5f);
                ++counts[black];
            }
        paper_ = sums[0] / std::max(1.f, counts[0]);
        ink_ = sums[1] / std::max(1.f, counts[1]);
        if (counts[0] > 0 && ink_ > paper_) {
            isWhitePrint_ = true;
            paper_ = WHITE - paper_;
            ink_ = WHITE - ink_;
        }
    }
    int samples(float length) const { return std::max(1, int(std::ceil(length / pixel_ - 0.25f))); }
    float pixel(int x, int y) const
    {
        x = std::clamp(x, 0, right_), y = std::clamp(y, 0, bottom_);
        if (page_.shades.empty())
            return page_.bits.is_black(x, y) ? 0 : WHITE;
        const float shade = page_.shades.line(y)[x];
        return isWhitePrint_ ? WHITE - shade : shade;
    }

    static constexpr float WHITE = 255;

    const PageToRead &page_;
    const float pixel_; // its size on the black-and-white page
    const int right_, bottom_;
    bool isWhitePrint_ = false;
    float paper_ = WHITE, ink_ = 0;
};

} // namespace reading
