// A small network tells how much a shape looks like an upright letter. It is asked about each letter in all eight ways, so it
// prefers none by itself. bench/letter_ways.py teaches it letters of many fonts and scripts, as they show through paper.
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

using Likely = std::array<float, LetterWays::KINDS>;

Likely looks_upright(const Shape &shape)
{
    std::array<float, HIDDEN> sums;
    std::copy(std::begin(BIAS), std::end(BIAS), sums.begin());
    for (size_t i = 0; i < shape.size(); ++i)
        for (size_t j = 0; j < HIDDEN; ++j)
            sums[j] += shape[i] * IN[i][j];
    Likely result{};
    for (size_t j = 0; j < HIDDEN; ++j)
        for (size_t kind = 0; kind < result.size(); ++kind)
            result[kind] += std::max(sums[j], 0.f) * OUT[j][kind];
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

} // namespace

LetterWays &LetterWays::operator+=(const LetterWays &other)
{
    for (size_t way = 0; way < logs.size(); ++way)
        for (size_t kind = 0; kind < KINDS; ++kind)
            logs[way][kind] += other.logs[way][kind];
    letters += other.letters;
    return *this;
}

// One of the ways, whatever the kind.
float LetterWays::any_of(std::initializer_list<size_t> ways) const
{
    float most = -INFINITY, sum = 0;
    for (const size_t way : ways)
        most = std::max(most, *std::ranges::max_element(logs[way]));
    for (const size_t way : ways)
        for (const float log : logs[way])
            sum += std::exp(log - most);
    return most + std::log(sum);
}

float LetterWays::level() const { return any_of({0, 2, 4, 6}) - any_of({1, 3, 5, 7}); }

float LetterWays::upright(bool lying) const { return lying ? any_of({3}) - any_of({1}) : any_of({0}) - any_of({2}); }

float LetterWays::own_side(bool lying) const
{
    const size_t first = lying ? 1 : 0;
    return any_of({first, first + 2}) - any_of({first + 4, first + 6});
}

LetterWays ways_of(const BitmapView &page, const RECT &letter)
{
    LetterWays ways;
    ways.letters = 1;
    Shape shape = shape_of(page, letter);
    for (size_t turns = 0; turns < 4; ++turns, shape = turned_left(shape)) {
        ways.logs[turns] = looks_upright(shape);
        ways.logs[turns + 4] = looks_upright(mirrored(shape));
    }
    return ways;
}
