// A table: its cells, their order, and the selection.

#include <algorithm>
#include <new>
#include <tuple>

#include "IMG/cells.h"
#include "img.h"
#include "imgapi.h"
#include "qvkit/kernels.h"

// Keeps a table as a flat list of cells and lets callers create, read, colour, sort, select and
// merge them. A cell is known by its place in cells_, so after Sort, VSort or MergeCells a number
// may mean another cell. The selection is a bit in the flags of each cell: SelectCell and
// SelectCells set it, GetSelectedRect checks that the selected cells form one block, and
// MergeCells builds on that check. Failures come back as codes, and as null from ImgNewTable when
// memory runs out.
CTable *ImgNewTable(const SIZE *size, const SIZE *resolution, int32_t capacity)
{
    try {
        return new CTable(*size, *resolution, capacity);
    } catch (const std::bad_alloc &) {
        return nullptr;
    }
}

void ImgDeleteTable(CTable *table) { delete table; }

// A new table is one cell over its whole area, or has no cells if the capacity is below 1. The
// capacity only reserves room; InsertCell can go beyond it.
CTable::CTable(const SIZE &size, const SIZE &resolution, int32_t capacity) : size_(size), resolution_(resolution)
{
    if (capacity < 1)
        return;
    cells_.reserve(capacity);
    CELL_INFO cell{};
    cell.rect = {0, 0, size.cx, size.cy};
    cell.reference = -1;
    cells_.push_back(cell);
}

// ---- cells ----

bool CTable::isCell(int32_t cell) const { return cell >= 0 && cell < int32_t(cells_.size()); }

ZOVERR CTable::GetCellInfo(int32_t cell, CELL_INFO *info) const
{
    if (!isCell(cell))
        return RetImgErrorCode(ZOV_PARAMETER);
    *info = cells_[cell];
    // The selection stays inside the table: the caller's copy does not show it.
    info->flags &= ~CELL_SELECTED;
    return ZOV_OK;
}

ZOVERR CTable::SetCellColor(int32_t cell, ZOV_COLOR color)
{
    if (!isCell(cell))
        return RetImgErrorCode(ZOV_PARAMETER);
    cells_[cell].color = color;
    return ZOV_OK;
}

ZOVERR CTable::GetCellColor(int32_t cell, ZOV_COLOR *color) const
{
    if (!isCell(cell))
        return RetImgErrorCode(ZOV_PARAMETER);
    *color = cells_[cell].color;
    return ZOV_OK;
}

ZOVERR CTable::SetCellReference(int32_t cell, int32_t reference)
{
    if (!isCell(cell))
        return RetImgErrorCode(ZOV_PARAMETER);
    cells_[cell].reference = reference;
    return ZOV_OK;
}

// Only the rectangle, the colour and the borders are taken over. The new cell starts unselected
// and with reference -1, whatever info says.
ZOVERR CTable::InsertCell(const CELL_INFO *info)
{
    const RECT &r = info->rect;
    // Edges may lie on those of the table, and a cell without width or height is let through.
    if (r.left < 0 || r.left > r.right || r.right > size_.cx || r.top < 0 || r.top > r.bottom || r.bottom > size_.cy)
        return RetImgErrorCode(ZOV_PARAMETER);
    CELL_INFO cell{};
    cell.rect = r;
    cell.color = info->color;
    cell.reference = -1;
    for (int32_t side = SIDE_LEFT; side <= SIDE_BOTTOM; side++) {
        const Border border = get_border(*info, side);
        if (border.width && border.style) // one without the other is none
            set_border(cell, side, border);
    }
    try {
        // If the list cannot grow, it stays as it was.
        cells_.push_back(cell);
    } catch (const std::bad_alloc &) {
        return RetImgErrorCode(ZOV_NO_MEMORY);
    }
    return ZOV_OK;
}

ZOVERR CTable::Sort()
{
    // Row by row: a cell at top 0, left 50 comes before one at top 10, left 0. Cells with the same
    // corner keep their order.
    std::stable_sort(cells_.begin(), cells_.end(), [](const CELL_INFO &a, const CELL_INFO &b) {
        return std::tie(a.rect.top, a.rect.left) < std::tie(b.rect.top, b.rect.left);
    });
    return ZOV_OK;
}

ZOVERR CTable::VSort()
{
    // Column by column: the left edge counts first, then the top.
    std::stable_sort(cells_.begin(), cells_.end(), [](const CELL_INFO &a, const CELL_INFO &b) {
        return std::tie(a.rect.left, a.rect.top) < std::tie(b.rect.left, b.rect.top);
    });
    return ZOV_OK;
}

// ---- selection ----

namespace {

bool is_selected(const CELL_INFO &cell) { return cell.flags & CELL_SELECTED; }

void set_selected(CELL_INFO &cell, bool on)
{
    cell.flags = uint16_t(on ? cell.flags | CELL_SELECTED : cell.flags & ~CELL_SELECTED);
}

} // namespace

ZOVERR CTable::SelectCell(int32_t cell)
{
    if (!isCell(cell))
        return RetImgErrorCode(ZOV_PARAMETER);
    // Comes after the check, so a wrong number leaves the old selection in place.
    EndSelection();
    set_selected(cells_[cell], true);
    return ZOV_OK;
}

ZOVERR CTable::SelectCells(const RECT *rect)
{
    // Cells outside the rectangle lose their mark, so this replaces the old selection.
    for (CELL_INFO &cell : cells_)
        set_selected(cell, ROverlapRect(&cell.rect, rect));
    return ZOV_OK;
}

ZOVERR CTable::EndSelection()
{
    for (CELL_INFO &cell : cells_)
        set_selected(cell, false);
    return ZOV_OK;
}

// The selected cells must fill their common rectangle; unless that reaches from side to side of the table, each must be
// as high as it.
ZOVERR CTable::GetSelectedRect(RECT *rect)
{
    *rect = {};
    RECT all{};
    for (const CELL_INFO &cell : cells_)
        if (is_selected(cell))
            RUnionRect(&all, &all, &cell.rect);
    const bool wholeRows = all.left == 0 && all.right == size_.cx;
    for (const CELL_INFO &cell : cells_) {
        const bool asHigh = cell.rect.top == all.top && cell.rect.bottom == all.bottom;
        // In a table 100 wide, select 0 to 50 with height 0 to 20 and 50 to 100 with height 0 to
        // 40. Together they reach from side to side, so the unequal heights pass, but an
        // unselected cell below the first one overlaps the common rectangle and makes the call
        // fail.
        if (is_selected(cell) ? !wholeRows && !asHigh : ROverlapRect(&cell.rect, &all))
            return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
    }
    // Without a selection the rectangle is still empty.
    if (RIsRectEmpty(&all))
        return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
    *rect = all;
    return ZOV_OK;
}

ZOVERR CTable::MergeCells()
{
    RECT all;
    if (const ZOVERR code = GetSelectedRect(&all))
        return code;
    // There is one to find, since GetSelectedRect fails when nothing is selected. This cell takes
    // the whole rectangle and keeps its own colour, borders and reference.
    const auto first = std::find_if(cells_.begin(), cells_.end(), is_selected);
    first->rect = all;
    // Starts after the merged cell, which is still marked as selected and would otherwise go too.
    cells_.erase(std::remove_if(first + 1, cells_.end(), is_selected), cells_.end());
    return Sort();
}
