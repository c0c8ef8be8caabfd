// What the measurements of this room share: the value of pi that stored results were made with, and numbers cut to whole
// ones without surprises.
#pragma once

#include <algorithm>
#include <cstdint>

constexpr double PI = 3.14159265359;
constexpr double DEGREE = PI / 180;

// Truncated towards zero; what is too large or no number becomes the nearest that fits, or 0.
inline int32_t whole(double value)
{
    return value == value ? int32_t(std::clamp(value, double(INT32_MIN), double(INT32_MAX))) : 0;
}
