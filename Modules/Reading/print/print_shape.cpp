#include "print/print_shape.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>
#include <vector>

namespace reading {

namespace {

// Where so many even parts of a box's side begin, and the end of the last one.
template <size_t COUNT>
std::array<int, COUNT + 1> parts_of(int start, int size)
{
    std::array<int, COUNT + 1> edges;
    for (size_t i = 0; i <= COUNT; ++i)
        edges[i] = start + int(i) * size / int(COUNT);
    return edges;
}

} // namespace

PrintShape measure_shape(const Bitmap &page, const Box &print)
{
    constexpr size_t COLUMNS = PrintShape::COLUMNS, ROWS = PrintShape::ROWS;
    const Box box = common(print, {0, 0, page.width(), page.height()});
    if (box.empty())
        return {print, {}};
    const std::array columns = parts_of<COLUMNS>(box.left, box.width());
    const std::array rows = parts_of<ROWS>(box.top, box.height());
    const auto end_of = [&](size_t column) { return std::max(columns[column] + 1, columns[column + 1]); };
    PrintShape shape{box, {}};
    std::vector<int> before(size_t(box.width()) + 1); // black pixels of a line to the left of each
    for (size_t row = 0; row < ROWS; ++row) {
        const int top = rows[row], bottom = std::max(top + 1, rows[row + 1]);
        std::array<int, COLUMNS> black{};
        for (int y = top; y < bottom; ++y) {
            for (int x = box.left, sum = 0; x < box.right; ++x)
                before[size_t(x - box.left) + 1] = sum += page.is_black(x, y);
            for (size_t column = 0; column < COLUMNS; ++column)
                black[column] += before[size_t(end_of(column) - box.left)] - before[size_t(columns[column] - box.left)];
        }
        for (size_t column = 0; column < COLUMNS; ++column)
            shape.parts[row * COLUMNS + column] =
                uint8_t(255 * black[column] / ((end_of(column) - columns[column]) * (bottom - top)));
    }
    return shape;
}

bool have_one_size(const Box &a, const Box &b)
{
    return std::abs(a.height() - b.height()) * 12 <= a.height() && std::abs(a.width() - b.width()) * 6 <= a.width();
}

float difference(const PrintShape &a, const PrintShape &b)
{
    int sum = 0;
    for (size_t i = 0; i < a.parts.size(); ++i)
        sum += std::abs(a.parts[i] - b.parts[i]);
    return float(sum) / float(a.parts.size());
}

void NearestShapes::add(float difference)
{
    ++count_;
    for (float &other : least_)
        if (difference < other)
            std::swap(difference, other);
}

float NearestShapes::mean(size_t fewest) const
{
    const size_t count = std::min(count_, least_.size());
    return count < fewest ? UNKNOWN : std::accumulate(least_.begin(), least_.begin() + count, 0.0f) / float(count);
}

} // namespace reading
