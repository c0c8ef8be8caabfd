// Points, boxes and least-squares fits.
#include "qvkit/values.h"

#include <algorithm>
#include <cmath>

namespace {

double root_of_mean(double sum, int32_t n) { return n > 0 && sum > 0 ? std::sqrt(sum / n) : 0; }

} // namespace

constinit const std::array<int8_t, 1024> sqrt_tab = [] {
    std::array<int8_t, 1024> roots{};
    for (int number = 0, root = 0; number < 1024; ++number) {
        root += (root + 1) * (root + 1) == number;
        roots[size_t(number)] = int8_t(root);
    }
    return roots;
}();

int32_t I2COORD::length() const { return int32_t(std::sqrt(double(x) * x + double(y) * y)); }

I2BOX::I2BOX(int32_t x1, int32_t y1, int32_t x2, int32_t y2)
    : left_(int16_t(std::min(x1, x2))), top_(int16_t(std::min(y1, y2))), right_(int16_t(std::max(x1, x2))),
      bottom_(int16_t(std::max(y1, y2)))
{
}

void I2BOX::outset(int32_t dx, int32_t dy)
{
    set_left(left_ - dx);
    set_top(top_ - dy);
    set_right(right_ + dx);
    set_bottom(bottom_ + dy);
}

bool I2BOX::contains(const I2BOX &other) const
{
    return left_ <= other.left_ && top_ <= other.top_ && right_ >= other.right_ && bottom_ >= other.bottom_;
}

bool I2BOX::overlaps(const I2BOX &other) const
{
    return left_ < other.right_ && top_ < other.bottom_ && right_ > other.left_ && bottom_ > other.top_;
}

bool I2BOX::touches(const I2BOX &other) const
{
    return left_ <= other.right_ && top_ <= other.bottom_ && right_ >= other.left_ && bottom_ >= other.top_;
}

I2BOX &I2BOX::operator&=(const I2BOX &other)
{
    left_ = std::max(left_, other.left_);
    top_ = std::max(top_, other.top_);
    right_ = std::min(right_, other.right_);
    bottom_ = std::min(bottom_, other.bottom_);
    return *this;
}

I2BOX &I2BOX::operator|=(const I2BOX &other)
{
    left_ = std::min(left_, other.left_);
    top_ = std::min(top_, other.top_);
    right_ = std::max(right_, other.right_);
    bottom_ = std::max(bottom_, other.bottom_);
    return *this;
}

void LINLSQ::add(double x, double y, int32_t weight)
{
    n_ += weight;
    x_ += weight * x;
    y_ += weight * y;
    xx_ += weight * x * x;
    xy_ += weight * x * y;
    yy_ += weight * y * y;
}

double LINLSQ::m() const
{
    const double spread = n_ > 1 ? xx_ - x_ * x_ / n_ : 0;
    return spread > 0 ? (xy_ - x_ * y_ / n_) / spread : 0;
}

double LINLSQ::c(double m) const { return n_ < 1 ? 0 : (y_ - m * x_) / n_; }

double LINLSQ::rms(double m, double c) const
{
    return root_of_mean(yy_ - 2 * m * xy_ - 2 * c * y_ + m * m * xx_ + 2 * m * c * x_ + n_ * c * c, n_);
}

double LINLSQ::spearman() const
{
    const double spreads = n_ > 1 ? (xx_ - x_ * x_ / n_) * (yy_ - y_ * y_ / n_) : 0;
    return spreads > 0 ? (xy_ - x_ * y_ / n_) / std::sqrt(spreads) : 1;
}

void PLANELSQ::add(double x, double y, double z, int32_t weight)
{
    n_ += weight;
    x_ += weight * x;
    y_ += weight * y;
    z_ += weight * z;
    xx_ += weight * x * x;
    xy_ += weight * x * y;
    yy_ += weight * y * y;
    xz_ += weight * x * z;
    yz_ += weight * y * z;
    zz_ += weight * z * z;
}

// The slope along one axis, from the sums of both.
double PLANELSQ::solve(double along, double across, double alongSquares, double acrossSquares, double alongZ,
                       double acrossZ) const
{
    if (n_ < 2)
        return 0;
    const double own = alongSquares - along * along / n_, other = acrossSquares - across * across / n_;
    const double mixed = xy_ - along * across / n_, divisor = own * other - mixed * mixed;
    const double ownZ = alongZ - along * z_ / n_, otherZ = acrossZ - across * z_ / n_;
    return divisor > 0 ? (ownZ * other - otherZ * mixed) / divisor : 0;
}

double PLANELSQ::a() const { return solve(x_, y_, xx_, yy_, xz_, yz_); }
double PLANELSQ::b() const { return solve(y_, x_, yy_, xx_, yz_, xz_); }
double PLANELSQ::c(double a, double b) const { return n_ < 1 ? 0 : (z_ - a * x_ - b * y_) / n_; }

double PLANELSQ::rms(double a, double b, double c) const
{
    const double squares = zz_ + a * a * xx_ + b * b * yy_ + n_ * c * c;
    const double products = a * b * xy_ + a * c * x_ + b * c * y_ - a * xz_ - b * yz_ - c * z_;
    return root_of_mean(squares + 2 * products, n_);
}
