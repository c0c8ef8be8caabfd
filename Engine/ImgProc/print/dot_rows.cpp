// Dots at equal distances in rows and columns: leaders, dotted lines, patterns. They are no letters of dots.

#include <cmath>

#include "ImgProc/print/dot_marks.h"
#include "qvkit/kernels.h"

namespace {

// Finds small shapes that stand at even distances and adds them to the regular and wide counts.
// Both searches first drop shapes that disagree with a later neighbour, then gather the rest into
// rows or columns and count the gaps that stay equal. A row or the whole set of column dots is
// accepted when even gaps reach three quarters of its number. Both rely on shapes ordered by top
// edge.
constexpr size_t FEWEST = 10, SHORTEST_COLUMN = 6;

RECT window_around(const RECT &box, int left, int above, int right, int below, SIZE zone)
{
    // Clipped to the zone, so the window never reaches outside it.
    return {std::max(box.left - left, 0), std::max(box.top - above, 0), std::min(box.right + right, zone.cx),
            std::min(box.bottom + below, zone.cy)};
}

// Whether all later shapes in the window stand where the shape itself does.
template <class Agree>
bool agrees_with_neighbours(const std::vector<RECT> &shapes, size_t i, const RECT &window, Agree agree)
{
    // The order by top edge allows the loop to stop at the first shape below the window. Only
    // later shapes are tested, so of two that disagree, the earlier one fails here.
    for (size_t j = i + 1; j < shapes.size() && shapes[j].top < window.bottom; ++j)
        if (ROverlapRect(&window, &shapes[j]) && !agree(shapes[i], shapes[j]))
            return false;
    return true;
}

void sort_by_left(std::vector<RECT> &boxes)
{
    std::stable_sort(boxes.begin(), boxes.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
}

// Gaps that equal the one before, counted over boxes in order.
template <class Gap, class Aligned>
size_t even_gaps(const std::vector<RECT> &boxes, int tolerance, Gap gap_between, Aligned aligned)
{
    size_t even = 0;
    // Needs at least two boxes, which the callers' minimum numbers ensure. The first gap is
    // compared with itself and counts as even if its boxes are aligned.
    int expected = gap_between(boxes[0], boxes[1]);
    for (size_t i = 1; i < boxes.size(); ++i) {
        const int gap = gap_between(boxes[i - 1], boxes[i]);
        // The expected gap stays while gaps are even, so slow drift is not followed. With
        // tolerance 6, gaps 10, 14, 18 count two: 18 is 8 away from 10 and becomes the new
        // measure.
        if (std::abs(expected - gap) < tolerance && aligned(boxes[i - 1], boxes[i]))
            ++even;
        else
            expected = gap;
    }
    return even;
}

struct Row {
    std::vector<RECT> boxes;
    int wide = 0;
};

void add_row(Row row, const DotSizes &sizes, DotCounts &counts)
{
    const size_t n = row.boxes.size();
    // This also catches an empty row, for which even_gaps would read boxes that are not there.
    if (n < FEWEST)
        return;
    sort_by_left(row.boxes);
    const size_t even = even_gaps(
        row.boxes, sizes.xres / 50, [](const RECT &a, const RECT &b) { return b.left - a.right; },
        [&](const RECT &a, const RECT &b) { return std::abs(a.top - b.top) < sizes.yres / 50; });
    // Twelve boxes have eleven gaps, of which nine must be even.
    if (even < 3 * n / 4)
        return;
    counts.regular += int(n) - row.wide;
    counts.wide += row.wide;
}

} // namespace

void count_dot_rows(const std::vector<RECT> &shapes, const std::vector<RECT> &squares, const DotSizes &sizes, SIZE zone,
                    DotCounts &counts)
{
    const int tolerance = sizes.yres / 75;
    const auto apart = [](const RECT &a, const RECT &b) {
        return std::max(std::abs(a.top - b.top), std::abs(a.bottom - b.bottom));
    };
    Row row;
    for (size_t i = 0; i < shapes.size(); ++i) {
        const RECT &box = shapes[i];
        const int width = box.right - box.left;
        const RECT window = window_around(box, sizes.xres / 25, 0, sizes.xres / 25, sizes.yres / 30, zone);
        if (width >= 3 * sizes.dotWidth || box.bottom - box.top >= sizes.dotHeight ||
            !agrees_with_neighbours(shapes, i, window,
                                    [&](const RECT &a, const RECT &b) { return apart(a, b) < tolerance; }))
            continue;
        // The first box is the measure for the whole row, so a row cannot slide down step by step.
        if (row.boxes.empty() || apart(row.boxes.front(), box) <= tolerance) {
            row.boxes.push_back(box);
            row.wide += width > sizes.dotWidth;
            continue;
        }
        // Squares were kept out of the shapes for their size, but may be dots of the same leader.
        // They can be appended in any order, since add_row sorts by left edge.
        for (const RECT &square : squares)
            if (apart(row.boxes.front(), square) <= tolerance)
                row.boxes.push_back(square);
        add_row(std::move(row), sizes, counts);
        // The row was moved from, so it is filled anew, starting with the box that did not fit.
        row = {{box}, 0};
    }
    add_row(std::move(row), sizes, counts);
}

void count_dot_columns(const std::vector<RECT> &shapes, const DotSizes &sizes, SIZE zone, DotCounts &counts)
{
    const int tolerance = sizes.xres / 75;
    const auto apart = [](const RECT &a, const RECT &b) {
        return std::max(std::abs(a.left - b.left), std::abs(a.right - b.right));
    };
    std::vector<RECT> dots;
    for (size_t i = 0; i < shapes.size(); ++i) {
        const RECT window =
            window_around(shapes[i], sizes.xres / 30, sizes.yres / 25, sizes.xres / 30, sizes.yres / 25, zone);
        if (sizes.is_dot(shapes[i]) && agrees_with_neighbours(shapes, i, window, [&](const RECT &a, const RECT &b) {
                return apart(a, b) < tolerance;
            }))
            dots.push_back(shapes[i]);
    }
    if (dots.size() < FEWEST)
        return;
    sort_by_left(dots);
    size_t even = 0;
    for (size_t start = 0, end; start < dots.size(); start = end) {
        // Each dot is compared with the one before it, not with the first, so a group may spread
        // wider than the tolerance.
        for (end = start + 1; end < dots.size() && apart(dots[end - 1], dots[end]) <= tolerance;)
            ++end;
        // Dots of short groups add no even gaps but still count in the total below.
        if (end - start < SHORTEST_COLUMN)
            continue;
        std::vector<RECT> column(dots.begin() + std::ptrdiff_t(start), dots.begin() + std::ptrdiff_t(end));
        std::stable_sort(column.begin(), column.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        even += even_gaps(
            column, sizes.yres / 50, [](const RECT &a, const RECT &b) { return b.top - a.bottom; },
            [&](const RECT &a, const RECT &b) { return std::abs(a.left - b.left) < sizes.xres / 50; });
    }
    // All dots are added or none. Of 20 dots, two columns of 8 give at most 14 even gaps, which is
    // less than 15.
    if (even >= 3 * dots.size() / 4)
        counts.regular += int(dots.size());
}
