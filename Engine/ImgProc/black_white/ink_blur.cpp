#include "ImgProc/black_white/ink_blur.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// Dots go on beyond the page's edge as they lie before it.
int mirrored(int position, int size)
{
    return std::clamp(position < 0 ? -1 - position : std::min(position, 2 * size - 1 - position), 0, size - 1);
}

void add_weighted(const uint16_t *values, uint16_t weight, std::vector<uint16_t> &sums)
{
    for (size_t i = 0; i < sums.size(); ++i)
        sums[i] = uint16_t(sums[i] + weight * values[i]);
}

// A line that is blurred across is divided once, so that the sums of the next round fit.
template <uint16_t DIVISOR, class Pixel>
std::vector<uint8_t> blur_pixels(const BitmapView &page, const RECT &area, double spread, Pixel pixel)
{
    const std::vector<uint16_t> weights = bell(spread);
    const size_t taps = weights.size(), width = size_t(area.right - area.left);
    const int reach = int(taps / 2);
    std::vector<uint8_t> result(width * size_t(area.bottom - area.top));
    std::vector<uint16_t> line(width + taps), sums(width);
    std::vector<int> places;
    for (size_t i = 0; i < line.size(); ++i)
        places.push_back(mirrored(area.left - reach + int(i), page.width));
    std::vector<std::vector<uint16_t>> across(taps); // the last lines, each blurred by itself
    for (int y = area.top - reach, count = 1; y < area.bottom + reach; ++y, ++count) {
        const uint8_t *const from = page.line(mirrored(y, page.height));
        for (size_t i = 0; i < line.size(); ++i)
            line[i] = pixel(from, places[i]);
        std::fill(sums.begin(), sums.end(), 0);
        for (size_t k = 0; k < taps; ++k)
            add_weighted(line.data() + k, weights[k], sums);
        for (uint16_t &sum : sums)
            sum /= DIVISOR;
        std::rotate(across.begin(), across.begin() + 1, across.end());
        across.back() = sums;
        if (count < int(taps))
            continue;
        std::fill(sums.begin(), sums.end(), 0);
        for (size_t k = 0; k < taps; ++k)
            add_weighted(across[k].data(), weights[k], sums);
        uint8_t *const to = result.data() + size_t(count - int(taps)) * width;
        for (size_t i = 0; i < width; ++i)
            to[i] = uint8_t(sums[i] / 256);
    }
    return result;
}

} // namespace

// Neighbours without a weight are left out: all of them where a page claims thousands of dots in an inch.
std::vector<uint16_t> bell(double spread)
{
    constexpr double WIDEST = 256;
    spread = std::min(spread, WIDEST);
    const int reach = int(std::ceil(2.5 * spread));
    std::vector<double> shares;
    for (int i = -reach; i <= reach; ++i)
        shares.push_back(std::exp(-i * i / (2 * spread * spread)));
    const double sum = std::accumulate(shares.begin(), shares.end(), 0.0);
    std::vector<uint16_t> weights;
    for (const double share : shares)
        weights.push_back(uint16_t(std::lround(256 * share / sum)));
    weights[size_t(reach)] =
        uint16_t(weights[size_t(reach)] + 256 - std::accumulate(weights.begin(), weights.end(), 0));
    const auto first = std::find_if(weights.begin(), weights.end(), [](uint16_t weight) { return weight > 0; });
    return {first, weights.end() - (first - weights.begin())};
}

std::vector<uint8_t> blur(const BitmapView &page, const RECT &area, double spread)
{
    return blur_pixels<2>(page, area, spread,
                          [](const uint8_t *line, int x) { return line[x / 8] >> (7 - x % 8) & 1; });
}

std::vector<uint8_t> blur_grey(const BitmapView &page, const RECT &area, double spread)
{
    return blur_pixels<256>(page, area, spread, [](const uint8_t *line, int x) { return line[x]; });
}
