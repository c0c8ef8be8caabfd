// A projective map with its inverse, and the elementary maps that others are composed of.
//
// Such a map sends one line of either plane, its horizon, to infinity. Only points on one side of it can have been seen;
// the side is that of a pair that is known to be good, an anchor or the origin.

#include <cmath>

#include "Geometry/angles.h"
#include "geometry.h"

namespace {

void apply(const CTMap &m, double x, double y, double &u, double &v)
{
    const double w = 1 + m.c1 * x + m.c2 * y;
    u = (m.a0 + m.a1 * x + m.a2 * y) / w;
    v = (m.b0 + m.b1 * x + m.b2 * y) / w;
}

CTPoint apply(const CTMap &m, const CTPoint &p)
{
    const double one = p.infinite ? 0 : 1;
    const double w = m.c1 * p.x + m.c2 * p.y + one;
    const double u = m.a1 * p.x + m.a2 * p.y + one * m.a0, v = m.b1 * p.x + m.b2 * p.y + one * m.b0;
    return w == 0 ? CTPoint{1, u, v} : CTPoint{0, u / w, v / w};
}

// The points that a map with these denominators sends to infinity.
void set_horizon(double c1, double c2, CTLine &line, CTVector &direction)
{
    line = {c1, c2, -1};
    line.Normalize();
    direction = CTVector{-c2, c1};
    direction.Normalize();
}

double sign(double value) { return value == 0 ? 0 : value / std::abs(value); }

CTLine map_line(const CTMap &m, const CTLine &l)
{
    return {l.a * m.a1 + l.b * m.b1 - l.c * m.c1, l.a * m.a2 + l.b * m.b2 - l.c * m.c2, l.c - l.a * m.a0 - l.b * m.b0};
}

int32_t nearest(double value) { return whole(std::floor(value + 0.5)); }

} // namespace

void CTransform::Init()
{
    anchorCount = 0;
    for (int i = 0; i < 4; ++i)
        xyAnchors[i] = uvAnchors[i] = CTPoint{}, chosen[i] = 0;
    forward = backward = {};
    projective = 0;
    xyHorizon = uvHorizon = {};
    xyHorizonDirection = uvHorizonDirection = CTVector{};
    xySide = uvSide = 1;
}

int32_t CTransform::Inverse()
{
    for (int i = 0; i < anchorCount; ++i)
        if (!xyAnchors[i].infinite && !uvAnchors[i].infinite)
            return invert(xyAnchors[i], uvAnchors[i]);
    return anchorCount < 4 ? invert(xyAnchors[anchorCount], uvAnchors[anchorCount]) : invert({}, {});
}

int32_t CTransform::invert(const CTPoint &xy, const CTPoint &uv)
{
    const CTMap &f = forward;
    const double d = f.a1 * f.b2 - f.b1 * f.a2;
    if (d == 0 || !std::isfinite(d))
        return 0;
    backward = {(f.b0 * f.a2 - f.b2 * f.a0) / d, (f.b2 - f.c2 * f.b0) / d,       (f.c2 * f.a0 - f.a2) / d,
                (f.b1 * f.a0 - f.a1 * f.b0) / d, (f.c1 * f.b0 - f.b1) / d,       (f.a1 - f.c1 * f.a0) / d,
                (f.b1 * f.c2 - f.c1 * f.b2) / d, (f.c1 * f.a2 - f.c2 * f.a1) / d};
    projective = backward.c1 != 0 || backward.c2 != 0;
    if (!projective)
        return 1;
    set_horizon(backward.c1, backward.c2, uvHorizon, uvHorizonDirection);
    uvSide = sign(Distance(uv, uvHorizon));
    if (uvSide == 0)
        return 0;
    set_horizon(f.c1, f.c2, xyHorizon, xyHorizonDirection);
    xySide = sign(Distance(xy, xyHorizon));
    return xySide != 0;
}

int32_t CTransform::set(const CTMap &map)
{
    anchorCount = 0;
    forward = map;
    return Inverse();
}

// Only a map that has an inverse replaces the old one, and the anchors of that.
int32_t CTransform::adopt(const CTMap &map, const CTPoint &xy, const CTPoint &uv)
{
    CTransform next = *this;
    next.forward = map;
    if (!next.invert(xy, uv))
        return 0;
    Attach(next);
    anchorCount = 0;
    return 1;
}

void CTransform::Attach(const CTransform &other)
{
    forward = other.forward, backward = other.backward, projective = other.projective;
    xyHorizon = other.xyHorizon, xyHorizonDirection = other.xyHorizonDirection, xySide = other.xySide;
    uvHorizon = other.uvHorizon, uvHorizonDirection = other.uvHorizonDirection, uvSide = other.uvSide;
}

// ---- mapping ----

int32_t CTransform::XY2UV(double x, double y, double &u, double &v) const
{
    apply(forward, x, y, u, v);
    return 1;
}

int32_t CTransform::UV2XY(double u, double v, double &x, double &y) const
{
    apply(backward, u, v, x, y);
    return 1;
}

int32_t CTransform::XY2UV(const CTPoint *in, CTPoint *out) const
{
    *out = apply(forward, *in);
    return 1;
}

int32_t CTransform::UV2XY(const CTPoint *in, CTPoint *out) const
{
    *out = apply(backward, *in);
    return 1;
}

int32_t CTransform::Object2Image(tagPOINT *p) const
{
    double u, v;
    XY2UV(p->x, p->y, u, v);
    *p = {nearest(u), nearest(v)};
    return 1;
}

int32_t CTransform::Image2Object(tagPOINT *p) const
{
    double x, y;
    UV2XY(p->x, p->y, x, y);
    *p = {nearest(x), nearest(y)};
    return 1;
}

// A line is mapped by the map of the other way.
int32_t CTransform::Line2UV(const CTLine *xy, CTLine *uv) const
{
    *uv = map_line(backward, *xy);
    return 1;
}

int32_t CTransform::Line2XY(const CTLine *uv, CTLine *xy) const
{
    *xy = map_line(forward, *uv);
    return 1;
}

int32_t CTransform::CheckXY(CTPoint p) const
{
    return !projective || p.infinite || xySide * Distance(p, xyHorizon) > 0;
}
int32_t CTransform::CheckUV(CTPoint q) const
{
    return !projective || q.infinite || uvSide * Distance(q, uvHorizon) > 0;
}

// ---- elementary maps ----

int32_t CTransform::Shift(double dx, double dy) { return set({dx, 1, 0, dy, 0, 1, 0, 0}); }

int32_t CTransform::Rot2D(double cosine, double sine, CTPoint c)
{
    return set({c.x - c.x * cosine + c.y * sine, cosine, -sine, c.y - c.x * sine - c.y * cosine, sine, cosine, 0, 0});
}

int32_t CTransform::Nyirx(double k, double c)
{
    forward = {-k * c, 1, k, 0, 0, 1, 0, 0};
    return Inverse();
}

int32_t CTransform::Stretch(double s, double cx, double cy) { return Stretch(s, s, cx, cy); }

int32_t CTransform::Stretch(double sx, double sy, double cx, double cy)
{
    return set({(1 - sx) * cx, sx, 0, (1 - sy) * cy, 0, sy, 0, 0});
}

int32_t CTransform::Stretch(const RECT *from, const RECT *to)
{
    auto width = [](const RECT *r) { return double(r->right) - r->left; };
    auto height = [](const RECT *r) { return double(r->bottom) - r->top; };
    if (width(from) == 0 || height(from) == 0 || width(to) == 0 || height(to) == 0)
        return 0;
    const double s = std::min(width(to) / width(from), height(to) / height(from));
    forward = {(double(to->left) + to->right) / 2 - (double(from->left) + from->right) * s / 2,
               s,
               0,
               (double(to->top) + to->bottom) / 2 - (double(from->top) + from->bottom) * s / 2,
               0,
               s,
               0,
               0};
    return Inverse();
}

CTransform operator*(const CTransform &first, const CTransform &second)
{
    const CTMap &a = first.forward, &b = second.forward;
    const double w = a.c1 * b.a0 + a.c2 * b.b0 + 1;
    CTransform product;
    product.forward = {(a.a1 * b.a0 + a.a2 * b.b0 + a.a0) / w,        (a.a1 * b.a1 + a.a2 * b.b1 + a.a0 * b.c1) / w,
                       (a.a1 * b.a2 + a.a2 * b.b2 + a.a0 * b.c2) / w, (a.b1 * b.a0 + a.b2 * b.b0 + a.b0) / w,
                       (a.b1 * b.a1 + a.b2 * b.b1 + a.b0 * b.c1) / w, (a.b1 * b.a2 + a.b2 * b.b2 + a.b0 * b.c2) / w,
                       (a.c1 * b.a1 + a.c2 * b.b1 + b.c1) / w,        (a.c1 * b.a2 + a.c2 * b.b2 + b.c2) / w};
    product.Inverse();
    return product;
}

CTransform Inverse(const CTransform &t)
{
    CTransform inverse;
    inverse.forward = t.backward;
    inverse.Inverse();
    return inverse;
}
