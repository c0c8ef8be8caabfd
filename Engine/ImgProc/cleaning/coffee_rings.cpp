/*
 * Finds rings paler than print on a sheet divided into square cells, and returns the cells of each
 * ring. The grid keeps a lightest and a darkest grey for each cell; find_rings takes the median of
 * the lightest as paper and marks cells that are darker, but not black, as stained. Joined stained
 * cells go to rings_in, which tries one circle for the whole group and then peels off circles one
 * by one. Each accepted circle is walked again on the grid, so that the result also holds cells
 * too pale to be stained.
 */
#include "ImgProc/cleaning/coffee_rings.h"

#include <algorithm>
#include <bitset>
#include <cmath>

#include "joined_cells.h"
#include "medians.h"

namespace {

using Cells = std::vector<POINT>;

// The circle that fits best, by least squares.
struct Circle {
    double x = 0, y = 0, radius = 0;

    Circle() = default;
    // Measured from the centroid, the fit comes down to two linear equations for the centre's
    // offset (dx, dy). The squared radius is the offset's squared length plus the mean squared
    // distance from the centroid.
    explicit Circle(const Cells &cells)
    {
        for (const POINT &cell : cells)
            x += cell.x, y += cell.y;
        x /= double(cells.size()), y /= double(cells.size());
        double uu = 0, vv = 0, uv = 0, uz = 0, vz = 0;
        for (const POINT &cell : cells) {
            const double u = cell.x - x, v = cell.y - y, z = u * u + v * v;
            uu += u * u, vv += v * v, uv += u * v, uz += u * z, vz += v * z;
        }
        const double determinant = 2 * (uu * vv - uv * uv);
        // Cells in one line or in one place have no circle: the radius stays 0, which may_be_ring
        // refuses.
        if (determinant <= 0)
            return;
        const double dx = (uz * vv - vz * uv) / determinant, dy = (vz * uu - uz * uv) / determinant;
        radius = std::sqrt(dx * dx + dy * dy + (uu + vv) / double(cells.size()));
        x += dx, y += dy;
    }

    double distance(const POINT &cell) const { return std::hypot(cell.x - x, cell.y - y) - radius; }
    static constexpr double NEAR = 1.5; // cells
    bool meets(const POINT &cell) const { return std::abs(distance(cell)) < NEAR; }
    RECT bounds() const
    {
        const double reach = radius + 2 * NEAR;
        return {int(x - reach), int(y - reach), int(x + reach) + 1, int(y + reach) + 1};
    }
    bool may_be_ring() const
    {
        constexpr double SMALLEST = 0.6, LARGEST = 2.5; // inches
        return radius >= SMALLEST * CellGrid::PER_INCH && radius <= LARGEST * CellGrid::PER_INCH;
    }
};

bool is_ring(const Cells &cells)
{
    constexpr double UNEVEN = 16;                    // parts of the radius, which the rim may leave the circle by
    constexpr int SECTORS = 36, FEWEST_SECTORS = 10; // all around; a shorter arc may be anything
    const Circle circle(cells);
    if (!circle.may_be_ring())
        return false;
    double squares = 0;
    std::bitset<SECTORS> seen;
    for (const POINT &cell : cells) {
        const double away = circle.distance(cell), angle = std::atan2(cell.y - circle.y, cell.x - circle.x);
        squares += away * away;
        // Angles from -pi to pi map to 0 to 35; angle 0 gives 17.5 and so bit 17. With SECTORS as
        // the factor, pi itself would give 36, where set throws.
        seen.set(size_t((angle / M_PI + 1) / 2 * (SECTORS - 1)));
    }
    // At a radius of 32 cells the root mean square distance must stay below 2 cells.
    return UNEVEN * std::sqrt(squares / double(cells.size())) < circle.radius && seen.count() >= FEWEST_SECTORS;
}

constexpr size_t FEWEST = 40; // cells of a ring

// The circle that most of a few attempts' cells lie on.
Circle likely_circle(const Cells &cells)
{
    constexpr size_t ATTEMPTS = 200, STRIDES[] = {7919, 104729, 1299709}; // far from each other among the cells
    // If no attempt fits, this keeps radius 0 at the grid's corner. At most four cells meet it,
    // too few for rings_in, which then stops.
    Circle likely;
    ptrdiff_t most = 0;
    for (size_t i = 1; i <= ATTEMPTS; ++i) {
        const Circle circle({cells[i * STRIDES[0] % cells.size()], cells[i * STRIDES[1] % cells.size()],
                             cells[i * STRIDES[2] % cells.size()]});
        const auto on = std::ranges::count_if(cells, [&](const POINT &cell) { return circle.meets(cell); });
        if (circle.may_be_ring() && on > most)
            most = on, likely = circle;
    }
    return likely;
}

// A cup that was put down twice leaves rings that cross, and others meet a shaded box.
std::vector<Circle> rings_in(Cells cells)
{
    constexpr size_t MOST = 1200; // cells: photographs have more
    constexpr int BESIDE = 4;     // cells from the circle
    if (cells.size() < FEWEST || cells.size() > MOST)
        return {};
    if (is_ring(cells))
        return {Circle(cells)};
    std::vector<Circle> rings;
    while (cells.size() >= FEWEST) {
        const Circle circle = likely_circle(cells);
        const auto others = std::partition(cells.begin(), cells.end(), [&](const POINT &c) { return circle.meets(c); });
        const Cells ring(cells.begin(), others);
        cells.erase(cells.begin(), others);
        const auto beside =
            std::ranges::count_if(cells, [&](const POINT &cell) { return std::abs(circle.distance(cell)) < BESIDE; });
        // Many remaining cells close by mean that the circle runs through a filled area: with 60
        // cells on it, 31 beside it end the search. Rings found before are kept.
        if (ring.size() < FEWEST || !is_ring(ring) || 2 * size_t(beside) > ring.size())
            break;
        rings.push_back(circle);
    }
    return rings;
}

} // namespace

// At 300 dpi a cell has 15 pixels a side. Pixels left over at the right and at the bottom belong
// to no cell.
CellGrid::CellGrid(const Sheet &sheet)
    : size(std::max(4, std::min(sheet.dpi_across(false), sheet.dpi_along(false)) / PER_INCH)),
      across(sheet.pixels.width / size), down(sheet.pixels.height / size), lightest(size_t(across) * size_t(down)),
      darkest(lightest)
{
    GreyLines grey(sheet);
    std::vector<uint8_t> light(size_t(sheet.pixels.width)), dark(light);
    for (int row = 0; row < down; ++row) {
        std::fill(light.begin(), light.end(), 0);
        std::fill(dark.begin(), dark.end(), 255);
        for (int y = row * size; y < (row + 1) * size; y += std::max(1, size / 4)) {
            const uint8_t *const line = grey(y);
            std::transform(light.begin(), light.end(), line, light.begin(), lighter);
            std::transform(dark.begin(), dark.end(), line, dark.begin(), darker);
        }
        for (int x = 0; x < across; ++x) {
            lightest[at(x, row)] = *std::max_element(light.begin() + x * size, light.begin() + (x + 1) * size);
            darkest[at(x, row)] = *std::min_element(dark.begin() + x * size, dark.begin() + (x + 1) * size);
        }
    }
}

std::vector<Cells> find_rings(const CellGrid &cells)
{
    constexpr int LETTERS = 4; // cells with ink
    std::vector<Cells> rings;
    if (cells.lightest.empty())
        return rings;
    const int paper = median(cells.lightest);
    // With paper at 240, a lightest value up to 72 is black, and 73 to 215 is stained.
    const auto is_black = [&](int x, int y) { return 10 * cells.lightest[cells.at(x, y)] <= 3 * paper; };
    const auto has_ink = [&](const POINT &cell) {
        const size_t i = cells.at(cell.x, cell.y);
        return 2 * cells.darkest[i] < cells.lightest[i];
    };
    const RECT all = {0, 0, cells.across, cells.down};
    std::vector<bool> stained(cells.lightest.size());
    each_cell(all, [&](int x, int y) {
        stained[cells.at(x, y)] = 10 * cells.lightest[cells.at(x, y)] < 9 * paper && !is_black(x, y);
    });
    // Answers true once for each stained cell, so that no two groups share one. The old value
    // needs the type bool: auto would hold a reference into the vector and read false after the
    // clearing.
    const auto take = [&](int x, int y) {
        const bool isNew = stained[cells.at(x, y)];
        stained[cells.at(x, y)] = false;
        return isNew;
    };
    each_cell(all, [&](int x, int y) {
        for (const Circle &circle : rings_in(joined_cells(all, {x, y}, take))) {
            Cells ring; // with its palest parts
            // The band reaches 3 cells to each side, the margin that bounds adds. It can't ask for
            // stains, since take has cleared them.
            each_cell(Intersect(circle.bounds(), all), [&](int u, int v) {
                if (std::abs(circle.distance({u, v})) < 2 * Circle::NEAR && !is_black(u, v))
                    ring.push_back({u, v});
            });
            // Rings that hardly touch print are dropped. A cell counts as inked when its darkest
            // value is below half its lightest, such as 80 against 180.
            if (std::ranges::count_if(ring, has_ink) >= LETTERS)
                rings.push_back(std::move(ring));
        }
    });
    return rings;
}
