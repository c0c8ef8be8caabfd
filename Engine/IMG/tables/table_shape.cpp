// Tables that follow their zone: another size, another scale, a turned page.

#include <algorithm>

#include "IMG/cells.h"
#include "IMG/lines/turn.h"
#include "qvkit/kernels.h"

int32_t CTable::Resize(POINT shift, SIZE size)
{
    // Outer edges stay outer edges; what lies between moves against the origin.
    const auto move = [](int32_t &near, int32_t &far, int32_t by, int32_t before, int32_t after) {
        near = near == 0 ? 0 : near - by;
        far = far >= before ? after : far - by;
    };
    // A cell whose rest lies within the margin of the other side is gone; edges that near to a side snap to it.
    const auto fits = [](int32_t &near, int32_t &far, int32_t least, int32_t after) {
        if (near > after - least || far < least)
            return false;
        near = near < least ? 0 : near;
        far = far > after - least ? after : far;
        return true;
    };
    const int32_t across = margin(VERTICAL_LINE, resolution_), down = margin(HORIZONTAL_LINE, resolution_);
    std::vector<CELL_INFO> kept;
    for (CELL_INFO cell : cells_) {
        RECT &r = cell.rect;
        move(r.left, r.right, shift.x, size_.cx, size.cx);
        move(r.top, r.bottom, shift.y, size_.cy, size.cy);
        if (fits(r.left, r.right, across, size.cx) && fits(r.top, r.bottom, down, size.cy))
            kept.push_back(cell);
    }
    cells_ = std::move(kept);
    size_ = size;
    Sort();
    return 1;
}

int32_t CTable::Rescale(SIZE size)
{
    const auto scale = [](int32_t &value, int32_t before, int32_t after) {
        if (before > 0) // a zone without recognition may have been empty
            value = int32_t(value * (double(after) / before) + 0.5);
    };
    for (CELL_INFO &cell : cells_) {
        scale(cell.rect.left, size_.cx, size.cx);
        scale(cell.rect.right, size_.cx, size.cx);
        scale(cell.rect.top, size_.cy, size.cy);
        scale(cell.rect.bottom, size_.cy, size.cy);
    }
    size_ = size;
    return 1;
}

namespace {

// Where each border of a turned cell comes from: left, top, right, bottom.
struct Sources {
    int32_t left, top, right, bottom;
};

Sources border_sources(int32_t rotation)
{
    Sources from{SIDE_LEFT, SIDE_TOP, SIDE_RIGHT, SIDE_BOTTOM};
    switch (rotation & ~IMG_ROTATE_MIRROR) {
    case IMG_ROTATE_RIGHT: from = {SIDE_BOTTOM, SIDE_LEFT, SIDE_TOP, SIDE_RIGHT}; break;
    case IMG_ROTATE_DOWN: from = {SIDE_RIGHT, SIDE_BOTTOM, SIDE_LEFT, SIDE_TOP}; break;
    case IMG_ROTATE_LEFT: from = {SIDE_TOP, SIDE_RIGHT, SIDE_BOTTOM, SIDE_LEFT}; break;
    }
    if (rotation & IMG_ROTATE_MIRROR) {
        if (swaps_sides(rotation))
            std::swap(from.top, from.bottom);
        else
            std::swap(from.left, from.right);
    }
    return from;
}

CELL_INFO turned(const CELL_INFO &cell, SIZE size, int32_t rotation)
{
    const Sources from = border_sources(rotation);
    CELL_INFO out = cell;
    out.rect = turned(cell.rect, size.cx, size.cy, rotation);
    set_border(out, SIDE_LEFT, get_border(cell, from.left));
    set_border(out, SIDE_TOP, get_border(cell, from.top));
    set_border(out, SIDE_RIGHT, get_border(cell, from.right));
    set_border(out, SIDE_BOTTOM, get_border(cell, from.bottom));
    return out;
}

} // namespace

// What were columns are rows now, and rows have to run through: edges that nearly meet are brought into line, and a
// cell that reaches over a row is cut there, without a border.
ZOVERR CTable::Rotate(int32_t rotation)
{
    for (CELL_INFO &cell : cells_)
        cell = turned(cell, size_, rotation);
    if (swaps_sides(rotation)) {
        std::swap(size_.cx, size_.cy);
        std::swap(resolution_.cx, resolution_.cy);
    }
    Sort();
    const int32_t least = margin(HORIZONTAL_LINE, resolution_);
    std::vector<int32_t> rows;
    for (size_t i = 0; i < cells_.size(); i++) {
        const int32_t top = cells_[i].rect.top;
        if (rows.empty() || top >= rows.back() + std::max(least, 1)) {
            rows.push_back(top);
            continue;
        }
        for (CELL_INFO &cell : cells_)
            for (int32_t RECT::*edge : {&RECT::top, &RECT::bottom})
                if (cell.rect.*edge == top)
                    cell.rect.*edge = rows.back();
    }
    std::erase_if(cells_, [](const CELL_INFO &cell) { return RIsRectEmpty(&cell.rect); });
    EndSelection();
    for (int32_t y : rows)
        for (size_t i = 0, count = cells_.size(); i < count; i++)
            if (can_cut(cells_[i], HORIZONTAL_LINE, y, std::max(least, 1)))
                cells_.push_back(cut_cell(cells_[i], HORIZONTAL_LINE, y, {0, 0}));
    return Sort();
}
