// The ink is set upright by its moments and drawn into a small grey picture of fixed height. Narrow digits are widened, or
// a 1 would be all slant. What is kept are the directions of the edges, counted for each part of the picture.
#include "digit_shape.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace handprint {
namespace {

constexpr int CANVAS = 24;
constexpr float DRAWN = 18; // height or width of the digit on it
constexpr double PI = 3.14159265358979;

struct Point {
    float x, y;
};

std::vector<Point> black_pixels(Pix *ink, float radians)
{
    std::vector<Point> points;
    const int width = pixGetWidth(ink), height = pixGetHeight(ink), words = pixGetWpl(ink);
    const float c = std::cos(radians), s = std::sin(radians);
    const uint32_t *line = pixGetData(ink);
    for (int y = 0; y < height; ++y, line += words)
        for (int x = 0; x < width; ++x)
            if (line[x / 32] >> (31 - x % 32) & 1)
                points.push_back({c * float(x) - s * float(y), s * float(x) + c * float(y)});
    return points;
}

void set_upright(std::vector<Point> &points)
{
    double meanX = 0, meanY = 0, mixed = 0, upright = 0;
    for (const Point &p : points) {
        meanX += p.x / double(points.size());
        meanY += p.y / double(points.size());
    }
    for (const Point &p : points) {
        mixed += (p.x - meanX) * (p.y - meanY);
        upright += (p.y - meanY) * (p.y - meanY);
    }
    const float slant = upright > 0 ? float(std::clamp(mixed / upright, -1.0, 1.0)) : 0;
    for (Point &p : points)
        p.x -= slant * float(p.y - meanY);
}

using Canvas = std::array<float, CANVAS * CANVAS>;

Canvas draw(const std::vector<Point> &points)
{
    const auto [left, right] =
        std::minmax_element(points.begin(), points.end(), [](const Point &a, const Point &b) { return a.x < b.x; });
    const auto [top, bottom] =
        std::minmax_element(points.begin(), points.end(), [](const Point &a, const Point &b) { return a.y < b.y; });
    const float width = right->x - left->x + 1, height = bottom->y - top->y + 1;
    float scaleX = DRAWN / std::max(width, height), scaleY = scaleX;
    if (width < height)
        scaleX = DRAWN * float(std::sqrt(std::sin(PI / 2 * double(width / height)))) / width;
    const float middleX = (left->x + right->x) / 2, middleY = (top->y + bottom->y) / 2;
    const int parts = int(std::ceil(std::max(scaleX, scaleY))); // of a pixel that is larger than those drawn
    const float share = scaleX * scaleY / float(parts * parts);
    Canvas canvas{};
    for (const Point &p : points)
        for (int part = 0; part < parts * parts; ++part) {
            const float offsetX = (float(part % parts) + 0.5f) / float(parts) - 0.5f,
                        offsetY = (float(part / parts) + 0.5f) / float(parts) - 0.5f;
            const float x = (p.x + offsetX - middleX) * scaleX + CANVAS / 2 - 0.5f,
                        y = (p.y + offsetY - middleY) * scaleY + CANVAS / 2 - 0.5f;
            const int column = int(x), row = int(y);
            if (x < 0 || y < 0 || column + 1 >= CANVAS || row + 1 >= CANVAS)
                continue;
            const float right2 = x - float(column), below = y - float(row);
            float *at = &canvas[size_t(row * CANVAS + column)];
            at[0] += (1 - right2) * (1 - below) * share;
            at[1] += right2 * (1 - below) * share;
            at[CANVAS] += (1 - right2) * below * share;
            at[CANVAS + 1] += right2 * below * share;
        }
    return canvas;
}

Canvas smooth(const Canvas &canvas)
{
    Canvas result = canvas;
    for (int y = 1; y < CANVAS - 1; ++y)
        for (int x = 1; x < CANVAS - 1; ++x) {
            const float *at = &canvas[size_t(y * CANVAS + x)];
            const auto row = [](const float *p) { return p[-1] + 2 * p[0] + p[1]; };
            result[size_t(y * CANVAS + x)] = std::min(1.0f, (row(at - CANVAS) + 2 * row(at) + row(at + CANVAS)) / 16);
        }
    return result;
}

// Shares a value between the two nearest of `count` places.
template <class Add>
void spread(float position, int count, Add &&add)
{
    const int place = int(std::floor(position));
    const float rest = position - float(place);
    if (place >= 0)
        add(place, 1 - rest);
    if (place + 1 < count)
        add(place + 1, rest);
}

Shape edges_of(const Canvas &canvas)
{
    Shape shape{};
    for (int y = 1; y < CANVAS - 1; ++y)
        for (int x = 1; x < CANVAS - 1; ++x) {
            const float *at = &canvas[size_t(y * CANVAS + x)], *above = at - CANVAS, *below = at + CANVAS;
            const float across = above[1] + 2 * at[1] + below[1] - above[-1] - 2 * at[-1] - below[-1],
                        down = below[-1] + 2 * below[0] + below[1] - above[-1] - 2 * above[0] - above[1];
            const float strength = std::hypot(across, down);
            if (strength < 0.01f)
                continue;
            float direction = float(std::atan2(down, across) / (2 * PI)) * SHAPE_DIRECTIONS;
            if (direction < 0)
                direction += SHAPE_DIRECTIONS;
            const int first = int(direction) % SHAPE_DIRECTIONS, second = (first + 1) % SHAPE_DIRECTIONS;
            const float rest = direction - std::floor(direction);
            const auto cell = [](int pixel) { return (float(pixel) + 0.5f) * SHAPE_GRID / CANVAS - 0.5f; };
            spread(cell(y), SHAPE_GRID, [&](int row, float rowShare) {
                spread(cell(x), SHAPE_GRID, [&](int column, float columnShare) {
                    float *sums = &shape[size_t((row * SHAPE_GRID + column) * SHAPE_DIRECTIONS)];
                    const float weight = strength * rowShare * columnShare;
                    sums[first] += weight * (1 - rest);
                    sums[second] += weight * rest;
                });
            });
        }
    return shape;
}

} // namespace

Shape shape_of(Pix *ink, float radians)
{
    std::vector<Point> points = black_pixels(ink, radians);
    if (points.empty())
        return {};
    set_upright(points);
    Shape shape = edges_of(smooth(draw(points)));
    float squares = 0;
    for (float &value : shape) {
        squares += value;
        value = std::sqrt(value); // a few strong edges do not outweigh all others
    }
    for (float &value : shape)
        value /= std::sqrt(std::max(squares, 1e-12f));
    return shape;
}

} // namespace handprint
