// Splitters of a table: making, walking and removing the lines at which cells begin.

#include <algorithm>
#include <new>

#include "IMG/cells.h"
#include "img.h"
#include "imgapi.h"

// ---- making ----

// A line that comes too near to an edge of a cell means that edge: it gets the border, and the cell stays whole. With
// selected cells on its way a vertical line cuts only them; a horizontal one cuts its whole row and shows only there.
ZOVERR CTable::SplitCells(int32_t vertical, int32_t position, uint8_t width, uint8_t style, SplitCallback callback,
                          void *data)
{
    const LineAxis &axis = vertical ? VERTICAL_LINE : HORIZONTAL_LINE;
    const int32_t least = margin(axis, resolution_);
    const auto spans = [&](const CELL_INFO &cell) {
        return cell.rect.*axis.near <= position && position <= cell.rect.*axis.far;
    };
    const bool inSelection = std::any_of(
        cells_.begin(), cells_.end(), [&](const CELL_INFO &cell) { return cell.flags & CELL_SELECTED && spans(cell); });
    const auto meant = [&](const CELL_INFO &cell) { return !inSelection || cell.flags & CELL_SELECTED; };

    try {
        std::vector<int32_t> crossed;
        for (int32_t i = 0; isCell(i); i++) {
            const CELL_INFO &cell = cells_[i];
            if (!spans(cell) || (vertical && !meant(cell)))
                continue;
            if (can_cut(cell, axis, position, least))
                crossed.push_back(i);
            else if (meant(cell))
                setBorder(i, position - cell.rect.*axis.near < least ? axis.nearSide : axis.farSide, width, style);
        }
        if (crossed.empty())
            return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
        cells_.reserve(cells_.size() + crossed.size());
        for (int32_t i : crossed) {
            CELL_INFO &cell = cells_[i];
            CELL_INFO far = cut_cell(cell, axis, position, meant(cell) ? line_border(width, style) : Border{0, 0});
            if (callback && cell.reference >= 0)
                far.reference = callback(data, cell.reference);
            cells_.push_back(far);
        }
    } catch (const std::bad_alloc &) {
        return RetImgErrorCode(ZOV_NO_MEMORY);
    }
    return Sort();
}

// ---- walking ----

namespace {

// The end of the group of cells from `first` on that have an edge at the same place.
int32_t group_end(const std::vector<CELL_INFO> &cells, int32_t first, int32_t RECT::*edge)
{
    int32_t end = first;
    while (end < int32_t(cells.size()) && cells[end].rect.*edge == cells[first].rect.*edge)
        end++;
    return end;
}

uint8_t top_styles(const std::vector<CELL_INFO> &cells, int32_t first, int32_t end)
{
    uint8_t styles = 0;
    for (int32_t i = first; i < end; i++)
        styles |= cells[i].topStyle;
    return styles;
}

} // namespace

ZOVERR CTable::StartNextHSplitter()
{
    Sort();
    for (cursor_ = 0; isCell(cursor_) && cells_[cursor_].rect.top <= 0;)
        cursor_++;
    return ZOV_OK;
}

ZOVERR CTable::GetNextHSplitter(int32_t &y)
{
    int32_t start, end, first;
    uint8_t style;
    return GetNextHSplitter(y, start, end, first, style);
}

ZOVERR CTable::GetNextHSplitter(int32_t &y, int32_t &start, int32_t &end, int32_t &firstCell, uint8_t &style)
{
    if (!isCell(cursor_))
        return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
    firstCell = cursor_;
    cursor_ = group_end(cells_, firstCell, &RECT::top);
    y = cells_[firstCell].rect.top;
    start = cells_[firstCell].rect.left;
    end = cells_[cursor_ - 1].rect.right;
    style = top_styles(cells_, firstCell, cursor_);
    return ZOV_OK;
}

ZOVERR CTable::StartPrevHSplitter()
{
    Sort();
    cursor_ = int32_t(cells_.size()) - 1;
    return ZOV_OK;
}

ZOVERR CTable::GetPrevHSplitter(int32_t &y, int32_t &start, int32_t &end, int32_t &firstCell, uint8_t &style)
{
    if (!isCell(cursor_))
        return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
    const int32_t last = cursor_;
    y = cells_[last].rect.top;
    while (isCell(cursor_) && cells_[cursor_].rect.top == y)
        cursor_--;
    firstCell = cursor_ + 1;
    start = cells_[firstCell].rect.left;
    end = cells_[last].rect.right;
    style = top_styles(cells_, firstCell, last + 1);
    return ZOV_OK;
}

ZOVERR CTable::GetNumRows(int32_t &rows)
{
    int32_t y;
    StartNextHSplitter();
    for (rows = 1; isCell(cursor_); rows++)
        GetNextHSplitter(y);
    return ZOV_OK;
}

ZOVERR CTable::GetHSplitters(int32_t *ys)
{
    StartNextHSplitter();
    while (isCell(cursor_))
        GetNextHSplitter(*ys++);
    return ZOV_OK;
}

ZOVERR CTable::StartNextVSplitter()
{
    VSort();
    for (cursor_ = 0; isCell(cursor_) && cells_[cursor_].rect.left <= 0;)
        cursor_++;
    return ZOV_OK;
}

ZOVERR CTable::GetNextVSplitter(int32_t &x, int32_t &start, int32_t &end)
{
    if (!isCell(cursor_))
        return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
    const RECT &first = cells_[cursor_].rect;
    x = first.left;
    start = first.top;
    cursor_ = group_end(cells_, cursor_, &RECT::left);
    end = cells_[cursor_ - 1].rect.bottom;
    return ZOV_OK;
}

ZOVERR CTable::GetNumColumns(int32_t &columns)
{
    int32_t x, start, end;
    StartNextVSplitter();
    for (columns = 1; isCell(cursor_); columns++)
        GetNextVSplitter(x, start, end);
    return Sort();
}

ZOVERR CTable::GetVSplitters(int32_t *xs)
{
    int32_t start, end;
    StartNextVSplitter();
    while (isCell(cursor_))
        GetNextVSplitter(*xs++, start, end);
    return Sort();
}

// ---- removing ----

// Both joins work on neighbours in the order of the cells.

ZOVERR CTable::DeleteVSplitter(int32_t x, int32_t y0, int32_t y1)
{
    Sort();
    for (size_t i = 0; i + 1 < cells_.size(); i++) {
        CELL_INFO &cell = cells_[i];
        const CELL_INFO &next = cells_[i + 1];
        if (cell.rect.right != x || y0 >= cell.rect.bottom || y1 <= cell.rect.top || next.rect.left != x ||
            next.rect.top != cell.rect.top || next.rect.bottom != cell.rect.bottom)
            continue;
        cell.rect.right = next.rect.right;
        set_border(cell, SIDE_RIGHT, get_border(next, SIDE_RIGHT));
        cells_.erase(cells_.begin() + ptrdiff_t(i) + 1);
    }
    return ZOV_OK;
}

ZOVERR CTable::DeleteHSplitter(int32_t y, int32_t *done)
{
    VSort();
    const auto meetsNext = [&](size_t i) {
        return i + 1 < cells_.size() && cells_[i].rect.bottom == y && cells_[i + 1].rect.top == y;
    };
    for (size_t i = 0; i < cells_.size(); i++) {
        const RECT &upper = cells_[i].rect;
        if (meetsNext(i) && (cells_[i + 1].rect.left != upper.left || cells_[i + 1].rect.right != upper.right)) {
            *done = 0;
            return ZOV_OK;
        }
    }
    for (size_t i = 0; i < cells_.size(); i++)
        if (meetsNext(i)) {
            cells_[i].rect.bottom = cells_[i + 1].rect.bottom;
            set_border(cells_[i], SIDE_BOTTOM, get_border(cells_[i + 1], SIDE_BOTTOM));
            cells_.erase(cells_.begin() + ptrdiff_t(i) + 1);
        }
    *done = 1;
    return ZOV_OK;
}
