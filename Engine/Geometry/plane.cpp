// Points, lines and sections of the plane. A point at infinity is the direction that parallel lines share, so that every
// two lines meet somewhere and no caller has to look out for parallels.

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <memory>
#include <new>

#include "geometry.h"

CTVector &CTVector::operator=(const CTPoint &point)
{
    x = point.x, y = point.y;
    return *this;
}

double CTVector::GetSkewTan() const { return y == 0 ? 0 : x / y; }

double CTVector::Normalize()
{
    const double length = Length(*this);
    if (length != 0)
        x /= length, y /= length;
    return length;
}

CTPoint &CTPoint::operator=(const tagPOINT &point)
{
    Init(point.x, point.y);
    return *this;
}

CTPoint &CTPoint::operator=(const CTVector &vector)
{
    Init(vector.x, vector.y);
    return *this;
}

double CTLine::Normalize()
{
    const double length = std::sqrt(a * a + b * b);
    if (length != 0)
        a /= length, b /= length, c /= length;
    return length;
}

CTPoint Intersection(const CTLine &l1, const CTLine &l2)
{
    const double d = Det(l1.a, l1.b, l2.a, l2.b);
    if (d == 0)
        return {1, -l1.b, l1.a};
    return {0, Det(l1.c, l1.b, l2.c, l2.b) / d, Det(l1.a, l1.c, l2.a, l2.c) / d};
}

CTLine Line(const CTPoint &p, const CTPoint &q)
{
    if (p.infinite)
        return {-p.y, p.x, -p.y * q.x + p.x * q.y};
    const double a = q.infinite ? -q.y : p.y - q.y, b = q.infinite ? q.x : q.x - p.x;
    return {a, b, a * p.x + b * p.y};
}

CTLine Line(const CTSection &s) { return Line(s.start, s.end); }

CTLine Line(const CTVector &direction, const CTPoint &p)
{
    if (p.infinite)
        return {-p.y, p.x, 0};
    return {-direction.y, direction.x, p.y * direction.x - p.x * direction.y};
}

CTSection Section(const CTPoint &p, const CTPoint &q) { return {p, q}; }

CTVector Difference(const CTPoint &p, const CTPoint &q)
{
    if (p.infinite)
        return {p.x, p.y};
    if (q.infinite)
        return {q.x, q.y};
    return {p.x - q.x, p.y - q.y};
}

double Distance(const CTPoint &p, const CTPoint &q)
{
    return p.infinite || q.infinite ? DBL_MAX : Distance(p.x, p.y, q.x, q.y);
}

double Distance(double x1, double y1, double x2, double y2) { return Length({x1 - x2, y1 - y2}); }

double Distance(const CTPoint &p, const CTLine &l)
{
    const double length = std::sqrt(l.a * l.a + l.b * l.b);
    return length == 0 ? 0 : (l.a * p.x + l.b * p.y - l.c) / length;
}

double Det(double a, double b, double c, double d) { return a * d - b * c; }
double Cross(const CTVector &u, const CTVector &v) { return u.x * v.y - u.y * v.x; }
double Length(const CTVector &v) { return std::sqrt(v.x * v.x + v.y * v.y); }

void VectorAngle(CTVector u, CTVector v, double *cosine, double *sine)
{
    u.Normalize();
    v.Normalize();
    *cosine = u.x * v.x + u.y * v.y;
    *sine = Cross(u, v);
}

int32_t SolveLinear(int32_t n, const double *a, const double *b, double *x)
{
    if (n < 1)
        return 0;
    const size_t size = size_t(n);
    const std::unique_ptr<double[]> matrix(new (std::nothrow) double[size * size]);
    if (!matrix)
        return 0;
    std::copy_n(a, size * size, matrix.get());
    std::copy_n(b, size, x);
    auto row = [&](size_t i) { return matrix.get() + i * size; };
    for (size_t k = 0; k < size; ++k) {
        size_t pivot = k;
        for (size_t i = k + 1; i < size; ++i)
            if (std::abs(row(i)[k]) > std::abs(row(pivot)[k]))
                pivot = i;
        if (pivot != k) {
            std::swap_ranges(row(k) + k, row(k) + size, row(pivot) + k);
            std::swap(x[k], x[pivot]);
        }
        const double head = row(k)[k];
        if (head == 0)
            return 0;
        for (size_t j = k; j < size; ++j)
            row(k)[j] /= head;
        x[k] /= head;
        for (size_t i = 0; i < size; ++i) {
            const double factor = row(i)[k];
            if (i == k || factor == 0)
                continue;
            for (size_t j = k; j < size; ++j)
                row(i)[j] -= factor * row(k)[j];
            x[i] -= factor * x[k];
        }
    }
    return 1;
}
