// Borders of table cells: finding, setting, dragging and walking them.

#include <algorithm>

#include "IMG/cells.h"
#include "img.h"
#include "imgapi.h"

ZOVERR CTable::GetPointInfo(POINT point, int32_t toleranceX, int32_t toleranceY, int32_t *cell, int32_t *side)
{
    // Points just outside count as the outermost pixel.
    const auto pullIn = [](int32_t value, int32_t size, int32_t tolerance) {
        if (value < 0 && value > -tolerance)
            return 0;
        return value >= size && value < size + tolerance ? size - 1 : value;
    };
    const int32_t x = pullIn(point.x, size_.cx, toleranceX), y = pullIn(point.y, size_.cy, toleranceY);
    *cell = *side = 0;
    for (size_t i = 0; i < cells_.size(); i++) {
        const RECT &r = cells_[i].rect;
        if (x < r.left || x >= r.right || y < r.top || y >= r.bottom)
            continue;
        *cell = int32_t(i);
        if (x < r.left + toleranceX)
            *side = SIDE_LEFT;
        else if (x > r.right - toleranceX)
            *side = SIDE_RIGHT;
        else if (y < r.top + toleranceY)
            *side = SIDE_TOP;
        else if (y > r.bottom - toleranceY)
            *side = SIDE_BOTTOM;
        return ZOV_OK;
    }
    return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
}

ZOVERR CTable::GetTabPosition(POINT point, int32_t *x)
{
    int32_t cell, side;
    if (const ZOVERR code = GetPointInfo(point, 0, 0, &cell, &side))
        return code;
    *x = cells_[cell].rect.right;
    return ZOV_OK;
}

ZOVERR CTable::SetBorderWidth(int32_t cell, int32_t side, uint8_t width, uint8_t style)
{
    if (!isCell(cell) || side < SIDE_LEFT || side > SIDE_BOTTOM || !setBorder(cell, side, width, style))
        return RetImgErrorCode(ZOV_PARAMETER);
    return ZOV_OK;
}

// Sets the border on both sides of the line. False when a cell on the other side reaches over an end of it.
bool CTable::setBorder(int32_t cell, int32_t side, uint8_t width, uint8_t style)
{
    const LineAxis &axis = line_of_side(side);
    const bool near = side == axis.nearSide;
    const RECT own = cells_[cell].rect;
    const int32_t line = own.*(near ? axis.near : axis.far), start = own.*axis.start, end = own.*axis.end;
    const auto faces = [&](const CELL_INFO &other) {
        return other.rect.*(near ? axis.far : axis.near) == line && other.rect.*axis.start < end &&
               other.rect.*axis.end > start;
    };
    for (const CELL_INFO &other : cells_)
        if (faces(other) && (other.rect.*axis.start < start || other.rect.*axis.end > end))
            return false;
    const Border border = line_border(width, style);
    set_border(cells_[cell], side, border);
    for (CELL_INFO &other : cells_)
        if (faces(other))
            set_border(other, near ? axis.farSide : axis.nearSide, border);
    return true;
}

void CTable::NormalizeCellBorder()
{
    for (CELL_INFO &cell : cells_)
        for (int32_t side = SIDE_LEFT; side <= SIDE_BOTTOM; side++)
            cell.*BORDER_STYLES[side] &= 7; // the upper bits are marks of the page decomposition
}

// ---- dragging ----

namespace {

// Follows a line over the cells that touch it, from one end of a cell along it.
class LineWalk {
public:
    LineWalk(const std::vector<CELL_INFO> &cells, const LineAxis &axis, int32_t line)
        : cells_(cells), axis_(axis), line_(line)
    {
    }

    // Beside selected cells the walk stays with them as far as the table can be cut there: where a crossing line goes
    // on over both sides.
    int32_t reach(int32_t position, bool backwards) const
    {
        for (bool first = true, keepSelected = false;; first = false) {
            const CELL_INFO *before = touching(position, backwards, axis_.far);
            const CELL_INFO *behind = touching(position, backwards, axis_.near);
            if (!before && !behind)
                return position;
            const bool selected = is_selected(before) || is_selected(behind);
            if (first)
                keepSelected = selected;
            else if (keepSelected && !selected) {
                if (crossed(position, backwards))
                    return position;
                keepSelected = false;
            }
            const int32_t RECT::*next = backwards ? axis_.start : axis_.end;
            const int32_t a = (before ? before : behind)->rect.*next, b = (behind ? behind : before)->rect.*next;
            position = backwards ? std::min(a, b) : std::max(a, b);
        }
    }

private:
    static bool is_selected(const CELL_INFO *cell) { return cell && cell->flags & CELL_SELECTED; }

    // The cell whose edge lies on the line, next to the position in the direction of the walk.
    const CELL_INFO *touching(int32_t position, bool backwards, int32_t RECT::*edge) const
    {
        for (const CELL_INFO &cell : cells_) {
            const int32_t start = cell.rect.*axis_.start, end = cell.rect.*axis_.end;
            if (cell.rect.*edge == line_ &&
                (backwards ? start < position && end >= position : start <= position && end > position))
                return &cell;
        }
        return nullptr;
    }

    bool crossed(int32_t position, bool backwards) const
    {
        const int32_t RECT::*end = backwards ? axis_.end : axis_.start;
        const CELL_INFO *before = touching(position, backwards, axis_.far);
        const CELL_INFO *behind = touching(position, backwards, axis_.near);
        return before && behind && before->rect.*end == position && behind->rect.*end == position;
    }

    const std::vector<CELL_INFO> &cells_;
    const LineAxis &axis_;
    const int32_t line_;
};

} // namespace

ZOVERR CTable::DragBorder(int32_t cell, int32_t side, int32_t &position, int32_t &start, int32_t &end, int32_t &minimum,
                          int32_t &maximum)
{
    if (!isCell(cell))
        return RetImgErrorCode(ZOV_PARAMETER);
    const LineAxis &axis = line_of_side(side);
    const RECT own = cells_[cell].rect;
    position = own.*(side == axis.nearSide ? axis.near : axis.far);
    const LineWalk walk(cells_, axis, position);
    start = walk.reach(own.*axis.end, true);
    end = walk.reach(own.*axis.start, false);

    const int32_t least = margin(axis, resolution_);
    minimum = 0;
    maximum = axis.near == &RECT::left ? size_.cx : size_.cy;
    for (const CELL_INFO &other : cells_) {
        const RECT &r = other.rect;
        if (r.*axis.start < start || r.*axis.end > end)
            continue;
        if (r.*axis.near == position)
            maximum = std::min(maximum, r.*axis.far - least);
        if (r.*axis.far == position)
            minimum = std::max(minimum, r.*axis.near + least);
    }
    return ZOV_OK;
}

ZOVERR CTable::MoveBorder(int32_t cell, int32_t side, int32_t position)
{
    if (side < SIDE_LEFT || side > SIDE_BOTTOM)
        return RetImgErrorCode(ZOV_PARAMETER);
    int32_t line, start, end, minimum, maximum;
    if (const ZOVERR code = DragBorder(cell, side, line, start, end, minimum, maximum))
        return code;
    if (position < minimum || position > maximum)
        return RetImgErrorCode(ZOV_PARAMETER);
    const LineAxis &axis = line_of_side(side);
    for (CELL_INFO &other : cells_) {
        if (other.rect.*axis.start < start || other.rect.*axis.end > end)
            continue;
        for (int32_t RECT::*edge : {axis.near, axis.far})
            if (other.rect.*edge == line)
                other.rect.*edge = position;
    }
    return ZOV_OK;
}

// ---- the walk over all inner borders ----

ZOVERR CTable::StartNextBorder()
{
    cursor_ = 0;
    side_ = SIDE_LEFT;
    return ZOV_OK;
}

// Each border is told by the cell to its right or below it.
ZOVERR CTable::GetNextBorder(POINT *from, POINT *to, uint8_t *width)
{
    for (; isCell(cursor_); cursor_++, side_ = SIDE_LEFT) {
        const CELL_INFO &cell = cells_[cursor_];
        for (; side_ <= SIDE_TOP; side_++) {
            const LineAxis &axis = line_of_side(side_);
            if (cell.rect.*axis.near == 0)
                continue;
            *from = {cell.rect.left, cell.rect.top};
            *to = side_ == SIDE_LEFT ? POINT{cell.rect.left, cell.rect.bottom} : POINT{cell.rect.right, cell.rect.top};
            *width = get_border(cell, side_).width;
            side_++;
            return ZOV_OK;
        }
    }
    return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
}
