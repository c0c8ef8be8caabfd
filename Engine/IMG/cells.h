// The cells of a table seen along one of its two directions, so that rows and columns share their code.
#pragma once

#include <algorithm>

#include "img.h"

enum Side { SIDE_LEFT = 1, SIDE_TOP = 2, SIDE_RIGHT = 3, SIDE_BOTTOM = 4 };

constexpr int32_t CELL_SELECTED = 1; // flag of a cell

struct Border {
    uint8_t width, style;
};

// As an operation on lines takes it.
inline Border line_border(uint8_t width, uint8_t style)
{
    return {std::min<uint8_t>(width, 128), uint8_t(width ? style : 0)};
}

// Of a cell, by side.
constexpr uint8_t CELL_INFO::*BORDER_WIDTHS[] = {nullptr, &CELL_INFO::leftWidth, &CELL_INFO::topWidth,
                                                 &CELL_INFO::rightWidth, &CELL_INFO::bottomWidth};
constexpr uint8_t CELL_INFO::*BORDER_STYLES[] = {nullptr, &CELL_INFO::leftStyle, &CELL_INFO::topStyle,
                                                 &CELL_INFO::rightStyle, &CELL_INFO::bottomStyle};

inline Border get_border(const CELL_INFO &cell, int32_t side)
{
    return {cell.*BORDER_WIDTHS[side], cell.*BORDER_STYLES[side]};
}

inline void set_border(CELL_INFO &cell, int32_t side, Border border)
{
    cell.*BORDER_WIDTHS[side] = border.width;
    cell.*BORDER_STYLES[side] = border.style;
}

// A line's direction: a cell lies between `near` and `far` across it and reaches from `start` to `end` along it.
struct LineAxis {
    int32_t RECT::*near, RECT::*far, RECT::*start, RECT::*end;
    int32_t nearSide, farSide;
};
constexpr LineAxis VERTICAL_LINE{&RECT::left, &RECT::right, &RECT::top, &RECT::bottom, SIDE_LEFT, SIDE_RIGHT};
constexpr LineAxis HORIZONTAL_LINE{&RECT::top, &RECT::bottom, &RECT::left, &RECT::right, SIDE_TOP, SIDE_BOTTOM};

inline const LineAxis &line_of_side(int32_t side)
{
    return side == SIDE_LEFT || side == SIDE_RIGHT ? VERTICAL_LINE : HORIZONTAL_LINE;
}

// How near two lines may come: an eighth of an inch across, a sixteenth down.
inline int32_t margin(const LineAxis &axis, SIZE resolution)
{
    return axis.near == &RECT::left ? int32_t(int64_t{resolution.cx} * 150 / 1200)
                                    : int32_t(int64_t{resolution.cy} * 75 / 1200);
}

// Whether a line crosses a cell far enough from both edges to cut it.
inline bool can_cut(const CELL_INFO &cell, const LineAxis &axis, int32_t position, int32_t least)
{
    return position - cell.rect.*axis.near >= least && cell.rect.*axis.far - position >= least;
}

// Cuts a cell: it keeps its near part, the far one comes back. The new line has the border on both sides.
inline CELL_INFO cut_cell(CELL_INFO &cell, const LineAxis &axis, int32_t position, Border border)
{
    CELL_INFO far = cell;
    cell.rect.*axis.far = far.rect.*axis.near = position;
    set_border(cell, axis.farSide, border);
    set_border(far, axis.nearSide, border);
    return far;
}
