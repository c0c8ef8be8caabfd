// The shades of a page between its pixels, or its black and white where it has none. Places are those of the black-and-white page.
#pragma once

#include <algorithm>
#include <cmath>

#include "print/zones.h"

namespace reading {

class PageShades {
public:
    explicit PageShades(const PageToRead &page)
        : page_(page), pixel_(page.shades.empty() ? 1 : page.shades.enlarged()),
          right_((page.shades.empty() ? page.bits.width() : page.shades.page().right) - 1),
          bottom_((page.shades.empty() ? page.bits.height() : page.shades.page().bottom) - 1)
    {
    }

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
    int samples(float length) const { return std::max(1, int(std::ceil(length / pixel_ - 0.25f))); }
    float pixel(int x, int y) const
    {
        x = std::clamp(x, 0, right_), y = std::clamp(y, 0, bottom_);
        return page_.shades.empty() ? (page_.bits.is_black(x, y) ? 0.0f : 255.0f) : float(page_.shades.line(y)[x]);
    }

    const PageToRead &page_;
    const float pixel_; // its size on the black-and-white page
    const int right_, bottom_;
};

} // namespace reading
