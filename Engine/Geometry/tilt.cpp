// How far a transform tilts the page, and lines that show it.

#include <cmath>

#include "Geometry/angles.h"
#include "IMG/answers.h"
#include "geometry.h"

void CTransform::Deriv(double x, double y, double dx, double dy, double &du, double &dv) const
{
    double u, v;
    XY2UV(x, y, u, v);
    const CTMap &f = forward;
    const double w = f.c1 * x + f.c2 * y + 1, length = Length({dx, dy});
    if (length == 0) {
        du = dv = 0;
        return;
    }
    du = ((f.a1 - u * f.c1) * dx + (f.a2 - u * f.c2) * dy) / (w * length);
    dv = ((f.b1 - v * f.c1) * dx + (f.b2 - v * f.c2) * dy) / (w * length);
}

void CTransform::CalcPars(int32_t w, int32_t h, double &angle, double &scale, CTLine &l1, CTLine &l2, CTLine &l3,
                          CTLine &l4) const
{
    const double cx = w / 2, cy = h / 2;
    auto derivative = [this](double x, double y, double dx, double dy) {
        CTVector d;
        Deriv(x, y, dx, dy, d.x, d.y);
        return d;
    };
    const CTMap &f = forward, &g = backward;
    if (f.c1 == 0 && f.c2 == 0) { // the axes of the ellipse that a circle becomes
        const CTVector d1 = derivative(cx, cy, 1, 0), d2 = derivative(cx, cy, 0, 1);
        const double spread = d1.x * d1.x + d2.x * d2.x - d1.y * d1.y - d2.y * d2.y;
        const double axis = spread == 0 ? 0 : std::atan(2 * (d1.x * d1.y + d2.x * d2.y) / spread) / 2;
        const double sine = std::sin(axis), cosine = std::cos(axis);
        l2 = {sine, -cosine, cx * sine - cy * cosine};
        l4 = {cosine, sine, cx * cosine + cy * sine};
        Line2XY(&l2, &l1), Line2XY(&l4, &l3);
        l1.Normalize(), l3.Normalize();
        const double g1 = Length(derivative(cx, cy, -l1.b, l1.a)), g3 = Length(derivative(cx, cy, -l3.b, l3.a));
        scale = std::min(g1, g3);
        angle = std::acos(scale / std::max(g1, g3)) / DEGREE;
        return;
    }
    const double n = g.c1 * g.c1 + g.c2 * g.c2, d = f.a1 * f.b2 - f.a2 * f.b1;
    const double k = ((g.a1 * f.c2 - g.b1 * f.c1) * g.c1 + (g.a2 * f.c2 - g.b2 * f.c1) * g.c2) / n;
    const double rows[4] = {f.c1, f.c2, f.c2, -f.c1}, values[2] = {d * std::sqrt(n) / Length({f.c1, f.c2}) - 1, k};
    double p[2] = {0, 0}, u, v;
    SolveLinear(2, rows, values, p);
    XY2UV(p[0], p[1], u, v);

    constexpr double REACH = 300, FIELD = 14.3 * DEGREE;
    const CTVector &along = uvHorizonDirection, &object = xyHorizonDirection;
    auto scale_at = [&](double reach) { // of lines that run along the horizon
        const CTPoint image = {0, u + reach * along.y, v - reach * along.x};
        CTPoint place;
        UV2XY(&image, &place);
        if (place.infinite)
            return std::nan("");
        const CTVector change = derivative(place.x, place.y, object.x, object.y);
        return along.x != 0 ? change.x / along.x : change.y / along.y;
    };
    const double k1 = scale_at(REACH), k2 = scale_at(-REACH);
    const CTLine eye = Line(CTPoint{0, k1 * std::sin(FIELD), k1 * std::cos(FIELD)},
                            CTPoint{0, -k2 * std::sin(FIELD), k2 * std::cos(FIELD)});
    angle = std::atan(eye.a / eye.b) / DEGREE;
    double x0, y0;
    UV2XY(cx, cy, x0, y0);
    scale = Length(derivative(x0, y0, object.x, object.y));
    angle = angle > 0 ? 90 : -angle;
    if (n == 0 || std::isnan(k1) || std::isnan(k2))
        angle = 90, scale = 1;
    l1 = {f.c2, -f.c1, k};
    l3 = {f.c1, f.c2, f.c1 * p[0] + f.c2 * p[1]};
    Line2UV(&l1, &l2), Line2UV(&l3, &l4);
}

void CTransform::GetAngle(int32_t w, int32_t h, double &angle, double &scale) const
{
    CTLine lines[4];
    CalcPars(w, h, angle, scale, lines[0], lines[1], lines[2], lines[3]);
}

int32_t CTransform::GetPars(int32_t w, int32_t h, void **out) const
{
    if (need(out))
        return 0;
    static thread_local TRANSFORM_PARS pars;
    constexpr int COUNT = 9, STEP = 200, HALF = 1000;
    CTLine l1, l2, l3, l4;
    pars = {};
    CalcPars(w, h, pars.angle, pars.scale, l1, l2, l3, l4);
    pars.count = COUNT;
    const CTPoint crossing = Intersection(l2, l4);
    auto segment = [](double x, double y, double dx, double dy, bool middle) {
        return TRANSFORM_SEGMENT{
            whole(x - HALF * dx),    whole(y - HALF * dy), whole(x + HALF * dx), whole(y + HALF * dy), 0,
            uint16_t(middle ? 2 : 1)};
    };
    auto family = [&](CTVector step, CTVector along, TRANSFORM_SEGMENT *drawn, TRANSFORM_SEGMENT *mapped) {
        step.Normalize(), along.Normalize();
        for (int i = 0; i < COUNT; ++i) {
            const double t = (i - COUNT / 2) * STEP;
            CTPoint p = crossing, m;
            if (!p.infinite)
                p.x += t * step.x, p.y += t * step.y;
            XY2UV(&p, &m);
            CTVector d;
            Deriv(p.x, p.y, along.x, along.y, d.x, d.y);
            drawn[i] = segment(p.x, p.y, along.x, along.y, t == 0);
            mapped[i] = segment(m.x, m.y, d.x, d.y, t == 0);
        }
    };
    family({l1.a, l1.b}, {l3.a, l3.b}, pars.first, pars.firstMapped);
    family({l3.a, l3.b}, {l1.a, l1.b}, pars.second, pars.secondMapped);
    *out = &pars;
    return 1;
}
