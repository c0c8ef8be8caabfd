// A page's slope, split into the quarter turn that puts the page upright and the small slope that is left.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "zovtypes.h"

constexpr int SMALLEST_SLOPE = 8; // per mille; sheared pages that slope less stay as they are

struct Residual {
    int32_t rotation; // IMG_ROTATE
    int32_t x, y;     // x lines down over y pixels to the right; y >= |x|

    int per_mille() const { return int(1000 * int64_t(x) / y); }
    // About 30 degrees and more is no slope.
    bool too_steep() const { return 578 * int64_t(y) <= 1000 * std::abs(int64_t(x)); }
    bool below(int limit) const { return x == 0 || std::abs(1000 * int64_t(x)) < std::abs(int64_t(limit) * y); }
};

inline Residual split_slope(const POINT &slope)
{
    const int32_t x = std::max(slope.x, -INT32_MAX), y = std::max(slope.y, -INT32_MAX); // both can be negated
    if (y >= std::abs(int64_t(x)))
        return {IMG_ROTATE_NO, x, y};
    if (x >= std::abs(int64_t(y)))
        return {IMG_ROTATE_LEFT, -y, x};
    if (-int64_t(y) >= std::abs(int64_t(x)))
        return {IMG_ROTATE_DOWN, -x, -y};
    return {IMG_ROTATE_RIGHT, y, -x};
}

// The way back, for a slope per mille.
inline POINT slope_point(int32_t rotation, int32_t slope)
{
    slope = std::max(slope, -INT32_MAX); // can be negated
    switch (rotation) {
    case IMG_ROTATE_LEFT: return {1000, -slope};
    case IMG_ROTATE_DOWN: return {-slope, -1000};
    case IMG_ROTATE_RIGHT: return {-1000, slope};
    default: return {slope, 1000};
    }
}

// An angle in degrees as quarter turns to the left and the rest in radians, at most an eighth of a turn.
struct SplitAngle {
    int quarters; // 0 to 4
    double rest;

    explicit SplitAngle(double degrees)
    {
        constexpr double RADIAN = 3.1415926535 / 180;
        const double angle = degrees - 360 * (std::trunc(degrees / 360) - (degrees < 0));
        quarters = angle <= 45 ? 0 : angle <= 135 ? 1 : angle <= 225 ? 2 : angle <= 315 ? 3 : 4;
        rest = (angle - 90 * quarters) * RADIAN;
    }
};

// 211 for a point that is no slope or too steep to be one.
inline Residual checked_slope(const POINT &slope)
{
    const Residual residual = split_slope(slope);
    if (residual.y == 0 || residual.too_steep())
        throw ZOV_PARAMETER;
    return residual;
}
