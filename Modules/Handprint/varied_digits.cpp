#include "varied_digits.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace handprint {
namespace {

constexpr int SIDE = DRAWN_SIDE;

struct Point {
    float x, y;
};

std::vector<Point> black_points(Pix *ink)
{
    std::vector<Point> points;
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x)
            if (GET_DATA_BIT(pixGetData(ink) + ptrdiff_t(y) * pixGetWpl(ink), x))
                points.push_back({float(x), float(y)});
    return points;
}

std::vector<float> distances_to(Pix *ink)
{
    const std::vector<Point> points = black_points(ink);
    std::vector<float> distances;
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x) {
            float least = float(SIDE * SIDE);
            for (const Point &point : points) {
                const float dx = point.x - float(x), dy = point.y - float(y);
                least = std::min(least, dx * dx + dy * dy);
            }
            distances.push_back(std::sqrt(least));
        }
    return distances;
}

float between(const std::vector<float> &values, float x, float y)
{
    x = std::clamp(x, 0.0f, SIDE - 1.001f);
    y = std::clamp(y, 0.0f, SIDE - 1.001f);
    const int column = int(x), row = int(y);
    const float right = x - float(column), below = y - float(row), *at = &values[size_t(row * SIDE + column)];
    return (at[0] * (1 - right) + at[1] * right) * (1 - below) +
           (at[SIDE] * (1 - right) + at[SIDE + 1] * right) * below;
}

float uniform(std::mt19937 &random, float from, float to)
{
    return from + (to - from) * float(random()) / float(std::mt19937::max());
}

// A wave that bends the paper: its height for each row and column of the drawing.
class Wave {
public:
    Wave(std::mt19937 &random, int side)
    {
        const float height = uniform(random, 0, 2), alongX = uniform(random, -0.1f, 0.1f),
                    alongY = uniform(random, -0.1f, 0.1f), start = uniform(random, 0, 6.28f);
        for (int i = 0; i < side; ++i) {
            const float at = (float(i) + 0.5f) * SIDE / float(side);
            columns_.push_back({height * std::cos(alongX * at), height * std::sin(alongX * at)});
            rows_.push_back({std::cos(alongY * at + start), std::sin(alongY * at + start)});
        }
    }
    float at(int column, int row) const
    {
        const Point &x = columns_[size_t(column)], &y = rows_[size_t(row)];
        return x.x * y.y + x.y * y.x;
    }

private:
    std::vector<Point> columns_, rows_; // cosine and sine
};

} // namespace

Strokes::Strokes(Pix *ink)
{
    const PixPtr middle = made(pixThinConnected(ink, L_THIN_FG, 8, 0)), inner = made(pixErodeBrick(nullptr, ink, 3, 3)),
                 edge = made(pixSubtract(nullptr, ink, inner.get()));
    toMiddle_ = distances_to(middle.get());
    toEdge_ = distances_to(edge.get());
    for (const Point &point : black_points(ink))
        toEdge_[size_t(point.y) * SIDE + size_t(point.x)] *= -1;
}

PixPtr Strokes::varied(std::mt19937 &random) const
{
    const bool ownPen = random() % 2;
    const float pen = ownPen ? uniform(random, -1.5f, 1.5f) : uniform(random, 1, 6),
                turn = uniform(random, -0.12f, 0.12f), lean = uniform(random, -0.3f, 0.3f),
                narrow = uniform(random, 0.75f, 1.3f), c = std::cos(turn), s = std::sin(turn);
    const int side = int(uniform(random, 40, 84)); // as coarse as a scan of it
    const std::array<Wave, 4> waves = {Wave(random, side), Wave(random, side), Wave(random, side), Wave(random, side)};
    const float step = float(SIDE) / float(side);
    const std::vector<float> &distances = ownPen ? toEdge_ : toMiddle_;
    PixPtr drawn = made(pixCreate(side, side, 1));
    for (int row = 0; row < side; ++row)
        for (int column = 0; column < side; ++column) {
            const float x = (float(column) + 0.5f) * step - SIDE / 2, y = (float(row) + 0.5f) * step - SIDE / 2,
                        px = (c * x - s * y + lean * y) * narrow + SIDE / 2 + waves[0].at(column, row) +
                             waves[1].at(column, row),
                        py = s * x + c * y + SIDE / 2 + waves[2].at(column, row) + waves[3].at(column, row);
            if (between(distances, px, py) < pen)
                SET_DATA_BIT(pixGetData(drawn.get()) + ptrdiff_t(row) * pixGetWpl(drawn.get()), column);
        }
    return drawn;
}

} // namespace handprint
