/* Small value classes: points and boxes in 16-bit coordinates, a histogram, and least-squares fits.
 *
 *   LINLSQ line;
 *   for (...) line.add(x, y, 1);
 *   double slope = line.m(), start = line.c(slope);
 *
 * Points of text and surfaces, with their lines and transforms, are in geometry.h.
 */
#ifndef VALUES_H
#define VALUES_H

#include "zovtypes.h"

#ifdef __cplusplus

#include <array>
#include <cstddef>
#include <vector>

/* ---- points ---- */

struct I2COORD {
    int16_t x = 0, y = 0;

    I2COORD() = default;
    I2COORD(int32_t x, int32_t y) : x(int16_t(x)), y(int16_t(y)) {}

    /* Coordinates wrap around at 16 bits. */
    I2COORD operator+(I2COORD other) const { return {x + other.x, y + other.y}; }
    I2COORD operator-(I2COORD other) const { return {x - other.x, y - other.y}; }
    I2COORD operator-() const { return {-x, -y}; }
    I2COORD &operator+=(I2COORD other) { return *this = *this + other; }
    I2COORD &operator-=(I2COORD other) { return *this = *this - other; }
    I2COORD &operator*=(int16_t factor) { return *this = {x * factor, y * factor}; }
    I2COORD &operator/=(int16_t divisor) { return *this = {x / divisor, y / divisor}; }
    bool operator==(I2COORD other) const { return x == other.x && y == other.y; }
    bool operator!=(I2COORD other) const { return !(*this == other); }

    int32_t dot(I2COORD other) const { return int32_t(int64_t(x) * other.x + int64_t(y) * other.y); }
    /* Positive when the other lies to the left of this one, y pointing up. */
    int32_t cross(I2COORD other) const { return int32_t(int64_t(y) * other.x - int64_t(other.y) * x); }
    QV_EXPORT int32_t length() const; /* rounded down */
};
static_assert(sizeof(I2COORD) == 4);

struct F4COORD {
    float x = 0, y = 0;

    F4COORD() = default;
    F4COORD(float x, float y) : x(x), y(y) {}
    F4COORD(I2COORD point) : x(point.x), y(point.y) {}

    F4COORD operator+(F4COORD other) const { return {x + other.x, y + other.y}; }
    F4COORD operator-(F4COORD other) const { return {x - other.x, y - other.y}; }
    F4COORD operator-() const { return {-x, -y}; }
    F4COORD operator*(float factor) const { return {x * factor, y * factor}; }
    F4COORD operator/(float divisor) const { return {x / divisor, y / divisor}; }
    F4COORD &operator+=(F4COORD other) { return *this = *this + other; }
    F4COORD &operator-=(F4COORD other) { return *this = *this - other; }
    F4COORD &operator*=(float factor) { return *this = *this * factor; }
    F4COORD &operator/=(float divisor) { return *this = *this / divisor; }
    bool operator==(F4COORD other) const { return x == other.x && y == other.y; }
    bool operator!=(F4COORD other) const { return !(*this == other); }

    float dot(F4COORD other) const { return x * other.x + y * other.y; }
    float cross(F4COORD other) const { return y * other.x - other.y * x; }
};

/* ---- boxes ---- */

/* Both corners belong to the box. The default box is none: joined with a point or box it gives that one. */
class QV_EXPORT I2BOX {
public:
    I2BOX() = default;
    explicit I2BOX(I2COORD point) : I2BOX(point, point) {}
    I2BOX(I2COORD corner, I2COORD opposite) : I2BOX(corner.x, corner.y, opposite.x, opposite.y) {}
    I2BOX(int32_t x1, int32_t y1, int32_t x2, int32_t y2); /* corners in any order */

    int16_t left() const { return left_; }
    int16_t top() const { return top_; }
    int16_t right() const { return right_; }
    int16_t bottom() const { return bottom_; }
    int32_t width() const { return right_ - left_; }
    int32_t height() const { return bottom_ - top_; }
    I2COORD top_left() const { return {left_, top_}; }
    I2COORD top_right() const { return {right_, top_}; }
    I2COORD bottom_left() const { return {left_, bottom_}; }
    I2COORD bottom_right() const { return {right_, bottom_}; }

    void set_left(int32_t x) { left_ = int16_t(x); }
    void set_top(int32_t y) { top_ = int16_t(y); }
    void set_right(int32_t x) { right_ = int16_t(x); }
    void set_bottom(int32_t y) { bottom_ = int16_t(y); }
    void outset(int32_t dx, int32_t dy);

    bool is_empty() const { return width() < 1 || height() < 1; }
    bool contains(I2COORD point) const { return contains(I2BOX(point)); }
    bool contains(const I2BOX &other) const;
    bool overlaps(const I2BOX &other) const; /* more than an edge */
    bool touches(const I2BOX &other) const;

    I2BOX &operator&=(const I2BOX &other);
    I2BOX &operator|=(const I2BOX &other);
    I2BOX &operator|=(I2COORD point) { return *this |= I2BOX(point); }
    bool operator==(const I2BOX &other) const
    {
        return top_left() == other.top_left() && bottom_right() == other.bottom_right();
    }
    bool operator!=(const I2BOX &other) const { return !(*this == other); }

private:
    int16_t left_ = 32767, top_ = 32767, right_ = -32767, bottom_ = -32767;
};

/* ---- histogram of whole numbers ---- */

class QV_EXPORT HISTOGRAM {
public:
    static constexpr int32_t NO_VALUE = -2147483647;

    /* Clears it. A range too large for the memory ends in the exception of global_log (baselib.h). */
    void set_min_max(int32_t lowest, int32_t highest);
    void clear();
    /* Values outside the range count at its ends. */
    void add(int32_t value, int32_t count);
    int32_t count(int32_t value) const;

    float mean() const;
    float sd() const; /* of the whole population */
    int32_t mode() const;                  /* the lowest of the most frequent values */
    int32_t next_mode(int32_t value) const; /* the next in falling order of frequency; never the lowest of the range */
    int32_t modian() const;                /* the peak beside the median */
    /* The values in order, from 0; between two of them in proportion. */
    float nth_item(float position) const;
    float median() const { return fractile(0.5f); }
    float fractile(float fraction) const;

private:
    size_t bin(int32_t value) const;
    double item(double position) const;

    int32_t min_ = 0, max_ = 0;
    int64_t total_ = 0;
    std::vector<int32_t> counts_ = {0};
};

/* ---- least-squares fits; weights are whole numbers ---- */

/* y = m x + c */
class QV_EXPORT LINLSQ {
public:
    void clear() { *this = LINLSQ(); }
    void add(double x, double y, int32_t weight);
    void remove(double x, double y) { add(x, y, -1); }
    int32_t count() const { return n_; }

    double m() const; /* 0 for a line that stands upright */
    double c(double m) const;
    double rms(double m, double c) const; /* distance of the points from the line, along y */
    double spearman() const;              /* correlation of x and y; 1 without points */

private:
    int32_t n_ = 0;
    double x_ = 0, y_ = 0, xx_ = 0, xy_ = 0, yy_ = 0;
};

/* z = a x + b y + c */
class QV_EXPORT PLANELSQ {
public:
    void clear() { *this = PLANELSQ(); }
    void add(double x, double y, double z, int32_t weight);
    void remove(double x, double y, double z) { add(x, y, z, -1); }

    double a() const; /* as b(), 0 when the points lie in one line */
    double b() const;
    double c(double a, double b) const;
    double rms(double a, double b, double c) const;

private:
    double solve(double along, double across, double alongSquares, double acrossSquares, double alongZ,
                 double acrossZ) const;

    int32_t n_ = 0;
    double x_ = 0, y_ = 0, z_ = 0, xx_ = 0, xy_ = 0, yy_ = 0, xz_ = 0, yz_ = 0, zz_ = 0;
};

/* Square roots of 0 to 1023, rounded down. */
extern QV_EXPORT const std::array<int8_t, 1024> sqrt_tab;

#endif
#endif
