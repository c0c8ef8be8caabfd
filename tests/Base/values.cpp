#include "qvkit/values.h"

#include <doctest/doctest.h>

using doctest::Approx;

TEST_CASE("points")
{
    CHECK(I2COORD(3, 4).length() == 5);
    CHECK(I2COORD(1, 1).length() == 1);
    CHECK(I2COORD(-32768, -32768).length() == 46340);
    CHECK(I2COORD(32767, 0) + I2COORD(1, 0) == I2COORD(-32768, 0));
    CHECK(I2COORD(1, 0).cross(I2COORD(0, 1)) == -1);
    CHECK(F4COORD(I2COORD(1, 0)).cross({0, 1}) == -1);
    CHECK(sqrt_tab[1023] == 31);
    CHECK(sqrt_tab[961] == 31);
    CHECK(sqrt_tab[960] == 30);
}

TEST_CASE("boxes")
{
    const I2BOX box(10, 20, 0, 5);
    CHECK(box.top_left() == I2COORD(0, 5));
    CHECK(box.width() == 10);
    CHECK(box.height() == 15);

    I2BOX none;
    CHECK(none.is_empty());
    CHECK((none |= I2COORD(3, 4)) == I2BOX(3, 4, 3, 4));
    CHECK(none.is_empty()); // a point

    const I2BOX beside(10, 0, 20, 30);
    CHECK_FALSE(box.overlaps(beside));
    CHECK(box.touches(beside));
    CHECK(box.contains(I2COORD(10, 20)));
    CHECK((I2BOX(box) &= I2BOX(5, 0, 7, 30)) == I2BOX(5, 5, 7, 20));
}

TEST_CASE("a histogram describes its values")
{
    HISTOGRAM values;
    CHECK(values.mode() == HISTOGRAM::NO_VALUE);
    values.set_min_max(0, 9);
    for (const int value : {1, 1, 2, 9})
        values.add(value, 1);
    CHECK(values.mean() == 3.25f);
    CHECK(values.sd() == Approx(3.344772)); // numpy.std
    CHECK(values.mode() == 1);
    CHECK(values.median() == 1.5f);
    CHECK(values.nth_item(0) == 1);
    CHECK(values.nth_item(3) == 9);
    CHECK(values.fractile(0.9f) == Approx(6.9)); // numpy.quantile
    CHECK(values.next_mode(1) == 2);
    CHECK(values.next_mode(2) == 9);

    HISTOGRAM copy = values;
    copy.add(20, 1);
    CHECK(copy.count(9) == 2);
    CHECK(values.count(9) == 1);

    values.set_min_max(-5, -5);
    values.add(-5, 2000000000);
    values.add(-5, 1);
    CHECK(values.mean() == -5);
    CHECK_THROWS_AS(values.set_min_max(-2147483647, 2147483647), char *);
}

TEST_CASE("modian finds the peak beside the median")
{
    HISTOGRAM values;
    values.set_min_max(0, 20);
    const int counts[] = {50, 0, 0, 1, 2, 3, 46, 48, 48, 47, 5};
    for (int i = 0; i < 11; ++i)
        values.add(i, counts[i]);
    CHECK(values.modian() == 7); // from 6 on: 7 is the best, and 8 as good
}

TEST_CASE("least-squares fits")
{
    LINLSQ line;
    for (int x = 0; x < 3; ++x)
        line.add(x, 2 * x + 1, 1);
    CHECK(line.m() == 2);
    CHECK(line.c(2) == 1);
    CHECK(line.rms(2, 1) == 0);
    CHECK(line.spearman() == 1);
    line.add(7, 2, 1);
    CHECK(line.m() == Approx(-0.0172414)); // numpy.polyfit
    line.remove(7, 2);
    CHECK(line.m() == Approx(2));
    line.clear();
    line.add(1, 1, 1);
    line.add(1, 5, 1);
    CHECK(line.m() == 0);

    PLANELSQ plane;
    for (int i = 0; i < 9; ++i)
        plane.add(i % 3, i / 3, 2 * (i % 3) - 3 * (i / 3) + 4, 1 + i);
    CHECK(plane.a() == Approx(2));
    CHECK(plane.b() == Approx(-3));
    CHECK(plane.c(2, -3) == Approx(4));
    CHECK(plane.rms(2, -3, 3) == Approx(1));
}
