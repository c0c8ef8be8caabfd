// A transform from any number of anchor pairs, some of which may be wrong.
//
// Pairs in general position are fitted by least squares. Otherwise every choice of four is solved exactly and judged by how
// well the better half of all pairs agrees with it, so that a few wrong pairs do no harm.

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <numeric>
#include <vector>

#include "IMG/answers.h"
#include "geometry.h"
#include "zovcore.h"

namespace {

constexpr int MOST_CANDIDATES = 32;
constexpr double GOOD_TRIANGLE = 0.1;

void trace_pair(const CTPoint &xy, const CTPoint &uv)
{
    ZovTrace(TRACE_LINE, "xy0(%d,%G,%G),uv0(%d,%G,%G)\n", xy.infinite, xy.x, xy.y, uv.infinite, uv.x, uv.y);
}

// Calls check(i, j, k) for triples that form a good triangle until it answers true.
template <class Check>
bool any_triangle(int n, const CTPoint *xy, const Check &check)
{
    for (int i = 0; i < n; ++i)
        for (int j = i + 1; j < n; ++j)
            for (int k = j + 1; k < n; ++k)
                if (TriangleShape(xy[i], xy[j], xy[k]) >= GOOD_TRIANGLE && check(i, j, k))
                    return true;
    return false;
}

bool any_quadrangle(int n, const CTPoint *xy)
{
    return any_triangle(n, xy, [&](int i, int j, int k) {
        for (int l = k + 1; l < n; ++l)
            if (TriangleShape(xy[i], xy[j], xy[l]) >= GOOD_TRIANGLE &&
                TriangleShape(xy[i], xy[k], xy[l]) >= GOOD_TRIANGLE &&
                TriangleShape(xy[j], xy[k], xy[l]) >= GOOD_TRIANGLE)
                return true;
        return false;
    });
}

// Least squares: the sums of all equations in `Unknowns` coefficients.
template <int Unknowns>
class Fit {
public:
    void add(const double *row, double value)
    {
        for (int i = 0; i < Unknowns; ++i) {
            for (int j = 0; j < Unknowns; ++j)
                matrix_[i * Unknowns + j] += row[i] * row[j];
            values_[i] += row[i] * value;
        }
    }
    bool solve(double *solution) const { return SolveLinear(Unknowns, matrix_, values_, solution); }

private:
    double matrix_[Unknowns * Unknowns] = {}, values_[Unknowns] = {};
};

// The sum of the smallest `count` values.
double smallest(std::vector<double> &values, int count)
{
    std::sort(values.begin(), values.end());
    return std::accumulate(values.begin(), values.begin() + std::min<size_t>(count, values.size()), 0.0);
}

} // namespace

void TraceText(const char *text) { ZovTrace(TRACE_LINE, "%s", text); }

double TriangleShape(CTPoint p1, CTPoint p2, CTPoint p3)
{
    CTPoint *p[3] = {&p1, &p2, &p3};
    std::stable_partition(p, p + 3, [](const CTPoint *point) { return point->infinite != 0; });
    if (p[1]->infinite)
        return DBL_MAX;
    CTVector v1 = Difference(*p[0], *p[1]), v2 = Difference(*p[2], *p[1]);
    double longest = 1;
    if (p[0]->infinite)
        v1.Normalize(), v2.Normalize();
    else
        longest = std::max({Length(v1), Length(v2), Length(Difference(*p[0], *p[2]))});
    return longest == 0 ? 0 : std::abs(Cross({v1.x / longest, v1.y / longest}, {v2.x / longest, v2.y / longest}));
}

int32_t AnchorRank(int32_t n, const CTPoint *xy)
{
    if (std::any_of(xy, xy + n, [](const CTPoint &p) { return p.infinite != 0; }))
        return 0;
    if (any_quadrangle(n, xy))
        return 4;
    return any_triangle(n, xy, [](int, int, int) { return true; }) ? 3 : std::min(n, 2);
}

int32_t ReduceAnchors(CTPoint *xy, CTPoint *uv, int32_t *indices)
{
    auto exchange = [&](int i, int j) {
        std::swap(xy[i], xy[j]);
        std::swap(uv[i], uv[j]);
        if (indices)
            std::swap(indices[i], indices[j]);
    };
    const double without[4] = {TriangleShape(xy[1], xy[2], xy[3]), TriangleShape(xy[0], xy[2], xy[3]),
                               TriangleShape(xy[0], xy[1], xy[3]), TriangleShape(xy[0], xy[1], xy[2])};
    if (*std::min_element(without, without + 4) > GOOD_TRIANGLE)
        return 4;
    const double *best = std::max_element(without, without + 4);
    if (*best > GOOD_TRIANGLE) {
        exchange(int(best - without), 3);
        return 3;
    }
    int first = 0, second = 0;
    double longest = 0;
    for (int i = 0; i < 4; ++i)
        for (int j = i + 1; j < 4; ++j)
            if (const double d = Distance(xy[i], xy[j]); d > longest)
                longest = d, first = i, second = j;
    exchange(0, first);
    exchange(1, second);
    return 2;
}

// ---- input ----

int32_t CTransform::SetAnchorCoords(int32_t n, const tagPOINT *xy, const tagPOINT *uv)
{
    return SetAnchorCoords(4, n, xy, uv);
}

int32_t CTransform::SetAnchorCoords(int32_t n, const CTPoint *xy, const CTPoint *uv)
{
    return SetAnchorCoords(4, n, xy, uv);
}

int32_t CTransform::SetAnchorCoords(int32_t maxModel, int32_t n, const tagPOINT *xy, const tagPOINT *uv)
{
    if (n > 0 && need(xy, uv))
        return 0;
    std::array<CTPoint, MOST_CANDIDATES> objects, images;
    for (int i = 0; i < std::min(n, MOST_CANDIDATES); ++i)
        objects[i] = xy[i], images[i] = uv[i];
    return SetAnchorCoords(maxModel, std::min(n, MOST_CANDIDATES), objects.data(), images.data());
}

int32_t CTransform::SetAnchorCoords(int32_t maxModel, int32_t n, const CTPoint *xy, const CTPoint *uv)
{
    TraceText("CTransform::SetAnchorCoords\n");
    n = std::min(n, MOST_CANDIDATES);
    if (n > 0 && need(xy, uv))
        return 0;
    for (int i = 0; i < n; ++i)
        trace_pair(xy[i], uv[i]);
    if (n < 0)
        return 0;
    if (n == 0)
        return SetAnchorCoords();
    if (SetAnchorCoordsM(xy, uv, n, maxModel) || (n > 4 && SetAnchorCoordsM4(xy, uv, n)))
        return 1;
    anchorCount = Choose(n, xy, uv);
    TraceText("CTransform::Choose\n");
    for (int i = 0; i < anchorCount; ++i)
        trace_pair(xyAnchors[i], uvAnchors[i]);
    return SetAnchorCoords();
}

// ---- least squares ----

int32_t CTransform::SetAnchorCoordsM(const CTPoint *xy, const CTPoint *uv, int32_t n, int32_t maxModel)
{
    switch (std::min(maxModel, AnchorRank(n, xy))) {
    case 4: return SetAnchorCoordsM4(xy, uv, n);
    case 3: return SetAnchorCoordsM3(xy, uv, n);
    case 2: return SetAnchorCoordsM2(xy, uv, n);
    default: return 0;
    }
}

int32_t CTransform::SetAnchorCoordsM4(const CTPoint *xy, const CTPoint *uv, int32_t n)
{
    if (n < 4 || !any_quadrangle(n, xy))
        return 0;
    Fit<8> fit;
    int good = -1; // a pair that was seen, so before the horizon
    for (int i = 0; i < n; ++i) {
        double rowU[8], rowV[8], u, v;
        SetEqu(xy[i], uv[i], rowU, &u, rowV, &v);
        fit.add(rowU, u), fit.add(rowV, v);
        if (good < 0 && !xy[i].infinite && !uv[i].infinite)
            good = i;
    }
    CTMap map;
    if (good < 0 || !fit.solve(&map.a0) || !adopt(map, xy[good], uv[good]))
        return 0;
    TraceText("CTransform::SetAnchorCoordsM4: return TRUE\n");
    return 1;
}

int32_t CTransform::SetAnchorCoordsM3(const CTPoint *xy, const CTPoint *uv, int32_t n)
{
    Fit<3> u, v; // both with the same matrix
    for (int i = 0; i < n; ++i) {
        const double row[3] = {1, xy[i].x, xy[i].y};
        u.add(row, uv[i].x), v.add(row, uv[i].y);
    }
    CTMap map;
    if (!u.solve(&map.a0) || !v.solve(&map.b0) || !adopt(map, xy[0], uv[0]))
        return 0;
    TraceText("CTransform::SetAnchorCoordsM3: return TRUE\n");
    return 1;
}

int32_t CTransform::SetAnchorCoordsM2(const CTPoint *xy, const CTPoint *uv, int32_t n)
{
    Fit<4> fit;
    for (int i = 0; i < n; ++i) {
        const double u[4] = {1, xy[i].x, xy[i].y, 0}, v[4] = {0, xy[i].y, -xy[i].x, 1};
        fit.add(u, uv[i].x), fit.add(v, uv[i].y);
    }
    double solution[4];
    if (!fit.solve(solution))
        return 0;
    const auto [a0, a1, a2, b0] = solution;
    if (!adopt({a0, a1, a2, b0, -a2, a1, 0, 0}, xy[0], uv[0]))
        return 0;
    TraceText("CTransform::SetAnchorCoordsM2: return TRUE\n");
    return 1;
}

// ---- the best few ----

int32_t CTransform::Choose(int32_t n, const CTPoint *xy, const CTPoint *uv)
{
    if (n < 4)
        return Choose0(n, xy, uv);
    auto finite = [&](int i) { return !xy[i].infinite && !uv[i].infinite; };
    std::vector<int> order(n);
    std::iota(order.begin(), order.end(), 0);
    std::stable_partition(order.begin(), order.end(), [&](int i) { return xy[i].infinite != 0; });
    CTPoint centre;
    double radius = 0;
    const double count = std::max<double>(1, std::count_if(order.begin(), order.end(), finite));
    for (int i : order)
        if (finite(i))
            centre.x += uv[i].x / count, centre.y += uv[i].y / count;
    for (int i : order)
        if (finite(i))
            radius += Distance(centre, uv[i]) / count;

    std::vector<double> residuals(n);
    auto score = [&](const std::array<int, 4> &four) {
        CTransform t;
        for (int i = 0; i < 4; ++i)
            t.xyAnchors[i] = xy[four[i]], t.uvAnchors[i] = uv[four[i]];
        t.anchorCount = ReduceAnchors(t.xyAnchors, t.uvAnchors, nullptr);
        const double weight = 1 << (4 - t.anchorCount);
        if (!t.SetAnchorCoords())
            return DBL_MAX;
        for (int i = 0; i < n; ++i) {
            CTPoint seen;
            t.XY2UV(&xy[i], &seen);
            residuals[i] = Distance(uv[i], seen);
            if (xy[i].infinite) // vanishing points lie far out: by their share of the way
                residuals[i] *= radius / Distance(centre, seen);
        }
        return weight * smallest(residuals, (n + 4) / 2 + 1);
    };
    double best = DBL_MAX;
    std::array<int, 4> winner{};
    for (int i = 0; i < n; ++i)
        for (int j = i + 1; j < n; ++j)
            for (int k = j + 1; k < n; ++k)
                for (int l = k + 1; l < n; ++l) {
                    const std::array<int, 4> four = {order[i], order[j], order[k], order[l]};
                    if (const double s = score(four); s < best)
                        best = s, winner = four;
                }
    if (best == DBL_MAX)
        return 0;
    for (int i = 0; i < 4; ++i)
        chosen[i] = winner[i], xyAnchors[i] = xy[winner[i]], uvAnchors[i] = uv[winner[i]];
    return ReduceAnchors(xyAnchors, uvAnchors, chosen);
}

// Fewer than four: without those that nearly coincide with another.
int32_t CTransform::Choose0(int32_t n, const CTPoint *xy, const CTPoint *uv)
{
    constexpr double NEAR = 0.01; // of the largest distance
    int32_t order[3] = {0, 1, 2}, m = n;
    for (;;) {
        double nearest = DBL_MAX, farthest = 0;
        int second = -1;
        for (int i = 0; i < m; ++i)
            for (int j = i + 1; j < m; ++j) {
                if (xy[order[i]].infinite || xy[order[j]].infinite)
                    continue;
                const double d = Distance(xy[order[i]], xy[order[j]]);
                if (d < nearest)
                    nearest = d, second = j;
                farthest = std::max(farthest, d);
            }
        if (second < 0 || NEAR * farthest <= nearest)
            break;
        std::rotate(order + second, order + second + 1, order + m--);
    }
    const int32_t count = Choose1(m, xy, uv, order);
    for (int i = 0; i < count; ++i)
        chosen[i] = order[i], xyAnchors[i] = xy[order[i]], uvAnchors[i] = uv[order[i]];
    return count;
}

int32_t CTransform::Choose1(int32_t m, const CTPoint *xy, const CTPoint *, int32_t *order) const
{
    if (m < 3 || TriangleShape(xy[order[0]], xy[order[1]], xy[order[2]]) >= GOOD_TRIANGLE)
        return m;
    int first = 0, second = 1;
    double best = 0;
    for (int i = 0; i < m; ++i)
        for (int j = i + 1; j < m; ++j) {
            const CTPoint &p = xy[order[i]], &q = xy[order[j]];
            if (p.infinite || q.infinite) {
                first = i, second = j, best = 1;
                break;
            }
            if (const double d = Distance(p, q); d > best)
                first = i, second = j, best = d;
        }
    std::swap(order[0], order[first]);
    std::swap(order[1], order[second]);
    return best == 0 ? 1 : 2;
}

// ---- a scale for each axis ----

int32_t CTransform::SetAnchorCoords2s(tagPOINT xy0, tagPOINT uv0, tagPOINT xy1, tagPOINT uv1)
{
    const double dx = double(xy0.x) - xy1.x, dy = double(xy0.y) - xy1.y;
    const double du = double(uv0.x) - uv1.x, dv = double(uv0.y) - uv1.y;
    constexpr double LEVEL = 10; // an axis along which the points hardly differ takes the scale of the other
    if (dx == 0 && dy == 0)
        return 0;
    const double sx = LEVEL * std::abs(dx) >= std::abs(dy) ? du / dx : dv / dy;
    const double sy = LEVEL * std::abs(dy) >= std::abs(dx) ? dv / dy : du / dx;
    if (!adopt({uv0.x - xy0.x * sx, sx, 0, uv0.y - xy0.y * sy, 0, sy, 0, 0}, {}, {}))
        return 0;
    anchorCount = 2;
    return 1;
}

int32_t CTransform::SetAnchorCoords2(int32_t n, const tagPOINT *xy, const tagPOINT *uv)
{
    if (n < 2 || need(xy, uv))
        return 0;
    std::iota(chosen, chosen + std::min(n, 3), 0);
    if (n == 2)
        return SetAnchorCoords2s(xy[0], uv[0], xy[1], uv[1]);
    if (n == 3) {
        auto by = [&](int32_t tagPOINT::*axis) {
            const auto less = [axis](const tagPOINT &a, const tagPOINT &b) { return a.*axis < b.*axis; };
            return std::pair(std::min_element(xy, xy + 3, less) - xy, std::max_element(xy, xy + 3, less) - xy);
        };
        const auto [left, right] = by(&tagPOINT::x);
        const auto [top, bottom] = by(&tagPOINT::y);
        return SetAnchorCoords2s({xy[left].x, xy[top].y}, {uv[left].x, uv[top].y}, {xy[right].x, xy[bottom].y},
                                 {uv[right].x, uv[bottom].y});
    }
    std::vector<double> residuals(n);
    double best = DBL_MAX;
    int first = 0, second = 1;
    for (int i = 0; i < n; ++i)
        for (int j = i + 1; j < n; ++j) {
            CTransform t;
            if (!t.SetAnchorCoords2s(xy[i], uv[i], xy[j], uv[j]))
                continue;
            for (int k = 0; k < n; ++k) {
                double u, v;
                t.XY2UV(xy[k].x, xy[k].y, u, v);
                residuals[k] = Distance(u, v, uv[k].x, uv[k].y);
            }
            if (const double score = smallest(residuals, n / 2 + 1); score < best)
                best = score, first = i, second = j;
        }
    chosen[0] = first, chosen[1] = second;
    return SetAnchorCoords2s(xy[first], uv[first], xy[second], uv[second]);
}
