#include <cfloat>
#include <cmath>
#include <doctest/doctest.h>
#include <random>

#include "geometry.h"

namespace {

CTPoint at(double x, double y) { return {0, x, y}; }
CTPoint towards(double x, double y) { return {1, x, y}; }

void check_line(const CTLine &line, const CTPoint &on, const CTPoint &alsoOn)
{
    CHECK(Distance(on, line) == doctest::Approx(0));
    CHECK(Distance(alsoOn, line) == doctest::Approx(0));
}

} // namespace

TEST_CASE("lines and their crossings, also where parallels meet")
{
    const CTLine rising = Line(at(1, 1), at(3, 5));
    check_line(rising, at(1, 1), at(0, -1));
    check_line(Line(towards(1, 2), at(1, 1)), at(1, 1), at(2, 3));
    check_line(Line(at(1, 1), towards(1, 2)), at(1, 1), at(2, 3));
    check_line(Line(CTVector{1, 2}, at(1, 1)), at(1, 1), at(2, 3));
    check_line(Line(CTVector{5, 5}, towards(1, 2)), at(0, 0), at(1, 2));

    const CTPoint crossing = Intersection(rising, Line(at(0, 4), at(4, 0)));
    CHECK(crossing.infinite == 0);
    CHECK(crossing.x == doctest::Approx(5.0 / 3));
    CHECK(crossing.y == doctest::Approx(7.0 / 3));
    const CTPoint far = Intersection(rising, Line(at(0, 0), at(1, 2)));
    CHECK(far.infinite == 1);
    CHECK(far.y / far.x == doctest::Approx(2));

    CHECK(Distance(at(0, 0), towards(1, 1)) == DBL_MAX);
    CHECK(Distance(at(9, 9), Line(at(2, 2), at(2, 2))) == 0); // no line
    CHECK(CTVector{3, 0}.GetSkewTan() == 0);
}

TEST_CASE("linear equations")
{
    const double needsExchange[9] = {0, 2, 1, 1, 1, 1, 2, 0, 3}, values[3] = {7, 6, 11};
    double x[3];
    REQUIRE(SolveLinear(3, needsExchange, values, x));
    CHECK(x[0] == doctest::Approx(1));
    CHECK(x[1] == doctest::Approx(2));
    CHECK(x[2] == doctest::Approx(3));
    const double singular[4] = {1, 2, 2, 4};
    CHECK(!SolveLinear(2, singular, values, x));
}

TEST_CASE("a line through weighted points keeps its direction at every angle")
{
    std::mt19937 random(1);
    std::normal_distribution<double> noise(0, 0.5);
    for (int degrees = 0; degrees < 180; degrees += 15) {
        const double angle = degrees * std::acos(-1) / 180;
        CLMSX fit;
        for (int i = -100; i <= 100; ++i) {
            const double off = noise(random);
            fit.Add(300 + i * std::cos(angle) - off * std::sin(angle),
                    200 + i * std::sin(angle) + off * std::cos(angle), 3);
        }
        CTLine line;
        double found = 0;
        REQUIRE(fit.Calc(line, found) == 1);
        CHECK(std::abs(std::sin(found - angle)) < 0.003);
        CHECK(std::abs(Distance(at(300, 200), line)) < 0.2);
        CHECK(fit.Dispersion() == doctest::Approx(0.25).epsilon(0.2));
    }
}

TEST_CASE("a line fit refuses what lies outside its band and answers a level line without spread")
{
    CLMSX fit;
    fit.Init(0.75, 10, 5); // 5 across the line, not upwards
    CHECK(fit.Add(0.0, 10 + 6.2, 1) == 1);
    CHECK(fit.Add(0.0, 10 + 6.3, 1) == 0);
    CHECK(fit.Sub(0.0, 10 + 6.3, 1) == 0);
    CHECK(fit.Weight() == 1);

    CLMSX heavy;
    heavy.Add(7.0, 5.0, 5);
    CTLine line;
    double slope = 1, intercept = 0;
    CHECK(heavy.Calc(line) == 0);
    CHECK(line.c == 5);
    CHECK(heavy.Calc(slope, intercept) == 1);
    CHECK(slope == 0);
    heavy.Add(7.0, 9.0, 1);
    CHECK(heavy.Calc(line) == 1); // upright
    CHECK(std::abs(line.a) == doctest::Approx(1));
}
