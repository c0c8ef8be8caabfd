#include "ImgProc/black_white/ink_blur.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace {

// Dots go on beyond the page's edge as they lie before it.
int mirrored(int position, int size)
{
    return std::clamp(position < 0 ? -1 - position : std::min(position, 2 * size - 1 - position), 0, size - 1);
}

// The weights are the same on both sides of the pixel itself.
template <class Line>
void sum_weighted(const std::vector<uint16_t> &weights, Line line, std::vector<uint16_t> &sums)
{
    const size_t middle = weights.size() / 2;
    const uint16_t *const itself = line(middle);
    for (size_t i = 0; i < sums.size(); ++i)
        sums[i] = uint16_t(weights[middle] * itself[i]);
    for (size_t k = 0; k < middle; ++k) {
        const uint16_t *const before = line(k), *const behind = line(2 * middle - k), weight = weights[k];
        for (size_t i = 0; i < sums.size(); ++i)
            sums[i] = uint16_t(sums[i] + weight * (before[i] + behind[i]));
    }
}

// A line that is blurred across is divided once, so that the sums of the next round fit. `read` gives the pixels of a line from
// one place to another.
template <uint16_t DIVISOR, class Read>
std::vector<uint8_t> blur_pixels(const BitmapView &page, const RECT &area, double spread, Read read)
{
    const std::vector<uint16_t> weights = bell(spread);
    const size_t taps = weights.size(), width = size_t(area.right - area.left);
    const int reach = int(taps / 2), left = area.left - reach, right = area.right + reach;
    const int first = std::max(left, 0), last = std::min(right, page.width);
    std::vector<uint8_t> result(width * size_t(area.bottom - area.top));
    std::vector<uint16_t> line(width + taps), sums(width);
    const auto at = [&](int x) -> uint16_t & { return line[size_t(x - left)]; };
    std::vector<std::vector<uint16_t>> across(taps); // the last lines, each blurred by itself
    for (int y = area.top - reach, count = 1; y < area.bottom + reach; ++y, ++count) {
        read(page.line(mirrored(y, page.height)), first, last, &at(first));
        for (int x = left; x < first; ++x)
            at(x) = at(mirrored(x, page.width));
        for (int x = last; x < right; ++x)
            at(x) = at(mirrored(x, page.width));
        sum_weighted(
            weights, [&](size_t k) { return line.data() + k; }, sums);
        for (uint16_t &sum : sums)
            sum /= DIVISOR;
        std::rotate(across.begin(), across.begin() + 1, across.end());
        across.back() = sums;
        if (count < int(taps))
            continue;
        sum_weighted(
            weights, [&](size_t k) { return across[k].data(); }, sums);
        uint8_t *const to = result.data() + size_t(count - int(taps)) * width;
        for (size_t i = 0; i < width; ++i)
            to[i] = uint8_t(sums[i] / 256);
    }
    return result;
}

using EightPixels = std::array<uint16_t, 8>;

constexpr std::array<EightPixels, 256> pixels_of_bytes()
{
    std::array<EightPixels, 256> table{};
    for (size_t byte = 0; byte < 256; ++byte)
        for (size_t bit = 0; bit < 8; ++bit)
            table[byte][bit] = byte >> (7 - bit) & 1;
    return table;
}

constexpr std::array<EightPixels, 256> PIXELS = pixels_of_bytes();

void read_bits(const uint8_t *line, int x, int end, uint16_t *pixels)
{
    while (x < end) {
        const int bit = x % 8, count = std::min(8 - bit, end - x);
        const EightPixels &eight = PIXELS[line[x / 8]];
        if (count == 8)
            std::copy_n(eight.data(), 8, pixels);
        else
            std::copy_n(eight.data() + bit, count, pixels);
        x += count;
        pixels += count;
    }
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
    return blur_pixels<2>(page, area, spread, read_bits);
}

std::vector<uint8_t> blur_grey(const BitmapView &page, const RECT &area, double spread)
{
    return blur_pixels<256>(page, area, spread, [](const uint8_t *line, int x, int end, uint16_t *pixels) {
        std::copy(line + x, line + end, pixels);
    });
}
