// The cells of a grid, and those that hang together there, for the library and its modules.
#pragma once

#include <vector>

#include "rects.h"

// Line by line.
template <class Use>
void each_cell(const RECT &area, Use use)
{
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            use(x, y);
}

// All that hangs together with a cell, edge to edge or by a corner. take(x, y) tells whether a cell of the grid belongs to it and
// was not taken yet; from then on it is.
template <class Take>
std::vector<POINT> joined_cells(const RECT &grid, POINT from, Take take)
{
    std::vector<POINT> cells;
    const auto visit = [&](int x, int y) {
        if (take(x, y))
            cells.push_back({x, y});
    };
    visit(from.x, from.y);
    for (size_t i = 0; i < cells.size(); ++i) {
        const auto [x, y] = cells[i];
        each_cell(Intersect({x - 1, y - 1, x + 2, y + 2}, grid), visit);
    }
    return cells;
}

inline RECT bounds_of(const std::vector<POINT> &cells)
{
    RECT bounds{};
    for (const auto &[x, y] : cells)
        bounds = Hull(bounds, {x, y, x + 1, y + 1});
    return bounds;
}
