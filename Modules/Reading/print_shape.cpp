#include "print_shape.h"

#include <algorithm>
#include <cstdlib>

namespace reading {

PrintShape measure_shape(const Bitmap &page, const Box &box)
{
    constexpr int COLUMNS = PrintShape::COLUMNS, ROWS = PrintShape::ROWS;
    PrintShape shape{box, {}};
    for (int row = 0; row < ROWS; ++row) {
        const int top = box.top + row * box.height() / ROWS;
        const int bottom = std::max(top + 1, box.top + (row + 1) * box.height() / ROWS);
        for (int column = 0; column < COLUMNS; ++column) {
            const int left = box.left + column * box.width() / COLUMNS;
            const int right = std::max(left + 1, box.left + (column + 1) * box.width() / COLUMNS);
            int black = 0;
            for (int y = top; y < bottom; ++y)
                for (int x = left; x < right; ++x)
                    black += page.is_black(x, y);
            shape.parts[size_t(row * COLUMNS + column)] = uint8_t(255 * black / ((right - left) * (bottom - top)));
        }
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

} // namespace reading
