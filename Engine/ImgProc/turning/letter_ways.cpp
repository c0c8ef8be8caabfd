// A small network tells how much a shape looks like an upright letter. It is asked about each letter in all eight ways, so it
// prefers none by itself. bench/letter_ways.py teaches it letters of many fonts and scripts, soft and bold as they show through paper.
#include "ImgProc/turning/letter_ways.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace {

constexpr int SIDE = 8; // cells of a shape, across and down

#include "ImgProc/turning/letter_ways.inc"

constexpr int HIDDEN = std::size(OUT);

using Shape = std::array<float, SIDE * SIDE>; // shares of ink

Shape shape_of(const BitmapView &page, const RECT &letter)
{
    constexpr int POINTS = 4; // of a cell, across and down
    const auto place = [](int i, int from, int to) { return from + (2 * i + 1) * (to - from) / (2 * POINTS * SIDE); };
    std::array<int, POINTS * SIDE> columns;
    for (int x = 0; x < POINTS * SIDE; ++x)
        columns[size_t(x)] = std::clamp(place(x, letter.left, letter.right), 0, page.width - 1);
    Shape shape{};
    for (int y = 0; y < POINTS * SIDE; ++y) {
        const uint8_t *line = page.line(std::clamp(place(y, letter.top, letter.bottom), 0, page.height - 1));
        for (int x = 0; x < POINTS * SIDE; ++x) {
            const int column = columns[size_t(x)];
            shape[size_t(y / POINTS * SIDE + x / POINTS)] += float(line[column / 8] >> (7 - column % 8) & 1);
        }
    }
    for (float &cell : shape)
        cell /= POINTS * POINTS;
    return shape;
}

float looks_upright(const Shape &shape)
{
    std::array<float, HIDDEN> sums;
    std::copy(std::begin(BIAS), std::end(BIAS), sums.begin());
    for (size_t i = 0; i < shape.size(); ++i)
        for (size_t j = 0; j < HIDDEN; ++j)
            sums[j] += shape[i] * IN[i][j];
    float result = 0;
    for (size_t j = 0; j < HIDDEN; ++j)
        result += std::max(sums[j], 0.f) * OUT[j];
    return result;
}

// As it stands after a quarter turn to the left.
Shape turned_left(const Shape &shape)
{
    Shape turned;
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x)
            turned[size_t(y * SIDE + x)] = shape[size_t(x * SIDE + SIDE - 1 - y)];
    return turned;
}

Shape mirrored(Shape shape)
{
    for (int y = 0; y < SIDE; ++y)
        std::reverse(&shape[size_t(y * SIDE)], &shape[size_t(y * SIDE)] + SIDE);
    return shape;
}

// Of one or the other.
float either(float a, float b) { return std::max(a, b) + std::log1p(std::exp(-std::abs(a - b))); }

} // namespace

LetterWays &LetterWays::operator+=(const LetterWays &other)
{
    for (size_t i = 0; i < logs.size(); ++i)
        logs[i] += other.logs[i];
    return *this;
}

float LetterWays::level() const
{
    return either(either(logs[0], logs[2]), either(logs[4], logs[6])) -
           either(either(logs[1], logs[3]), either(logs[5], logs[7]));
}

float LetterWays::own_side(bool lying) const
{
    const size_t first = lying ? 1 : 0;
    return either(logs[first], logs[first + 2]) - either(logs[first + 4], logs[first + 6]);
}

LetterWays ways_of(const BitmapView &page, const RECT &letter)
{
    LetterWays ways;
    Shape shape = shape_of(page, letter);
    for (size_t turns = 0; turns < 4; ++turns, shape = turned_left(shape)) {
        ways.logs[turns] = looks_upright(shape);
        ways.logs[turns + 4] = looks_upright(mirrored(shape));
    }
    return ways;
}
