// The shades of a page around a letter, between its pixels, or its black and white where it has none. Places are those of the
// black-and-white page. White print on a dark ground comes as black on light.
#pragma once

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "lines/shades.h"

namespace reading {

class PageShades {
public:
    PageShades(const Bitmap &bits, const Shades &shades, const Box &letter)
        : bits_(bits), shades_(shades), pixel_(shades.empty() ? 1 : shades.enlarged()),
          right_((shades.empty() ? bits.width() : shades.page().right) - 1),
          bottom_((shades.empty() ? bits.height() : shades.page().bottom) - 1)
    {
        measure(letter);
    }

    float paper() const { return paper_; } // on average
    float ink() const { return ink_; }

    float at(float x, float y) const
    {
        const auto [left, next, right] = between(x, right_);
        const auto [top, bottom, below] = between(y, bottom_);
        return mix(mix(pixel(left, top), pixel(next, top), right), mix(pixel(left, bottom), pixel(next, bottom), right),
                   below);
    }

    // The means of the parts of a piece of the page, row by row.
    std::vector<float> parts(float left, float top, float width, float height, int columns, int rows) const
    {
        const int across = samples(width / float(columns)), down = samples(height / float(rows));
        const std::vector<Between> xs = places(left, width, columns * across, right_);
        const std::vector<Between> ys = places(top, height, rows * down, bottom_);
        const int first = xs.front().last, end = xs.back().next + 1;
        std::vector<float> sums(size_t(columns * rows)), upper, lower;
        int upperAt = -1, lowerAt = -1; // lines that they hold
        const auto fetch = [&](std::vector<float> &line, int &at, int y) {
            if (std::exchange(at, y) == y)
                return;
            line.clear();
            for (int x = first; x < end; ++x)
                line.push_back(pixel(x, y));
        };
        std::vector<float> line(size_t(end - first)); // between the two
        for (size_t i = 0; i < ys.size(); ++i) {
            if (lowerAt == ys[i].last) {
                std::swap(upper, lower);
                std::swap(upperAt, lowerAt);
            }
            fetch(upper, upperAt, ys[i].last);
            fetch(lower, lowerAt, ys[i].next);
            for (size_t x = 0; x < line.size(); ++x)
                line[x] = mix(upper[x], lower[x], ys[i].share);
            auto x = xs.begin();
            for (float *sum = &sums[i / size_t(down) * size_t(columns)]; x != xs.end(); ++sum)
                for (int j = 0; j < across; ++j, ++x)
                    *sum += mix(line[size_t(x->last - first)], line[size_t(x->next - first)], x->share);
        }
        for (float &sum : sums)
            sum /= float(across * down);
        return sums;
    }

private:
    void measure(const Box &letter)
    {
        constexpr int AROUND = 4; // pixels
        const Box area =
            common({letter.left - AROUND, letter.top - AROUND, letter.right + AROUND, letter.bottom + AROUND},
                   {0, 0, bits_.width(), bits_.height()});
        float sums[2]{}, counts[2]{}; // of paper and ink
        for (int y = area.top; y < area.bottom; ++y)
            for (int x = area.left; x < area.right; ++x) {
                const bool black = bits_.is_black(x, y);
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
    // Two neighbours, and how far behind the first one a place lies.
    struct Between {
        int last, next;
        float share;
    };
    Between between(float place, int end) const
    {
        place = place / pixel_ - 0.5f;
        const int last = int(std::floor(place));
        return {std::clamp(last, 0, end), std::clamp(last + 1, 0, end), place - float(last)};
    }
    std::vector<Between> places(float start, float length, int count, int end) const
    {
        std::vector<Between> all;
        for (int i = 0; i < count; ++i)
            all.push_back(between(start + length * (float(i) + 0.5f) / float(count), end));
        return all;
    }
    static float mix(float a, float b, float share) { return a + share * (b - a); }
    int samples(float length) const { return std::max(1, int(std::ceil(length / pixel_ - 0.25f))); }
    float pixel(int x, int y) const
    {
        if (shades_.empty())
            return bits_.is_black(x, y) ? 0 : WHITE;
        const float shade = shades_.line(y)[x];
        return isWhitePrint_ ? WHITE - shade : shade;
    }

    static constexpr float WHITE = 255;

    const Bitmap &bits_;
    const Shades &shades_;
    const float pixel_; // its size on the black-and-white page
    const int right_, bottom_;
    bool isWhitePrint_ = false;
    float paper_ = WHITE, ink_ = 0;
};

} // namespace reading
