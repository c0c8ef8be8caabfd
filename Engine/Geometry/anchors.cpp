// The exact transform through up to four anchor pairs.
//
// One pair is a shift, two a similarity, three an affine map, four a projective one. An object direction with a finite
// image point says where parallel lines meet; together with fewer points it determines a projective map as well, as the
// product of a rotation and a pure perspective, or through the condition that the map keeps its scale at the fixed point.

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <utility>

#include "geometry.h"

namespace {

CTVector unit(CTVector v)
{
    v.Normalize();
    return v;
}

CTPoint direction(const CTVector &v) { return {1, v.x, v.y}; }
CTVector sum(const CTVector &a, const CTVector &b) { return {a.x + b.x, a.y + b.y}; }
CTVector scaled(const CTVector &v, double s) { return {v.x * s, v.y * s}; }
CTPoint moved(const CTPoint &p, const CTVector &v) { return {0, p.x + v.x, p.y + v.y}; }
bool coincide(const CTPoint &p, const CTPoint &q)
{
    const CTVector d = Difference(p, q);
    return d.x == 0 && d.y == 0;
}

} // namespace

void CTransform::SetEqu(CTPoint xy, CTPoint uv, double *rowU, double *rhsU, double *rowV, double *rhsV)
{
    const double x = xy.x, y = xy.y, u = uv.x, v = uv.y;
    auto put = [](double *row, std::initializer_list<double> values) { std::copy(values.begin(), values.end(), row); };
    const double one = xy.infinite ? 0 : 1;
    if (!uv.infinite) {
        put(rowU, {one, x, y, 0, 0, 0, -u * x, -u * y});
        put(rowV, {0, 0, 0, one, x, y, -v * x, -v * y});
        *rhsU = one * u, *rhsV = one * v;
    } else {
        put(rowU, {one * v, v * x, v * y, -one * u, -u * x, -u * y, 0, 0});
        put(rowV, {0, 0, 0, 0, 0, 0, x, y});
        *rhsU = 0, *rhsV = -one;
    }
}

void CTransform::SetEqu(CTPoint xy, CTPoint uv, CTVector dxy, CTVector duv, double *rowU, double *rhsU, double *rowV,
                        double *rhsV)
{
    auto equation = [&](double *row, int first, double value, double slope) {
        std::fill_n(row, 8, 0);
        row[first + 1] = dxy.x, row[first + 2] = dxy.y;
        row[6] = -(value * dxy.x + slope * xy.x), row[7] = -(value * dxy.y + slope * xy.y);
    };
    equation(rowU, 0, uv.x, duv.x);
    equation(rowV, 3, uv.y, duv.y);
    *rhsU = duv.x, *rhsV = duv.y;
}

// The pairs in use, four of them or three with a derivative at the third.
int32_t CTransform::solvePairs(const CTVector *dxy, const CTVector *duv)
{
    double rows[8][8], values[8];
    for (int i = 0; i < anchorCount; ++i)
        SetEqu(xyAnchors[i], uvAnchors[i], rows[i], &values[i], rows[i + 4], &values[i + 4]);
    if (anchorCount == 3)
        SetEqu(xyAnchors[2], uvAnchors[2], *dxy, *duv, rows[3], &values[3], rows[7], &values[7]);
    CTMap map;
    if (!SolveLinear(8, rows[0], values, &map.a0))
        return 0;
    forward = map;
    return Inverse();
}

int32_t CTransform::SetAnchorCoords()
{
    switch (anchorCount) {
    case 0: return SetAnchorCoords0();
    case 1: return SetAnchorCoords1();
    case 2: return SetAnchorCoords2();
    case 3: return SetAnchorCoords3();
    case 4: return SetAnchorCoords4();
    default: return 0;
    }
}

int32_t CTransform::SetAnchorCoords0()
{
    Init();
    return 1;
}

int32_t CTransform::SetAnchorCoords1()
{
    anchorCount = 1;
    forward = {uvAnchors[0].x - xyAnchors[0].x, 1, 0, uvAnchors[0].y - xyAnchors[0].y, 0, 1, 0, 0};
    return Inverse();
}

void CTransform::swapPairs(int32_t i, int32_t j)
{
    std::swap(xyAnchors[i], xyAnchors[j]);
    std::swap(uvAnchors[i], uvAnchors[j]);
}

int32_t CTransform::SetAnchorCoords2()
{
    if (xyAnchors[1].infinite)
        swapPairs(0, 1);
    if (xyAnchors[1].infinite)
        return 0;
    if (xyAnchors[0].infinite)
        return SetAnchorCoords2v();
    if (coincide(xyAnchors[0], xyAnchors[1]) || coincide(uvAnchors[0], uvAnchors[1]))
        return SetAnchorCoords1();
    anchorCount = 2;
    double rows[4][4], values[4], solution[4];
    for (int i = 0; i < 2; ++i) {
        const CTPoint &xy = xyAnchors[i], &uv = uvAnchors[i];
        const double u[4] = {1, xy.x, xy.y, 0}, v[4] = {0, xy.y, -xy.x, 1};
        std::copy_n(u, 4, rows[i]), std::copy_n(v, 4, rows[i + 2]);
        values[i] = uv.x, values[i + 2] = uv.y;
    }
    if (!SolveLinear(4, rows[0], values, solution))
        return 0;
    const auto [a0, a1, a2, b0] = solution;
    forward = {a0, a1, a2, b0, -a2, a1, 0, 0};
    return Inverse();
}

// A direction with its vanishing point, and a point.
int32_t CTransform::SetAnchorCoords2v()
{
    const CTPoint &from = xyAnchors[1], &to = uvAnchors[1], &vanishing = uvAnchors[0];
    CTransform shift, turn, perspective;
    const CTVector way = Difference(to, from);
    shift.Shift(way.x, way.y);
    double cosine, sine;
    VectorAngle({xyAnchors[0].x, xyAnchors[0].y}, Difference(vanishing, to), &cosine, &sine);
    turn.Rot2D(cosine, sine, to);
    if (!perspective.Proj(vanishing, to))
        return 0;
    anchorCount = 2;
    Attach(perspective * turn * shift);
    return 1;
}

int32_t CTransform::SetAnchorCoords3()
{
    anchorCount = 3;
    for (int i = 0; i < 2; ++i) // directions first
        for (int j = i + 1; j < 3 && !xyAnchors[i].infinite; ++j)
            if (xyAnchors[j].infinite)
                swapPairs(i, j);
    if (xyAnchors[2].infinite)
        return 0;
    if (xyAnchors[1].infinite)
        return SetAnchorCoords3v2();
    if (xyAnchors[0].infinite)
        return SetAnchorCoords3v1();
    double rows[3][3], u[3], v[3];
    for (int i = 0; i < 3; ++i) {
        rows[i][0] = 1, rows[i][1] = xyAnchors[i].x, rows[i][2] = xyAnchors[i].y;
        u[i] = uvAnchors[i].x, v[i] = uvAnchors[i].y;
    }
    CTMap map;
    if (!SolveLinear(3, rows[0], u, &map.a0) || !SolveLinear(3, rows[0], v, &map.b0))
        return 0;
    forward = map;
    return Inverse();
}

// One direction and two points.
int32_t CTransform::SetAnchorCoords3v1()
{
    const CTPoint *xy = xyAnchors, *uv = uvAnchors;
    CTransform rest;
    if (uv[0].infinite) {
        const double scale = Distance(uv[2], uv[1]) / Distance(xy[2], xy[1]);
        rest = *this;
        rest.xyAnchors[0] = moved(xy[1], unit({xy[0].x, xy[0].y}));
        rest.uvAnchors[0] = uv[1].infinite ? uv[1] : moved(uv[1], scaled(unit({uv[0].x, uv[0].y}), scale));
        if (!rest.SetAnchorCoords3())
            return 0;
        Attach(rest);
        return 1;
    }
    CTransform perspective;
    const CTPoint middle = {0, (xy[1].x + xy[2].x) / 2, (xy[1].y + xy[2].y) / 2};
    perspective.xyAnchors[0] = xy[0], perspective.uvAnchors[0] = uv[0];
    perspective.xyAnchors[1] = perspective.uvAnchors[1] = middle;
    if (!perspective.SetAnchorCoords2v())
        return 0;
    rest.xyAnchors[0] = rest.uvAnchors[0] = uv[0];
    for (int i = 1; i < 3; ++i) {
        perspective.XY2UV(&xy[i], &rest.xyAnchors[i]);
        rest.uvAnchors[i] = uv[i];
    }
    if (!rest.SetAnchorCoords3())
        return 0;
    Attach(rest * perspective);
    return 1;
}

// Two directions and a point.
int32_t CTransform::SetAnchorCoords3v2()
{
    anchorCount = 3;
    const CTVector a = unit(Difference(xyAnchors[0], xyAnchors[2])), b = unit(Difference(xyAnchors[1], xyAnchors[2]));
    const CTVector a2 = unit(Difference(uvAnchors[0], uvAnchors[2]));
    CTVector b2 = unit(Difference(uvAnchors[1], uvAnchors[2]));
    if (Cross(a2, b2) * Cross(a, b) < 0)
        b2 = scaled(b2, -1);
    const double length = Length(sum(a, b));
    const CTVector dxy = scaled(sum(a, b), 1 / length), duv = scaled(sum(a2, b2), 1 / length);
    return solvePairs(&dxy, &duv);
}

int32_t CTransform::SetAnchorCoords4()
{
    anchorCount = 4;
    bool finite = false; // without such a pair nobody can say what lies before the horizon
    for (int i = 0; i < 4; ++i)
        finite |= !xyAnchors[i].infinite && !uvAnchors[i].infinite;
    if (!finite || !solvePairs(nullptr, nullptr))
        return 0;
    for (int i = 0; i < 4; ++i)
        if (!CheckUV(uvAnchors[i]) || !CheckXY(xyAnchors[i]))
            return 0;
    return 1;
}

// ---- pages seen at an angle ----

int32_t CTransform::Proj(CTPoint p, CTPoint q)
{
    if (q.infinite)
        return 0;
    if (p.infinite) {
        Init();
        return 1;
    }
    const CTVector d = Difference(p, q), across = {d.y, -d.x};
    CTransform next;
    next.anchorCount = 3;
    next.xyAnchors[0] = direction(d), next.uvAnchors[0] = p;
    next.xyAnchors[1] = next.uvAnchors[1] = direction(across);
    next.xyAnchors[2] = next.uvAnchors[2] = q;
    const CTVector slant = unit(sum(d, across));
    if (!next.solvePairs(&slant, &slant))
        return 0;
    *this = next;
    return 1;
}

int32_t CTransform::Rot3D(CTPoint p1, CTPoint p2, CTPoint p3)
{
    if (p3.infinite)
        return 0;
    anchorCount = 3;
    xyAnchors[0] = {1, 1, 0}, uvAnchors[0] = p1;
    xyAnchors[1] = {1, 0, 1}, uvAnchors[1] = p2;
    xyAnchors[2] = uvAnchors[2] = p3;
    const CTVector a = unit(Difference(p1, p3));
    CTVector b = unit(Difference(p2, p3));
    if (Cross(a, b) < 0)
        b = scaled(b, -1);
    const double half = std::sqrt(0.5);
    const CTVector dxy = {half, half}, duv = scaled(sum(a, b), half);
    if (!solvePairs(&dxy, &duv))
        return 0;
    if (!p1.infinite && p1.x < p3.x) {
        CTransform turn;
        turn.Rot2D(-1, 0, p3);
        Attach(*this * turn);
    }
    return 1;
}

int32_t CTransform::Rot3D(CTPoint p, CTPoint q)
{
    const CTVector way = p.infinite ? CTVector{p.x, p.y} : CTVector{p.x - q.x, p.y - q.y};
    const double length = way.x < 0 ? -Length(way) : Length(way); // turn by less than a right angle
    if (length == 0 || !Proj(p, q))
        return 0;
    CTransform turn;
    turn.Rot2D(way.x / length, way.y / length, q);
    Attach(*this * turn);
    return 1;
}

int32_t CTransform::Rot3D(CTPoint p1, CTPoint p2, CTPoint p3, CTPoint p4, CTPoint p5, CTPoint p6)
{
    CTransform page = *this;
    CTPoint a, b;
    if (!page.Rot3D(p1, p2) || !page.UV2XY(&p5, &a) || !page.UV2XY(&p6, &b) || p3.y == p4.y || a.y == b.y)
        return 0;
    CTransform shear;
    shear.Nyirx((p4.x - p3.x) / (p4.y - p3.y) - (b.x - a.x) / (b.y - a.y), p2.y);
    page.Attach(page * ::Inverse(shear));
    *this = page;
    return 1;
}

int32_t CTransform::Rot3DStretch(CTPoint p1, CTPoint p2, CTPoint p3)
{
    if (!Rot3D(p1, p2, p3))
        return 0;
    constexpr double FIELD = 14.3 * 3.14159265359 / 180, WIDTH = 320; // of the camera, from the middle to an edge
    const double perPixel = 2 * std::tan(FIELD) / WIDTH;
    const double s1 = std::sin(std::atan(perPixel * Distance(p1, p3)));
    const double s2 = std::sin(std::atan(perPixel * Distance(p2, p3))), mean = (s1 + s2) / 2;
    CTransform stretch;
    if (!stretch.Stretch(s1 / mean, s2 / mean, p3.x, p3.y))
        return 0;
    *this = *this * stretch;
    return 1;
}
