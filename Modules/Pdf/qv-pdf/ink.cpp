// SPDX-License-Identifier: GPL-2.0-or-later
// This file is part of qv-pdf, which may be passed on and changed under the GNU General Public License, version 2 or any
// later one. It comes without any warranty.
//
// The ground is the most frequent shade, so white letters on a dark bar have ink as well. Ink is at least half as far
// from it as the farthest pixel: soft edges stay outside.

#include "ink.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

namespace {

constexpr int LEAST_CONTRAST = 24;

int shade(const uint8_t *pixel) { return (77 * pixel[0] + 151 * pixel[1] + 28 * pixel[2]) >> 8; }

// The shade that most pixels have, give or take a few.
int ground(const std::vector<uint8_t> &shades)
{
    std::array<int, 32> counts{};
    for (const uint8_t value : shades)
        ++counts[value / 8];
    const int most = int(std::max_element(counts.begin(), counts.end()) - counts.begin());
    int sum = 0;
    for (const uint8_t value : shades)
        sum += value / 8 == most ? value : 0;
    return sum / counts[size_t(most)];
}

} // namespace

bool shrink_to_ink(const Pixels &page, Box &box)
{
    const Box area{std::clamp(box.left, 0, page.width), std::clamp(box.top, 0, page.height),
                   std::clamp(box.right, 0, page.width), std::clamp(box.bottom, 0, page.height)};
    const int width = area.right - area.left, height = area.bottom - area.top;
    if (width <= 0 || height <= 0)
        return false;
    static std::vector<uint8_t> shades;
    shades.resize(size_t(width) * size_t(height));
    auto to = shades.begin();
    for (int y = area.top; y < area.bottom; ++y) {
        const uint8_t *pixel = page.data + size_t(y) * page.stride + 3 * size_t(area.left);
        for (int x = 0; x < width; ++x, pixel += 3)
            *to++ = uint8_t(shade(pixel));
    }
    const int paper = ground(shades);
    int farthest = 0;
    for (const uint8_t value : shades)
        farthest = std::max(farthest, std::abs(value - paper));
    if (farthest < LEAST_CONTRAST)
        return false;

    Box ink{width, height, 0, 0};
    const uint8_t *value = shades.data();
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (2 * std::abs(*value++ - paper) < farthest)
                continue;
            ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1), y + 1};
        }
    }
    box = {area.left + ink.left, area.top + ink.top, area.left + ink.right, area.top + ink.bottom};
    return true;
}
