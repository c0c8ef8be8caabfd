// Borders of table cells: finding, setting, dragging and walking them.

#include <algorithm>

#include "IMG/cells.h"
#include "img.h"
#include "imgapi.h"

// Works on the lines between table cells: it finds the cell and side at a point, gives a line one
// border on both its sides, moves a line with the cells along it, and hands out the inner borders
// one by one. LineAxis holds pointers to the members of RECT, so the same code serves upright and
// level lines. DragBorder uses LineWalk to find how far a line runs and how far it may move, and
// MoveBorder relies on these answers. Edges belong to the same line only if their coordinates are
// equal. The walk over the borders keeps its place in m_cursor and m_side between calls.
ZOVERR CTable::GetPointInfo(POINT point, int32_t toleranceX, int32_t toleranceY, int32_t *cell, int32_t *side)
{
    // Points just outside count as the outermost pixel.
    const auto pull_in = [](int32_t value, int32_t size, int32_t tolerance) {
        // With a size of 100 and a tolerance of 5, -4 becomes 0 and 104 becomes 99, while -5 and
        // 105 stay outside and find no cell.
        if (value < 0 && value > -tolerance)
            return 0;
        return value >= size && value < size + tolerance ? size - 1 : value;
    };
    const int32_t x = pull_in(point.x, m_size.cx, toleranceX), y = pull_in(point.y, m_size.cy, toleranceY);
    *cell = *side = 0;
    // Right and bottom edges are not part of a cell, so a point on a shared line belongs to the
    // cell to the right or below. If cells overlap, the first in the list answers.
    for (size_t i = 0; i < m_cells.size(); i++) {
        const RECT &r = m_cells[i].rect;
        if (x < r.left || x >= r.right || y < r.top || y >= r.bottom)
            continue;
        *cell = int32_t(i);
        // Left and right are asked before top and bottom, so a corner counts as an upright side.
        // In the middle of a cell the side stays 0.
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
    // Cell and side are both 0 by now, and 0 is also the number of a real cell, so callers have to
    // go by the code.
    return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
}

// Without tolerance the point must lie inside a cell; otherwise x is left as it was.
ZOVERR CTable::GetTabPosition(POINT point, int32_t *x)
{
    int32_t cell, side;
    if (const ZOVERR code = GetPointInfo(point, 0, 0, &cell, &side))
        return code;
    *x = m_cells[cell].rect.right;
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
    const bool near = side == axis.near_side;
    const RECT own = m_cells[cell].rect;
    // For the right side of a cell, the line is its far edge, and the cells across it touch the
    // line with their near edge; for the left side it is the other way round.
    const int32_t line = own.*(near ? axis.near : axis.far), start = own.*axis.start, end = own.*axis.end;
    // Cells that only meet the end of the line do not face it: beside a cell from 0 to 50, one
    // from 50 to 80 does not count.
    const auto faces = [&](const CELL_INFO &other) {
        return other.rect.*(near ? axis.far : axis.near) == line && other.rect.*axis.start < end &&
               other.rect.*axis.end > start;
    };
    // All neighbours are checked before any border is written, so a refusal leaves the table
    // unchanged. Beside a cell from 0 to 50, one from 30 to 80 refuses, since its border would run
    // on past 50.
    for (const CELL_INFO &other : m_cells)
        if (faces(other) && (other.rect.*axis.start < start || other.rect.*axis.end > end))
            return false;
    const Border border = line_border(width, style);
    set_border(m_cells[cell], side, border);
    for (CELL_INFO &other : m_cells)
        if (faces(other))
            set_border(other, near ? axis.far_side : axis.near_side, border);
    return true;
}

void CTable::NormalizeCellBorder()
{
    for (CELL_INFO &cell : m_cells)
        for (int32_t side = SIDE_LEFT; side <= SIDE_BOTTOM; side++)
            cell.*BorderStyles[side] &= 7; // the upper bits are marks of the page decomposition
}

// ---- dragging ----

namespace {

// Follows a line over the cells that touch it, from one end of a cell along it.
class LineWalk {
public:
    // Cells and axis are held by reference, so they must outlive the walk.
    LineWalk(const std::vector<CELL_INFO> &cells, const LineAxis &axis, int32_t line)
        : m_cells(cells), m_axis(axis), m_line(line)
    {
    }

    // Beside selected cells the walk stays with them as far as the table can be cut there: where a crossing line goes
    // on over both sides.
    int32_t reach(int32_t position, bool backwards) const
    {
        // This ends because touching() only gives cells that reach beyond the position, so each
        // round moves on.
        for (bool first = true, keep_selected = false;; first = false) {
            const CELL_INFO *before = touching(position, backwards, m_axis.far);
            const CELL_INFO *behind = touching(position, backwards, m_axis.near);
            if (!before && !behind)
                return position;
            const bool selected = is_selected(before) || is_selected(behind);
            // The first cells decide whether the walk keeps to the selection at all.
            if (first)
                keep_selected = selected;
            else if (keep_selected && !selected) {
                // Where the selection ends without a crossing, the table cannot be cut, so the
                // walk goes on and no longer heeds the selection.
                if (crossed(position, backwards))
                    return position;
                keep_selected = false;
            }
            const int32_t RECT::*next = backwards ? m_axis.start : m_axis.end;
            // If only one side has a cell, it stands in for the other. If they end at 40 and 60,
            // the walk goes to 60, and a cell from 40 to 70 on the shorter side is still found
            // there.
            const int32_t a = (before ? before : behind)->rect.*next, b = (behind ? behind : before)->rect.*next;
            position = backwards ? std::min(a, b) : std::max(a, b);
        }
    }

private:
    static bool is_selected(const CELL_INFO *cell) { return cell && cell->flags & CellSelected; }

    // The cell whose edge lies on the line, next to the position in the direction of the walk.
    const CELL_INFO *touching(int32_t position, bool backwards, int32_t RECT::*edge) const
    {
        for (const CELL_INFO &cell : m_cells) {
            const int32_t start = cell.rect.*m_axis.start, end = cell.rect.*m_axis.end;
            if (cell.rect.*edge == m_line &&
                (backwards ? start < position && end >= position : start <= position && end > position))
                return &cell;
        }
        return nullptr;
    }

    // True when the next cells on both sides begin exactly at the position, seen in the direction
    // of the walk.
    bool crossed(int32_t position, bool backwards) const
    {
        const int32_t RECT::*end = backwards ? m_axis.end : m_axis.start;
        const CELL_INFO *before = touching(position, backwards, m_axis.far);
        const CELL_INFO *behind = touching(position, backwards, m_axis.near);
        return before && behind && before->rect.*end == position && behind->rect.*end == position;
    }

    const std::vector<CELL_INFO> &m_cells;
    const LineAxis &m_axis;
    const int32_t m_line;
};

} // namespace

// Changes nothing: it tells where the line is, from where to where it would move, and between
// which positions.
ZOVERR CTable::DragBorder(int32_t cell, int32_t side, int32_t &position, int32_t &start, int32_t &end, int32_t &minimum,
                          int32_t &maximum)
{
    if (!isCell(cell))
        return RetImgErrorCode(ZOV_PARAMETER);
    const LineAxis &axis = line_of_side(side);
    const RECT own = m_cells[cell].rect;
    position = own.*(side == axis.near_side ? axis.near : axis.far);
    const LineWalk walk(m_cells, axis, position);
    // Each walk sets out from the opposite end of the cell, so its first step covers the cell
    // itself and takes its selection into account.
    start = walk.reach(own.*axis.end, true);
    end = walk.reach(own.*axis.start, false);

    const int32_t least = margin(axis, m_resolution);
    minimum = 0;
    maximum = axis.near == &RECT::left ? m_size.cx : m_size.cy;
    // Each cell on the line must keep the margin. With cells from 0 to 50 and 50 to 120 and a
    // margin of 10, the line at 50 can move between 10 and 110.
    for (const CELL_INFO &other : m_cells) {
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
    for (CELL_INFO &other : m_cells) {
        // The same test as in DragBorder, so the cells that move are those that set the limits.
        if (other.rect.*axis.start < start || other.rect.*axis.end > end)
            continue;
        // The cells before the line have it as their far edge and those behind it as their near
        // edge; both get the same position, so no gap opens.
        for (int32_t RECT::*edge : {axis.near, axis.far})
            if (other.rect.*edge == line)
                other.rect.*edge = position;
    }
    return ZOV_OK;
}

// ---- the walk over all inner borders ----

ZOVERR CTable::StartNextBorder()
{
    m_cursor = 0;
    m_side = SIDE_LEFT;
    return ZOV_OK;
}

// Each border is told by the cell to its right or below it.
ZOVERR CTable::GetNextBorder(POINT *from, POINT *to, uint8_t *width)
{
    for (; isCell(m_cursor); m_cursor++, m_side = SIDE_LEFT) {
        const CELL_INFO &cell = m_cells[m_cursor];
        for (; m_side <= SIDE_TOP; m_side++) {
            const LineAxis &axis = line_of_side(m_side);
            // An edge at 0 is the outer border of the table, not an inner one.
            if (cell.rect.*axis.near == 0)
                continue;
            *from = {cell.rect.left, cell.rect.top};
            *to = m_side == SIDE_LEFT ? POINT{cell.rect.left, cell.rect.bottom} : POINT{cell.rect.right, cell.rect.top};
            *width = get_border(cell, m_side).width;
            // Moved on before returning, so that the next call goes on with the top of this cell
            // or, after that, with the next cell.
            m_side++;
            return ZOV_OK;
        }
    }
    // This is also how the walk tells that it has come to its end.
    return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
}
