// Tables of zones: cells, lines, selection, turning with the page, and their section of a zone file.
#include <cstdio>
#include <doctest/doctest.h>
#include <string>

#include "img.h"
#include "imgapi.h"
#include "zonetable.h"
#include "zovfile.h"

namespace {

constexpr SIZE DPI300{300, 300}; // margins: 37 pixels across, 18 down

std::string text(const RECT &r)
{
    char buffer[60];
    std::snprintf(buffer, sizeof buffer, "%d,%d-%d,%d", r.left, r.top, r.right, r.bottom);
    return buffer;
}

std::string text(const CTable &table)
{
    std::string all;
    for (const CELL_INFO &cell : table.Cells()) {
        if (!all.empty())
            all += ' ';
        all += text(cell.rect);
    }
    return all;
}

// Cells of 100 x 50 pixels.
CTable grid(int columns, int rows)
{
    CTable table({columns * 100, rows * 50}, DPI300, 1);
    for (int i = 1; i < columns; i++)
        REQUIRE(table.SplitCells(1, i * 100, uint8_t(i), 1, nullptr, nullptr) == ZOV_OK);
    for (int i = 1; i < rows; i++)
        REQUIRE(table.SplitCells(0, i * 50, uint8_t(10 + i), 2, nullptr, nullptr) == ZOV_OK);
    return table;
}

void select(CTable &table, RECT rect) { CHECK(table.SelectCells(&rect) == ZOV_OK); }

} // namespace

TEST_CASE("a line cuts the cells it crosses and marks the edge it comes near")
{
    CTable table({300, 200}, DPI300, 32);
    CHECK(text(table) == "0,0-300,200");
    CHECK(table.Cells()[0].reference == -1);

    CHECK(table.SplitCells(1, 20, 200, 3, nullptr, nullptr) == ZOV_IMG_NOTHING_FOUND);
    CHECK(text(table) == "0,0-300,200");
    CHECK(table.Cells()[0].leftWidth == 128);
    CHECK(table.Cells()[0].leftStyle == 3);
    CHECK(table.SplitCells(1, 400, 1, 1, nullptr, nullptr) == ZOV_IMG_NOTHING_FOUND);

    table.SetCellReference(0, 7);
    CHECK(table.SplitCells(
              1, 100, 4, 2, [](void *, int32_t reference) { return reference + 1; }, nullptr) == ZOV_OK);
    CHECK(text(table) == "0,0-100,200 100,0-300,200");
    CHECK(table.Cells()[0].rightWidth == 4);
    CHECK(table.Cells()[1].leftStyle == 2);
    CHECK(table.Cells()[1].reference == 8);

    // Only in the selected cell; a horizontal line goes through its whole row but shows only there.
    table.SelectCell(1);
    CHECK(table.SplitCells(1, 200, 1, 1, nullptr, nullptr) == ZOV_OK);
    table.SelectCell(0);
    CHECK(table.SplitCells(0, 100, 5, 1, nullptr, nullptr) == ZOV_OK);
    CHECK(text(table) == "0,0-100,100 100,0-200,100 200,0-300,100 0,100-100,200 100,100-200,200 200,100-300,200");
    CHECK(table.Cells()[0].bottomWidth == 5);
    CHECK(table.Cells()[1].bottomWidth == 0);
}

TEST_CASE("selected cells merge when they fill a rectangle")
{
    struct {
        RECT selection;
        const char *rect;
        const char *merged;
    } cases[] = {
        {{0, 0, 200, 50}, "0,0-200,50", "0,0-200,50 200,0-300,50 0,50-100,100 100,50-200,100 200,50-300,100"},
        {{150, 10, 160, 99}, "", nullptr},                // a column in the middle is two cells high
        {{0, 0, 300, 100}, "0,0-300,100", "0,0-300,100"}, // whole rows may
        {{400, 0, 500, 10}, "", nullptr},
    };
    for (const auto &c : cases) {
        CTable table = grid(3, 2);
        select(table, c.selection);
        RECT rect;
        CHECK((table.GetSelectedRect(&rect) ? "" : text(rect)) == c.rect);
        CHECK(table.MergeCells() == (c.merged ? ZOV_OK : ZOV_IMG_NOTHING_FOUND));
        CHECK(text(table) == (c.merged ? c.merged : text(grid(3, 2))));
    }
    CTable table = grid(3, 1);
    table.SelectCell(0);
    table.SelectCell(2);
    RECT rect;
    CHECK(table.GetSelectedRect(&rect) == ZOV_OK);
    CHECK(text(rect) == "200,0-300,50");
}

TEST_CASE("a point finds its cell and the side it is near to")
{
    struct {
        POINT point;
        int32_t tolerance;
        ZOVERR code;
        int32_t cell, side;
    } cases[] = {
        {{-3, 10}, 5, ZOV_OK, 0, 1},  {{-6, 10}, 5, ZOV_IMG_NOTHING_FOUND, 0, 0},
        {{50, 25}, 5, ZOV_OK, 0, 0},  {{98, 25}, 5, ZOV_OK, 0, 3},
        {{150, 52}, 5, ZOV_OK, 3, 2}, {{50, 48}, 5, ZOV_OK, 0, 4},
        {{203, 99}, 5, ZOV_OK, 3, 3},
    };
    CTable table = grid(2, 2);
    for (const auto &c : cases) {
        CAPTURE(c.point.x);
        int32_t cell = -1, side = -1;
        CHECK(table.GetPointInfo(c.point, c.tolerance, c.tolerance, &cell, &side) == c.code);
        CHECK(cell == c.cell);
        CHECK(side == c.side);
    }
}

TEST_CASE("borders belong to both cells and move with all that share them")
{
    CTable table = grid(3, 2);
    CHECK(table.SetBorderWidth(0, 3, 200, 1) == ZOV_OK);
    CHECK(table.Cells()[0].rightWidth == 128);
    CHECK(table.Cells()[1].leftWidth == 128);
    CHECK(table.SetBorderWidth(0, 3, 0, 3) == ZOV_OK);
    CHECK(table.Cells()[1].leftStyle == 0);

    int32_t position, start, end, least, most;
    REQUIRE(table.DragBorder(0, 3, position, start, end, least, most) == ZOV_OK);
    CHECK(std::vector{position, start, end, least, most} == std::vector{100, 0, 100, 37, 163});
    CHECK(table.MoveBorder(0, 3, 164) == ZOV_PARAMETER);
    CHECK(text(table) == text(grid(3, 2)));
    CHECK(table.MoveBorder(0, 3, 120) == ZOV_OK);
    CHECK(text(table) == "0,0-120,50 120,0-200,50 200,0-300,50 0,50-120,100 120,50-200,100 200,50-300,100");

    // Beside a selected cell the line breaks where a row ends on both sides.
    table = grid(2, 2);
    table.SelectCell(0);
    table.DragBorder(0, 3, position, start, end, least, most);
    CHECK(std::vector{start, end} == std::vector{0, 50});

    // The wide cell below reaches over the end of the upper border.
    select(table = grid(2, 2), {0, 60, 200, 70});
    table.MergeCells();
    CHECK(table.SetBorderWidth(0, 4, 1, 1) == ZOV_PARAMETER);
    CHECK(table.SetBorderWidth(2, 2, 9, 1) == ZOV_OK);
    CHECK(table.Cells()[1].bottomWidth == 9);
}

TEST_CASE("splitters and borders are walked and removed")
{
    CTable table = grid(2, 3);
    int32_t count;
    CHECK((table.GetNumRows(count), count) == 3);
    CHECK((table.GetNumColumns(count), count) == 2);
    int32_t ys[2], xs[1];
    table.GetHSplitters(ys);
    table.GetVSplitters(xs);
    CHECK(std::vector{ys[0], ys[1], xs[0]} == std::vector{50, 100, 100});

    int32_t y, start, end, first;
    uint8_t style;
    std::vector<int32_t> down, up;
    table.StartNextHSplitter();
    while (!table.GetNextHSplitter(y, start, end, first, style))
        down.insert(down.end(), {y, start, end, first, style});
    CHECK(down == std::vector{50, 0, 200, 2, 2, 100, 0, 200, 4, 2});
    table.StartPrevHSplitter();
    while (!table.GetPrevHSplitter(y, start, end, first, style))
        up.insert(up.end(), {y, first});
    CHECK(up == std::vector{100, 4, 50, 2, 0, 0});

    int borders = 0;
    POINT from, to;
    uint8_t width;
    table.StartNextBorder();
    while (!table.GetNextBorder(&from, &to, &width))
        borders++;
    CHECK(borders == 7);

    int32_t done;
    CHECK(table.DeleteVSplitter(100, 0, 50) == ZOV_OK);
    CHECK(text(table) == "0,0-200,50 0,50-100,100 100,50-200,100 0,100-100,150 100,100-200,150");
    CHECK(table.DeleteHSplitter(50, &done) == ZOV_OK);
    CHECK(done == 0);
    CHECK(table.DeleteHSplitter(100, &done) == ZOV_OK);
    CHECK(done == 1);
    table.Sort();
    CHECK(text(table) == "0,0-200,50 0,50-100,150 100,50-200,150");
}

TEST_CASE("a table follows its zone")
{
    CTable table = grid(3, 2);
    table.Resize({0, 0}, {220, 100}); // cuts the last column off but for 20 pixels
    CHECK(text(table) == "0,0-100,50 100,0-220,50 0,50-100,100 100,50-220,100");

    table = grid(2, 1);
    table.MoveBorder(0, 3, 101);
    table.Rescale({300, 50});
    CHECK(text(table) == "0,0-152,50 152,0-300,50");
    CTable empty({0, 0}, DPI300, 1);
    empty.Rescale({300, 50});
    CHECK(text(empty) == "0,0-0,0");

    // An upright table of two cells, the lower one cut in two, with a border of its own on every line.
    CTable upright({200, 100}, DPI300, 1);
    upright.SplitCells(0, 40, 1, 1, nullptr, nullptr);
    upright.SelectCell(1);
    upright.SplitCells(1, 150, 2, 1, nullptr, nullptr);
    struct {
        int32_t rotation;
        const char *cells;
    } turns[] = {
        {IMG_ROTATE_RIGHT, "0,0-60,150 60,0-100,150 0,150-60,200 60,150-100,200"},
        {IMG_ROTATE_DOWN, "0,0-50,60 50,0-200,60 0,60-200,100"},
        {IMG_ROTATE_LEFT, "0,0-40,50 40,0-100,50 0,50-40,200 40,50-100,200"},
        {int(IMG_ROTATE_NO) | IMG_ROTATE_MIRROR, "0,0-200,40 0,40-50,100 50,40-200,100"},
        {int(IMG_ROTATE_DOWN) | IMG_ROTATE_MIRROR, "0,0-150,60 150,0-200,60 0,60-200,100"},
    };
    for (const auto &turn : turns) {
        CAPTURE(turn.rotation);
        table = upright;
        CHECK(table.Rotate(turn.rotation) == ZOV_OK);
        CHECK(text(table) == turn.cells);
    }
    table = grid(2, 2);
    table.Rotate(IMG_ROTATE_RIGHT);
    CHECK(table.Cells()[0].bottomWidth == 1); // between the columns before
    CHECK(table.Cells()[0].rightWidth == 11);
    table.Rotate(IMG_ROTATE_LEFT);
    CHECK(text(table) == text(grid(2, 2)));
    CHECK(table.Cells()[0].rightWidth == 1);
}

TEST_CASE("the functions for hosts speak in page coordinates")
{
    HIMG image;
    REQUIRE(ImgNew(1000, 1000, 300, 300, 1, &image) == ZOV_OK);
    ZONE zone{};
    zone.rect = {200, 100, 400, 200};
    REQUIRE(CImage::CheckHandle(image)->InsertZone(0, &zone));
    int32_t count = 5, x, start, end, cell, side;
    CHECK(TableGetCellNumber(image, 0, &count) == ZOV_PARAMETER);
    CHECK(count == 0);
    CHECK(TableCreateTableInfo(image, 0) == ZOV_OK);
    CHECK(TableSplitCells(image, 0, 1, 300, 1, 1) == ZOV_OK);
    CELL_INFO info;
    CHECK(TableGetCellInfo(image, 0, 1, &info) == ZOV_OK);
    CHECK(text(info.rect) == "300,100-400,200");
    CHECK(TableGetCellInfo(image, 0, 2, &info) == ZOV_PARAMETER);
    CHECK(TableGetPointInfo(image, 0, 310, 150, 1, 1, &cell, &side) == ZOV_OK);
    CHECK(cell == 1);
    CHECK(TableGetPointInfo(image, 0, 310, 150, 1, 1, &cell, nullptr) == ZOV_NULL_POINTER);
    CHECK(TableGetCellColor(image, 0, 1, nullptr) == ZOV_NULL_POINTER);
    CHECK(TableMoveBorder(image, 0, 0, 3, 290) == ZOV_OK);
    CHECK(TableMoveBorder(image, 0, 1, 3, 390) == ZOV_PARAMETER); // the frame
    CHECK(TableStartNextVSplitter(image, 0) == ZOV_OK);
    CHECK(TableGetNextVSplitter(image, 0, &x, &start, &end) == ZOV_OK);
    CHECK(std::vector{x, start, end} == std::vector{290, 100, 200});
    CHECK(TableGetNextVSplitter(image, 0, &x, &start, &end) == ZOV_IMG_NOTHING_FOUND);
    CHECK(TableSplitCells(image, 0, 0, 150, 1, 1) == ZOV_OK);
    CHECK(TableStartNextVSplitter(image, 0) == ZOV_OK);
    while (TableGetNextVSplitter(image, 0, &x, &start, &end) == ZOV_OK) {
    }
    CHECK(TableGetCellInfo(image, 0, 1, &info) == ZOV_OK);
    CHECK(text(info.rect) == "290,100-400,150"); // row by row again

    CHECK(TableDeleteTableInfo(image, 0) == ZOV_OK);
    info.rect = {200, 100, 260, 200};
    CHECK(TableInsertCell(image, 0, &info) == ZOV_OK);
    CHECK(TableGetCellNumber(image, 0, &count) == ZOV_OK);
    CHECK(count == 1);
    info.rect.right = 401;
    CHECK(TableInsertCell(image, 0, &info) == ZOV_PARAMETER);
    CHECK(TableCreateTableInfo(image, 1) == ZOV_PARAMETER);
    CHECK(ImgFree(image) == ZOV_OK);
    CHECK(TableSortCells(image, 0) == ZOV_IMG_HANDLE);
}

namespace {

struct MemoryFile {
    explicit MemoryFile(const std::vector<uint8_t> &bytes = {})
    {
        REQUIRE(ZovOpen("*tables", ZOV_READ_WRITE_CREATE, &handle) == ZOV_OK);
        uint32_t done;
        if (!bytes.empty())
            REQUIRE(ZovWrite(handle, bytes.data(), uint32_t(bytes.size()), &done) == ZOV_OK);
        ZovSeek(handle, 0, ZOV_FROM_START);
    }
    ~MemoryFile()
    {
        ZovClose(handle);
        ZovRemove("*tables");
    }
    std::vector<uint8_t> bytes() const
    {
        void *data = nullptr;
        uint32_t size = 0;
        ZovGetMemFilePtr(handle, &data, &size);
        const uint8_t *first = static_cast<uint8_t *>(data);
        return {first, first + size};
    }
    uint32_t handle = 0;
};

std::vector<uint8_t> joined(std::initializer_list<std::vector<uint8_t>> parts)
{
    std::vector<uint8_t> all;
    for (const auto &part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

// An image with zones of 200 x 100 pixels.
CImage &with_zones(CImage &image, int32_t resolution, int32_t count)
{
    REQUIRE(image.Create({1000, 1000}, {resolution, resolution}, 1));
    ZONE zone{};
    zone.rect = {0, 0, 200, 100};
    for (int32_t i = 0; i < count; i++) {
        zone.userdata = uint32_t(i);
        REQUIRE(image.InsertZone(i, &zone));
    }
    return image;
}

// 150 pixels at 300 dpi are 600 units, 258 02.
const std::vector<uint8_t> CELL_EDGES = {0x58, 2, 0, 0, 0, 0, 0, 0, 0x20, 3, 0, 0, 0x90, 1, 0, 0},
                           WIDTHS = {0, 0, 1, 2, 3, 4, 0, 0}, STYLES = {5, 6, 7, 0x88};

} // namespace

TEST_CASE("tables are written for the zones chosen")
{
    CImage image;
    with_zones(image, 300, 3);
    MemoryFile none;
    CHECK(image.SaveTableInfo(none.handle, 0, 0) == ZOV_OK);
    CHECK(none.bytes() == std::vector<uint8_t>{3, 0, 0, 0});

    CELL_INFO cell{};
    cell.rect = {150, 0, 200, 100};
    cell.leftWidth = 1, cell.topWidth = 2, cell.rightWidth = 3, cell.bottomWidth = 4;
    cell.leftStyle = 5, cell.topStyle = 6, cell.rightStyle = 7, cell.bottomStyle = 0x88;
    image.Attach(2, new CTable({200, 100}, DPI300, {cell}));
    for (int32_t select : {0, 1}) {
        ZovRemove("*tables");
        MemoryFile file;
        CHECK(image.SaveTableInfo(file.handle, select, 2) == ZOV_OK);
        CHECK(file.bytes() == joined({{3, 0, 1, 0}, {uint8_t(select ? 0 : 2), 0, 1, 0}, CELL_EDGES, WIDTHS, STYLES}));
    }
}

TEST_CASE("tables of all versions are read, damaged ones refused")
{
    const std::vector<uint8_t> record = joined({{1, 0, 1, 0}, CELL_EDGES, WIDTHS});
    struct {
        const char *what;
        std::vector<uint8_t> bytes;
        ZOVERR code;
        const char *cells;
        uint8_t style;
    } cases[] = {
        {"no section", {}, ZOV_OK, nullptr, 0},
        {"version 1", joined({{1, 0}, {0, 0, 0, 0}, record}), ZOV_OK, "100,0-133,66", 0},
        {"version 2", joined({{2, 0, 1, 0}, record}), ZOV_OK, "100,0-133,66", 0},
        {"version 3", joined({{3, 0, 1, 0}, record, STYLES}), ZOV_OK, "100,0-133,66", 5},
        {"version 4", joined({{4, 0, 1, 0}, record, STYLES}), ZOV_PARAMETER, nullptr, 0},
        {"zone 2 of 2", {3, 0, 1, 0, 2, 0, 0, 0}, ZOV_PARAMETER, nullptr, 0},
        {"no records", {3, 0, 1, 0}, ZOV_FILE_READ, nullptr, 0},
        {"half a cell", joined({{3, 0, 1, 0}, record}), ZOV_FILE_READ, nullptr, 0},
        {"a cell over the zone and one outside",
         joined({{2, 0, 1, 0, 1, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 255, 255, 255, 255, 0, 0},
                 WIDTHS,
                 {0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 1, 0, 0},
                 WIDTHS}),
         ZOV_OK, "0,0-200,100", 0},
    };
    for (const auto &c : cases) {
        CAPTURE(c.what);
        CImage image;
        with_zones(image, 200, 2);
        image.Attach(1, new CTable({200, 100}, DPI300, 1));
        MemoryFile file(c.bytes);
        CHECK(image.LoadTableInfo(file.handle, 0) == c.code);
        const CTable *table = image.GetTableInfo(1);
        REQUIRE((table != nullptr) == (c.cells != nullptr));
        if (table) {
            CHECK(text(*table) == c.cells);
            CHECK(table->Cells()[0].leftWidth == 1);
            CHECK(table->Cells()[0].leftStyle == c.style);
        }
    }
}
