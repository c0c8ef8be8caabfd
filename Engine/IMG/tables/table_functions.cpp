// The table functions for hosts: they find the zone's table and move coordinates between page and zone.

#include <functional>
#include <memory>

#include "Ground/later_rooms.h"
#include "IMG/answers.h"
#include "IMG/cells.h"
#include "qvkit/kernels.h"
#include "zonetable.h"

namespace {

// Runs work(table, origin) on the table of a zone; origin is the zone's corner on the page.
template <class Work>
ZOVERR with_table(HIMG handle, PageUse use, int32_t zone, Work work)
{
    return with_image(handle, use, [&](CImage &image) -> ZOVERR {
        CTable *table = image.GetTableInfo(zone);
        if (!table)
            return RetImgErrorCode(ZOV_PARAMETER);
        const RECT &rect = image.Zone(zone).rect;
        return work(*table, POINT{rect.left, rect.top});
    });
}

// Runs work(page), which makes other cells of a table. The text of a page that was read follows.
template <class Work>
ZOVERR with_text(HIMG handle, Work work)
{
    return with_image(handle, PageUse::CHANGES, [=](CImage &image) {
        const std::function<ZOVERR()> change = [&] { return work(image); };
        const auto edit = later_room<ZOVERR(CImage &, const std::function<ZOVERR()> &)>("OcrEditZones");
        return edit ? edit(image, change) : change();
    });
}

template <class Work>
ZOVERR with_new_cells(HIMG handle, int32_t zone, Work work)
{
    return with_text(handle, [=](CImage &) { return with_table(handle, PageUse::CHANGES, zone, work); });
}

RECT moved(const RECT &r, int32_t x, int32_t y) { return {r.left + x, r.top + y, r.right + x, r.bottom + y}; }

// Gives a zone a new table; capacity 0 leaves it without cells.
ZOVERR make_table(CImage &image, int32_t zone, int32_t capacity)
{
    if (zone < 0 || zone >= image.ZoneCount())
        return RetImgErrorCode(ZOV_PARAMETER);
    const RECT &rect = image.Zone(zone).rect;
    auto table =
        std::make_unique<CTable>(SIZE{rect.right - rect.left, rect.bottom - rect.top}, image.Resolution(), capacity);
    return answer(image.Attach(zone, table.release()));
}

} // namespace

ZOVERR TableCreateTableInfo(HIMG image, int32_t zone)
{
    return with_text(image, [=](CImage &page) { return make_table(page, zone, 32); });
}

ZOVERR TableDeleteTableInfo(HIMG image, int32_t zone)
{
    return with_text(image, [=](CImage &page) { return answer(page.Attach(zone, nullptr)); });
}

ZOVERR TableGetCellNumber(HIMG image, int32_t zone, int32_t *count)
{
    if (const ZOVERR code = need(count))
        return code;
    *count = 0;
    return with_table(image, PageUse::READS, zone, [=](CTable &table, POINT) {
        table.GetCellNumber(count);
        return ZOV_OK;
    });
}

ZOVERR TableGetCellInfo(HIMG image, int32_t zone, int32_t cell, CELL_INFO *info)
{
    if (const ZOVERR code = need(info))
        return code;
    return with_table(image, PageUse::READS, zone, [=](CTable &table, POINT origin) {
        const ZOVERR code = table.GetCellInfo(cell, info);
        if (!code)
            info->rect = moved(info->rect, origin.x, origin.y);
        return code;
    });
}

ZOVERR TableSetCellColor(HIMG image, int32_t zone, int32_t cell, ZOV_COLOR color)
{
    return with_table(image, PageUse::CHANGES, zone,
                      [=](CTable &table, POINT) { return table.SetCellColor(cell, color); });
}

ZOVERR TableGetCellColor(HIMG image, int32_t zone, int32_t cell, ZOV_COLOR *color)
{
    if (const ZOVERR code = need(color))
        return code;
    return with_table(image, PageUse::READS, zone,
                      [=](CTable &table, POINT) { return table.GetCellColor(cell, color); });
}

ZOVERR TableInsertCell(HIMG image, int32_t zone, const CELL_INFO *info)
{
    if (const ZOVERR code = need(info))
        return code;
    return with_image(image, PageUse::CHANGES, [=](CImage &page) -> ZOVERR {
        if (zone < 0 || zone >= page.ZoneCount())
            return RetImgErrorCode(ZOV_PARAMETER);
        if (!page.GetTableInfo(zone))
            if (const ZOVERR code = make_table(page, zone, 0))
                return code;
        const RECT &rect = page.Zone(zone).rect;
        CELL_INFO cell = *info;
        cell.rect = moved(cell.rect, -rect.left, -rect.top);
        return page.GetTableInfo(zone)->InsertCell(&cell);
    });
}

// The host has made the cells since the text was read: it goes into them as into those of a table that had none.
ZOVERR TableSortCells(HIMG image, int32_t zone)
{
    return with_table(image, PageUse::CHANGES, zone, [=](CTable &table, POINT) {
        CTable made({}, {}, 0);
        std::swap(made, table);
        const ZOVERR code = with_new_cells(image, zone, [&](CTable &empty, POINT) {
            std::swap(made, empty);
            return empty.Sort();
        });
        if (!made.Cells().empty()) // it failed before it began
            std::swap(made, table);
        return code;
    });
}

ZOVERR TableSelectCell(HIMG image, int32_t zone, int32_t cell)
{
    return with_table(image, PageUse::CHANGES, zone, [=](CTable &table, POINT) { return table.SelectCell(cell); });
}

ZOVERR TableSelectCells(HIMG image, int32_t zone, const RECT *rect)
{
    if (const ZOVERR code = need(rect))
        return code;
    return with_table(image, PageUse::CHANGES, zone, [=](CTable &table, POINT origin) {
        const RECT inZone = moved(*rect, -origin.x, -origin.y);
        return table.SelectCells(&inZone);
    });
}

ZOVERR TableEndSelection(HIMG image, int32_t zone)
{
    return with_table(image, PageUse::CHANGES, zone, [](CTable &table, POINT) { return table.EndSelection(); });
}

ZOVERR TableGetSelectedRect(HIMG image, int32_t zone, RECT *rect)
{
    if (const ZOVERR code = need(rect))
        return code;
    return with_table(image, PageUse::READS, zone, [=](CTable &table, POINT origin) {
        const ZOVERR code = table.GetSelectedRect(rect);
        if (!code)
            *rect = moved(*rect, origin.x, origin.y);
        return code;
    });
}

ZOVERR TableMergeCells(HIMG image, int32_t zone)
{
    return with_new_cells(image, zone, [](CTable &table, POINT) { return table.MergeCells(); });
}

ZOVERR TableSplitCells(HIMG image, int32_t zone, int32_t vertical, int32_t position, uint8_t width, uint8_t style)
{
    return with_new_cells(image, zone, [=](CTable &table, POINT origin) {
        return table.SplitCells(vertical, position - (vertical ? origin.x : origin.y), width, style, nullptr, nullptr);
    });
}

ZOVERR TableGetPointInfo(HIMG image, int32_t zone, int32_t x, int32_t y, int32_t toleranceX, int32_t toleranceY,
                         int32_t *cell, int32_t *side)
{
    if (const ZOVERR code = need(cell, side))
        return code;
    return with_table(image, PageUse::READS, zone, [=](CTable &table, POINT origin) {
        return table.GetPointInfo({x - origin.x, y - origin.y}, toleranceX, toleranceY, cell, side);
    });
}

ZOVERR TableDragBorder(HIMG image, int32_t zone, int32_t cell, int32_t side, int32_t *position, int32_t *start,
                       int32_t *end, int32_t *minimum, int32_t *maximum)
{
    if (const ZOVERR code = need(position, start, end, minimum, maximum))
        return code;
    return with_table(image, PageUse::READS, zone, [=](CTable &table, POINT origin) {
        const ZOVERR code = table.DragBorder(cell, side, *position, *start, *end, *minimum, *maximum);
        if (code)
            return code;
        const bool vertical = side == SIDE_LEFT || side == SIDE_RIGHT;
        for (int32_t *across : {position, minimum, maximum})
            *across += vertical ? origin.x : origin.y;
        for (int32_t *along : {start, end})
            *along += vertical ? origin.y : origin.x;
        return code;
    });
}

// The table's frame is the zone's rectangle, and goes with that: between the two would be a strip without cells.
ZOVERR TableMoveBorder(HIMG image, int32_t zone, int32_t cell, int32_t side, int32_t position)
{
    return with_new_cells(image, zone, [=](CTable &table, POINT origin) {
        const bool vertical = side == SIDE_LEFT || side == SIDE_RIGHT;
        int32_t line = 0, start, end, minimum, maximum;
        if (const ZOVERR code = table.DragBorder(cell, side, line, start, end, minimum, maximum))
            return code;
        SIZE size;
        table.GetTableSize(size);
        if (line <= 0 || line >= (vertical ? size.cx : size.cy))
            return RetImgErrorCode(ZOV_PARAMETER);
        return table.MoveBorder(cell, side, position - (vertical ? origin.x : origin.y));
    });
}

ZOVERR TableGetTabPosition(HIMG image, int32_t zone, int32_t x, int32_t y, int32_t *right)
{
    if (const ZOVERR code = need(right))
        return code;
    return with_table(image, PageUse::READS, zone, [=](CTable &table, POINT origin) {
        const ZOVERR code = table.GetTabPosition({x - origin.x, y - origin.y}, right);
        if (!code)
            *right += origin.x;
        return code;
    });
}

ZOVERR TableStartNextBorder(HIMG image, int32_t zone)
{
    return with_table(image, PageUse::READS, zone, [](CTable &table, POINT) { return table.StartNextBorder(); });
}

ZOVERR TableGetNextBorder(HIMG image, int32_t zone, POINT *from, POINT *to, uint8_t *width)
{
    if (const ZOVERR code = need(from, to, width))
        return code;
    return with_table(image, PageUse::READS, zone, [=](CTable &table, POINT origin) {
        const ZOVERR code = table.GetNextBorder(from, to, width);
        if (!code)
            for (POINT *point : {from, to})
                *point = {point->x + origin.x, point->y + origin.y};
        return code;
    });
}

ZOVERR TableStartNextHSplitter(HIMG image, int32_t zone)
{
    return with_table(image, PageUse::READS, zone, [](CTable &table, POINT) { return table.StartNextHSplitter(); });
}

ZOVERR TableGetNextHSplitter(HIMG image, int32_t zone, int32_t *y)
{
    if (const ZOVERR code = need(y))
        return code;
    return with_table(image, PageUse::READS, zone, [=](CTable &table, POINT origin) {
        const ZOVERR code = table.GetNextHSplitter(*y);
        if (!code)
            *y += origin.y;
        return code;
    });
}

ZOVERR TableStartNextVSplitter(HIMG image, int32_t zone)
{
    return with_table(image, PageUse::READS, zone, [](CTable &table, POINT) { return table.StartNextVSplitter(); });
}

ZOVERR TableGetNextVSplitter(HIMG image, int32_t zone, int32_t *x, int32_t *start, int32_t *end)
{
    if (const ZOVERR code = need(x, start, end))
        return code;
    return with_table(image, PageUse::READS, zone, [=](CTable &table, POINT origin) {
        const ZOVERR code = table.GetNextVSplitter(*x, *start, *end);
        if (code) {
            table.Sort(); // the letters of a page that was read know its cells by their order
            return code;
        }
        *x += origin.x;
        *start += origin.y;
        *end += origin.y;
        return code;
    });
}
