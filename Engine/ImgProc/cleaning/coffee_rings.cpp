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
        if (determinant <= 0)
            return;
        const double dx = (uz * vv - vz * uv) / determinant, dy = (vz * uu - uz * uv) / determinant;
        radius = std::sqrt(dx * dx + dy * dy + (uu + vv) / double(cells.size()));
        x += dx, y += dy;
    }

    double distance(const POINT &cell) const { return std::hypot(cell.x - x, cell.y - y) - radius; }
};

bool is_ring(const Cells &cells)
{
    constexpr double SMALLEST = 0.6, LARGEST = 2.5;  // inches, from the middle
    constexpr double UNEVEN = 16;                    // parts of that, which the rim may leave the circle by
    constexpr int SECTORS = 36, FEWEST_SECTORS = 10; // all around; a shorter arc may be anything
    const Circle circle(cells);
    if (circle.radius < SMALLEST * CellGrid::PER_INCH || circle.radius > LARGEST * CellGrid::PER_INCH)
        return false;
    double squares = 0;
    std::bitset<SECTORS> seen;
    for (const POINT &cell : cells) {
        const double away = circle.distance(cell), angle = std::atan2(cell.y - circle.y, cell.x - circle.x);
        squares += away * away;
        seen.set(size_t((angle / M_PI + 1) / 2 * (SECTORS - 1)));
    }
    return UNEVEN * std::sqrt(squares / double(cells.size())) < circle.radius && seen.count() >= FEWEST_SECTORS;
}

} // namespace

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
    constexpr size_t FEWEST = 40;
    constexpr int LETTERS = 4; // cells with ink
    std::vector<Cells> rings;
    if (cells.lightest.empty())
        return rings;
    const int paper = median(cells.lightest);
    std::vector<bool> stained(cells.lightest.size());
    for (size_t i = 0; i < stained.size(); ++i)
        stained[i] = 10 * cells.lightest[i] < 9 * paper && 10 * cells.lightest[i] > 3 * paper;
    const auto take = [&](int x, int y) {
        const bool isNew = stained[cells.at(x, y)];
        stained[cells.at(x, y)] = false;
        return isNew;
    };
    const auto has_ink = [&](const POINT &cell) {
        const size_t i = cells.at(cell.x, cell.y);
        return 2 * cells.darkest[i] < cells.lightest[i];
    };
    const RECT all = {0, 0, cells.across, cells.down};
    each_cell(all, [&](int x, int y) {
        if (Cells region = joined_cells(all, {x, y}, take);
            region.size() >= FEWEST && is_ring(region) &&
            std::count_if(region.begin(), region.end(), has_ink) >= LETTERS)
            rings.push_back(std::move(region));
    });
    return rings;
}
