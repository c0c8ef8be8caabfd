// What the measurements of this room share: directions, and numbers cut to whole ones without surprises.
#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdint>
#include <optional>

constexpr double PI = 3.14159265359; // so rounded everywhere, lest angles differ in their last digits
constexpr double DEGREE = PI / 180;

constexpr double NO_ANGLE = DBL_MAX;

constexpr double LENS = 1.2; // how long a camera's lens is, in longer sides of its picture

// Truncated towards zero; what is too large or no number becomes the nearest that fits, or 0.
inline int32_t whole(double value)
{
    return value == value ? int32_t(std::clamp(value, double(INT32_MIN), double(INT32_MAX))) : 0;
}

// A line has no beginning: its direction lies above -90 and up to 90 degrees.
inline double line_angle(double angle)
{
    while (angle > PI / 2)
        angle -= PI;
    while (angle <= -PI / 2)
        angle += PI;
    return angle;
}

// The mean direction of the items within `width` of a direction; all others lose their angle. Nothing when none is left.
template <class Items, class Angle>
std::optional<double> mean_angle_near(double direction, double width, Items &items, Angle angle)
{
    double sum = 0;
    int count = 0;
    for (auto &item : items) {
        if (item.*angle == NO_ANGLE)
            continue;
        const double off = line_angle(item.*angle - direction);
        if (std::abs(off) > width) {
            item.*angle = NO_ANGLE;
            continue;
        }
        sum += off, ++count;
    }
    if (!count)
        return std::nullopt;
    return line_angle(direction + sum / count);
}
