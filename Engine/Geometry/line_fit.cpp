// The line of smallest mean square distance. Only sums are kept: the spread of the points along a direction is a sine wave
// of twice its angle, and the line follows the direction of the largest spread.

#include <cmath>

#include "Geometry/angles.h"
#include "geometry.h"

void CLMSX::Init() { xx_ = x_ = xy_ = y_ = yy_ = 0, weight_ = 0, banded_ = 0; }

void CLMSX::Init(CTLine line, double halfWidth)
{
    Init();
    band_ = line;
    band_.Normalize();
    halfWidth_ = halfWidth;
    banded_ = 1;
}

void CLMSX::Init(double slope, double intercept, double halfWidth) { Init({-slope, 1, intercept}, halfWidth); }

int32_t CLMSX::weigh(double x, double y, int32_t weight)
{
    if (banded_) {
        const double distance = band_.a * x + band_.b * y - band_.c;
        if (distance < -halfWidth_ || distance > halfWidth_)
            return 0;
    }
    const double wx = weight * x, wy = weight * y;
    weight_ += weight;
    xx_ += wx * x, x_ += wx, xy_ += wx * y, y_ += wy, yy_ += wy * y;
    return 1;
}

int32_t CLMSX::Calc(CTLine &line, double &angle) const
{
    const double n = weight_;
    line = {0, 1, weight_ ? y_ / n : 0};
    angle = 0;
    if (weight_ < 2)
        return 0;
    const double xx = xx_ - x_ * x_ / n, yy = yy_ - y_ * y_ / n, xy = xy_ - x_ * y_ / n;
    constexpr double NO_SPREAD = 1e-10; // of the mean's square
    if (xx <= NO_SPREAD * x_ * x_ / n && yy <= NO_SPREAD * y_ * y_ / n)
        return 0;
    double twice = xx == yy ? PI / 2 : std::atan(2 * xy / (xx - yy));
    if (2 * xy * std::sin(twice) < (yy - xx) * std::cos(twice)) // the smallest spread, not the largest
        twice += PI;
    angle = twice / 2;
    const double sine = std::sin(angle), cosine = std::cos(angle);
    line = {-sine, cosine, (-sine * x_ + cosine * y_) / n};
    return 1;
}

int32_t CLMSX::Calc(CTLine &line) const
{
    double angle;
    return Calc(line, angle);
}

int32_t CLMSX::Calc(double &slope, double &intercept) const
{
    CTLine line;
    Calc(line);
    if (line.b == 0)
        return 0;
    slope = -line.a / line.b;
    intercept = line.c / line.b;
    return 1;
}

double CLMSX::Dispersion() const
{
    CTLine l;
    if (!Calc(l))
        return 0;
    return (l.a * l.a * xx_ + 2 * l.a * l.b * xy_ + l.b * l.b * yy_ - 2 * l.a * l.c * x_ - 2 * l.b * l.c * y_ +
            weight_ * l.c * l.c) /
           weight_;
}
