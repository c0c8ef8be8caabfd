#include <cmath>
#include <doctest/doctest.h>
#include <opencv2/imgproc.hpp>
#include <random>
#include <vector>

#include "geometry.h"

namespace {

CTPoint at(double x, double y) { return {0, x, y}; }
CTPoint towards(double x, double y) { return {1, x, y}; }

CTPoint seen(const CTransform &t, const CTPoint &p)
{
    CTPoint q;
    t.XY2UV(&p, &q);
    return q;
}

// A direction that was worked out may come as a point very far away.
void check_near(const CTPoint &p, const CTPoint &q, double tolerance = 1e-6)
{
    if (q.infinite) {
        CHECK((p.infinite || Length({p.x, p.y}) > 1e12));
        CHECK(std::abs(Cross({p.x, p.y}, {q.x, q.y})) <= tolerance * Length({p.x, p.y}) * Length({q.x, q.y}));
        return;
    }
    CHECK(std::abs(p.x - q.x) <= tolerance);
    CHECK(std::abs(p.y - q.y) <= tolerance);
}

// The nine numbers of a map, row by row.
std::vector<double> matrix_of(const CTMap &m) { return {m.a1, m.a2, m.a0, m.b1, m.b2, m.b0, m.c1, m.c2, 1}; }

void check_equal(const CTMap &ours, const cv::Mat &theirs)
{
    const std::vector<double> all = matrix_of(ours);
    for (int i = 0; i < 9; ++i)
        CHECK(all[i] == doctest::Approx(theirs.at<double>(i / 3, i % 3) / theirs.at<double>(2, 2)).epsilon(1e-6));
}

struct Pairs {
    std::vector<CTPoint> xy, uv;
    void add(const CTPoint &object, const CTPoint &image) { xy.push_back(object), uv.push_back(image); }
    int32_t solve(CTransform &t, int32_t model = 4) const
    {
        return t.SetAnchorCoords(model, int32_t(xy.size()), xy.data(), uv.data());
    }
};

} // namespace

TEST_CASE("four pairs give the map that OpenCV finds, and its inverse")
{
    std::mt19937 random(2);
    std::uniform_real_distribution<float> jitter(-300, 300);
    for (int round = 0; round < 20; ++round) {
        cv::Point2f from[4] = {{0, 0}, {2000, 0}, {2000, 3000}, {0, 3000}}, to[4];
        Pairs pairs;
        for (int i = 0; i < 4; ++i) {
            to[i] = from[i] + cv::Point2f(jitter(random), jitter(random));
            pairs.add(at(from[i].x, from[i].y), at(to[i].x, to[i].y));
        }
        CTransform t;
        REQUIRE(pairs.solve(t));
        const cv::Mat truth = cv::getPerspectiveTransform(from, to);
        check_equal(t.forward, truth);
        check_equal(t.backward, truth.inv());
        CHECK(t.CheckXY(at(1000, 1500)));
        // A point beyond the horizon: as far behind it as the first corner lies before it.
        const CTLine h = t.xyHorizon;
        const double d = Distance(pairs.xy[0], h);
        CHECK(!t.CheckXY(at(-2 * d * h.a, -2 * d * h.b)));
    }
}

TEST_CASE("more pairs are fitted as by an orthogonal solver")
{
    std::mt19937 random(3);
    std::uniform_real_distribution<double> place(0, 1000), noise(-2, 2);
    CTransform truth;
    Pairs corners;
    corners.add(at(0, 0), at(50, 20)), corners.add(at(1000, 0), at(900, 0));
    corners.add(at(1000, 1000), at(1000, 990)), corners.add(at(0, 1000), at(0, 1040));
    REQUIRE(corners.solve(truth));
    for (const int model : {4, 3, 2}) {
        Pairs pairs;
        const int unknowns[] = {0, 0, 4, 6, 8}, n = 12;
        cv::Mat rows(2 * n, unknowns[model], CV_64F), values(2 * n, 1, CV_64F), best;
        for (int i = 0; i < n; ++i) {
            const double x = place(random), y = place(random);
            CTPoint p = seen(truth, at(x, y));
            p.x += noise(random), p.y += noise(random);
            pairs.add(at(x, y), p);
            const std::vector<double> u = model == 2 ? std::vector<double>{1, x, y, 0}
                                                     : std::vector<double>{1, x, y, 0, 0, 0, -p.x * x, -p.x * y};
            const std::vector<double> v = model == 2 ? std::vector<double>{0, y, -x, 1}
                                                     : std::vector<double>{0, 0, 0, 1, x, y, -p.y * x, -p.y * y};
            for (int j = 0; j < unknowns[model]; ++j)
                rows.at<double>(2 * i, j) = u[j], rows.at<double>(2 * i + 1, j) = v[j];
            values.at<double>(2 * i) = p.x, values.at<double>(2 * i + 1) = p.y;
        }
        cv::solve(rows, values, best, cv::DECOMP_SVD);
        CTransform t;
        REQUIRE(pairs.solve(t, model));
        CHECK(t.anchorCount == 0);
        const CTMap &f = t.forward;
        const std::vector<double> ours = model == 2
                                             ? std::vector<double>{f.a0, f.a1, f.a2, f.b0}
                                             : std::vector<double>{f.a0, f.a1, f.a2, f.b0, f.b1, f.b2, f.c1, f.c2};
        for (int j = 0; j < unknowns[model]; ++j)
            CHECK(ours[j] == doctest::Approx(best.at<double>(j)).epsilon(1e-5));
    }
}

TEST_CASE("anchors of every kind hold")
{
    struct Case {
        const char *name;
        std::vector<std::pair<CTPoint, CTPoint>> pairs;
    };
    const Case cases[] = {
        {"a shift", {{at(10, 20), at(13, 18)}}},
        {"a turn and a scale", {{at(0, 0), at(0, 0)}, {at(1, 0), at(0, 2)}}},
        {"an affine map", {{at(0, 0), at(5, 5)}, {at(100, 0), at(90, 20)}, {at(0, 100), at(0, 80)}}},
        {"a vanishing point", {{towards(1, 0), at(5000, 300)}, {at(100, 100), at(120, 90)}}},
        {"a direction that stays one", {{towards(1, 0), towards(1, 0.1)}, {at(100, 100), at(120, 90)}}},
        {"a vanishing point and two points",
         {{towards(0, 1), at(400, -9000)}, {at(100, 100), at(120, 90)}, {at(500, 120), at(530, 140)}}},
        {"a direction and two points",
         {{towards(0, 1), towards(0.1, 1)}, {at(100, 100), at(120, 90)}, {at(500, 120), at(530, 140)}}},
        {"two vanishing points",
         {{towards(1, 0), at(9000, 100)}, {towards(0, 1), at(400, -9000)}, {at(500, 500), at(500, 520)}}},
    };
    for (const Case &c : cases) {
        INFO(c.name);
        Pairs pairs;
        for (const auto &[object, image] : c.pairs)
            pairs.add(object, image);
        CTransform t;
        REQUIRE(pairs.solve(t));
        CHECK(t.anchorCount == (c.pairs.size() > 1 && !c.pairs[0].first.infinite ? 0 : int(c.pairs.size())));
        for (const auto &[object, image] : c.pairs) {
            check_near(seen(t, object), image);
            CTPoint back;
            t.UV2XY(&image, &back);
            check_near(back, object, 1e-5);
        }
    }
}

TEST_CASE("wrong anchors do no harm where the best are searched, and useless ones are refused")
{
    CTransform truth;
    truth.Rot2D(2, 1, at(30, 40));
    Pairs pairs; // nearly all on one line
    for (const CTPoint &p :
         {at(0, 0), at(100, 100), at(200, 200), at(300, 300), at(400, 400), at(500, 500), at(0, 500)})
        pairs.add(p, seen(truth, p));
    pairs.uv[2] = at(1500, 100);
    CTransform t;
    REQUIRE(pairs.solve(t, 1));
    check_near(seen(t, at(1000, 1000)), seen(truth, at(1000, 1000)));

    const tagPOINT same[] = {{5, 5}, {5, 5}}, other[] = {{7, 7}, {9, 9}};
    CHECK(!t.SetAnchorCoords2(2, same, other));
    CHECK(!t.SetAnchorCoords(-1, same, other));
    CHECK(t.SetAnchorCoords(0, same, other)); // solves the stored anchors again
    check_near(seen(t, at(1000, 1000)), seen(truth, at(1000, 1000)));
    const tagPOINT square[] = {{0, 0}, {100, 0}, {100, 100}, {0, 100}}; // a fit has no anchors of its own
    REQUIRE(t.SetAnchorCoords(4, square, square));
    CHECK(t.anchorCount == 0);
    const tagPOINT twice[] = {{0, 0}, {0, 0}, {100, 0}}, moved[] = {{10, 0}, {10, 0}, {10, 200}};
    REQUIRE(t.SetAnchorCoords(1, 3, twice, moved));
    CHECK(t.anchorCount == 2);
    check_near(seen(t, at(50, 0)), at(10, 100));
}

TEST_CASE("a scale for each axis comes from the pairs that agree")
{
    const tagPOINT xy[] = {{0, 0}, {100, 50}, {30, 200}, {80, 90}, {60, 10}};
    tagPOINT uv[5];
    for (int i = 0; i < 5; ++i)
        uv[i] = {7 + 2 * xy[i].x, 9 + 3 * xy[i].y};
    uv[3] = {999, -5};
    for (const int n : {2, 3, 5}) {
        CTransform t;
        REQUIRE(t.SetAnchorCoords2(n, xy, uv));
        check_near(seen(t, at(10, 10)), at(27, 39));
    }
    const tagPOINT level[] = {{0, 0}, {100, 1}}, seenLevel[] = {{0, 0}, {200, 9}};
    CTransform t;
    REQUIRE(t.SetAnchorCoords2(2, level, seenLevel));
    CHECK(t.forward.b2 == doctest::Approx(2)); // one pixel says nothing about the other axis
}

TEST_CASE("a page seen at an angle: its lines meet where they were seen to meet")
{
    const CTPoint centre = at(1000, 1500), right = at(9000, 1800), left = at(-9000, 900), below = at(900, 20000);
    CTransform t;
    for (const CTPoint &meeting : {right, left, towards(1, 0.1)}) {
        REQUIRE(t.Rot3D(meeting, centre));
        check_near(seen(t, centre), centre, 1e-6);
        check_near(seen(t, towards(1, 0)), meeting, 1e-3);
        CHECK(t.forward.a1 > 0); // never upside down
        REQUIRE(t.Rot3D(meeting, below, centre));
        check_near(seen(t, centre), centre, 1e-6);
        check_near(seen(t, towards(1, 0)), meeting, 1e-3);
        check_near(seen(t, towards(0, 1)), below, 1e-3);
        REQUIRE(t.Rot3DStretch(meeting, below, centre));
        check_near(seen(t, towards(0, 1)), below, 1e-3);
    }
    REQUIRE(t.Rot3D(towards(1, 0), towards(0, 1), at(0, 0)));
    check_near(seen(t, at(123, 456)), at(123, 456));

    // The shear gives the segment between two image points the slant of another one.
    REQUIRE(t.Rot3D(right, centre, at(0, 0), at(10, 100), at(300, 300), at(350, 2500)));
    CTPoint a, b;
    const CTPoint from = at(300, 300), to = at(350, 2500);
    t.UV2XY(&from, &a), t.UV2XY(&to, &b);
    CHECK((b.x - a.x) / (b.y - a.y) == doctest::Approx(0.1));

    const CTransform before = t;
    CHECK(!t.Rot3D(right, towards(1, 0)));
    CHECK(!t.Rot3D(towards(0, 0), centre));
    CHECK(!t.Rot3D(right, centre, at(0, 5), at(10, 5), from, to));
    check_near(seen(t, at(77, 88)), seen(before, at(77, 88)));
}

TEST_CASE("maps combine, turn back, carry lines and round points")
{
    CTransform turn, page, fit;
    REQUIRE(turn.Rot2D(std::cos(0.3), std::sin(0.3), at(100, 200)));
    REQUIRE(page.Rot3D(at(9000, 1800), at(900, -20000), at(1000, 1500)));
    const CTransform both = page * turn;
    check_near(seen(both, at(300, 400)), seen(page, seen(turn, at(300, 400))));
    check_near(seen(Inverse(both), seen(both, at(300, 400))), at(300, 400));

    const CTLine line = Line(at(100, 100), at(900, 500));
    CTLine image, back;
    both.Line2UV(&line, &image);
    CHECK(Distance(seen(both, at(500, 300)), image) == doctest::Approx(0).epsilon(1e-6));
    both.Line2XY(&image, &back);
    CHECK(Distance(at(500, 300), back) == doctest::Approx(0).epsilon(1e-6));

    const RECT from = {0, 0, 100, 50}, to = {0, 0, 50, 50}, empty = {3, 0, 3, 9};
    REQUIRE(fit.Stretch(&from, &to));
    check_near(seen(fit, at(50, 25)), at(25, 25));
    CHECK(!fit.Stretch(&empty, &to));
    tagPOINT p = {5, -5}; // halves go up
    fit.Object2Image(&p);
    CHECK(p.x == 3);
    CHECK(p.y == 10);
    fit.Shift(0.5, -0.5);
    p = {2, -2};
    fit.Object2Image(&p);
    CHECK(p.x == 3);
    CHECK(p.y == -2);
}

TEST_CASE("the tilt of a page is that of the camera")
{
    double angle = 1, scale = 0;
    CTransform t;
    t.GetAngle(640, 480, angle, scale);
    CHECK(angle == 0);
    CHECK(scale == 1);
    t.Stretch(1, 0.5, 0, 0); // a circle becomes an ellipse of half the height: 60 degrees
    t.GetAngle(640, 480, angle, scale);
    CHECK(angle == doctest::Approx(60));
    CHECK(scale == doctest::Approx(0.5));
    REQUIRE(t.Rot3DStretch(towards(1, 0), at(320, -3000), at(320, 240)));
    void *pars = nullptr;
    REQUIRE(t.GetPars(640, 480, &pars));
    const auto &drawn = *static_cast<const TRANSFORM_PARS *>(pars);
    CHECK(drawn.angle > 0);
    CHECK(drawn.angle < 90);
    CHECK(drawn.first[4].flag == 2);
}
