#include "ImgProc/overprint/stamp_lines.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "medians.h"

namespace {

// How unevenly the rows of that direction are filled.
double sharpness(const std::vector<POINT> &ink, double degrees, int farthest)
{
    constexpr int ROW = 2; // pixels
    const double across = std::cos(degrees * std::numbers::pi / 180), down = std::sin(degrees * std::numbers::pi / 180);
    std::vector<int64_t> counts(size_t(2 * farthest / ROW + 1));
    for (const auto &[x, y] : ink)
        ++counts[size_t((y * across - x * down + farthest) / ROW)];
    double sum = 0;
    for (const int64_t count : counts)
        sum += double(count * count);
    return sum;
}

} // namespace

std::optional<double> slope_of_lines(const std::vector<POINT> &ink)
{
    constexpr int STEEPEST = 30, STEPS = 2; // degrees, and how many to each
    constexpr double LEAST = 1.8;           // times as sharp as at most slopes; rings have 1.3
    int farthest = 1;
    for (const auto &[x, y] : ink)
        farthest = std::max(farthest, std::abs(x) + std::abs(y) + 1);
    std::vector<double> all;
    double best = 0, slope = 0;
    for (int step = -STEEPEST * STEPS; step <= STEEPEST * STEPS; ++step) {
        const double degrees = double(step) / STEPS;
        all.push_back(sharpness(ink, degrees, farthest));
        if (all.back() > best)
            best = all.back(), slope = degrees;
    }
    return best > LEAST * median(std::move(all)) ? std::optional(slope) : std::nullopt;
}
