// The outline of a letter: where the ink of each of its rows begins and ends.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "print/place.h"

namespace reading {

struct InkRow {
    int left, right, ink; // from the left side of the letter's box; pixels between the two ends
    int width() const { return right - left; }
};

inline std::vector<InkRow> rows_of(const PlacedLetter &letter)
{
    const Box &box = letter.box;
    std::vector<InkRow> rows(size_t(box.height()), {box.width(), 0, 0});
    for (const Run &run : letter.ink) {
        InkRow &row = rows[size_t(run.y - box.top)];
        row.left = std::min(row.left, run.left - box.left);
        row.right = std::max(row.right, run.right - box.left);
        row.ink += run.right - run.left;
    }
    return rows;
}

// The row at a share of the height; 0 is the highest one.
inline const InkRow &row_at(const std::vector<InkRow> &rows, float height)
{
    return rows[std::min(rows.size() - 1, size_t(height * float(rows.size())))];
}

} // namespace reading
