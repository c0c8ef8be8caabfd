// Tables: ruling lines, the cells that they form, rows and columns between words.
#include <doctest/doctest.h>

#include "DECOMP/columns/searches.h"
#include "DECOMP/page/reduced.h"
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/texts/texts.h"
#include "decomp.h"
#include "drawn_page.h"

using namespace decomp;

namespace {

tagZOVLINE line(int x1, int y1, int x2, int y2, int thickness = 3)
{
    return {x1, y1, x2, y2, 0, uint16_t(thickness), 0};
}

// Lines of a grid, with a word in every cell, and further lines below it in the inner columns when text is wrapped, or in both
// of two.
void draw_grid(DrawnPage &page, const std::vector<int> &xs, const std::vector<int> &ys, bool wrapped = false)
{
    for (int y : ys)
        page.fill({xs.front(), y, xs.back() + 4, y + 4});
    for (int x : xs)
        page.fill({x, ys.front(), x + 4, ys.back() + 4});
    for (size_t row = 0; row + 1 < ys.size(); ++row)
        for (size_t column = 0; column + 1 < xs.size(); ++column)
            page.text({xs[column] + 30, ys[row] + 25, xs[column] + 120, ys[row] + 60});
    const size_t first = xs.size() > 3;
    for (size_t row = 0; wrapped && row + 1 < ys.size(); ++row)
        for (size_t column = first; column + first + 1 < xs.size(); ++column)
            page.text({xs[column] + 30, ys[row] + 75, xs[column + 1] - 50, ys[row + 1] - 15});
}

void draw_figures(DrawnPage &page, int right, int top)
{
    for (int x = right - 18; x > right - 100; x -= 22)
        page.fill({x, top, x + 18, top + 30});
}

// Four digits with a point in their middle.
void draw_amount(DrawnPage &page, int right, int top)
{
    for (const int x : {right - 94, right - 72, right - 40, right - 18})
        page.frame({x, top, x + 18, top + 30}, 4);
    page.fill({right - 50, top + 24, right - 44, top + 30});
}

const CZone *only_table(const CImage &image)
{
    const CZone *table = nullptr;
    for (int i = 0; i < image.ZoneCount(); ++i)
        if (image.Zone(i).type == TABLE) {
            CHECK_FALSE(table);
            table = &image.Zone(i);
        }
    return table;
}

} // namespace

TEST_CASE("ends of ruling lines are drawn to the lines that they nearly meet, and doubles become one")
{
    DrawnPage page(2480, 3508);
    struct Case {
        const char *what;
        tagZOVLINE first, second;
        int x, length;
        size_t count;
    };
    const Case cases[] = {
        {"14 pixels before a line", line(514, 1000, 1500, 1000), line(514, 1500, 1500, 1500), 500, 1000, 2},
        {"15 pixels before it", line(515, 1000, 1500, 1000), line(515, 1500, 1500, 1500), 515, 985, 2},
        {"10 pixels apart", line(600, 1000, 1400, 1000), line(615, 1010, 1410, 1010), 600, 800, 1},
        {"one much shorter", line(600, 1000, 1400, 1000), line(600, 1010, 1300, 1010), 600, 800, 2},
    };
    for (const Case &k : cases) {
        CAPTURE(k.what);
        PageContext c(page);
        const tagZOVLINE horizontal[] = {k.first, k.second},
                         vertical[] = {line(500, 900, 500, 1700), line(1500, 900, 1500, 1700)};
        REQUIRE(PrepareGivenRuleLines(c, c.area, horizontal, 2, vertical, 2) == ZOV_OK);
        REQUIRE(c.horizontalRules.size() == k.count);
        CHECK(c.horizontalRules[0].x == k.x);
        CHECK(c.horizontalRules[0].length == k.length);
    }
}

TEST_CASE("cells match the drawn grid")
{
    struct Case {
        const char *what;
        std::vector<int> xs, ys;
        bool wrapped = false;
    };
    const Case cases[] = {
        {"with wrapped text", {300, 700, 1100, 1500, 1900}, {600, 700, 950, 1250, 1550}, true},
        {"two columns, both wrapped", {300, 700, 1100}, {600, 760, 920, 1130, 1290, 1500}, true},
        {"three rows of cards", {300, 1100, 1900}, {600, 1000, 1400, 1800}, true},
        {"even", {300, 700, 1100, 1500, 1900}, {600, 700, 800, 900, 1000}},
        {"uneven", {300, 450, 1300, 1600, 2200}, {600, 700, 1000, 1100, 1400, 1500}},
    };
    for (const Case &k : cases) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        draw_grid(page, k.xs, k.ys, k.wrapped);
        page.text({300, 2000, 2200, 3000});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        const CZone *zone = only_table(page.image);
        REQUIRE(zone);
        REQUIRE(zone->Table());
        const auto &cells = zone->Table()->Cells();
        REQUIRE(cells.size() == (k.xs.size() - 1) * (k.ys.size() - 1));
        for (size_t i = 0; i < cells.size(); ++i) {
            const size_t row = i / (k.xs.size() - 1), column = i % (k.xs.size() - 1);
            const RECT &r = cells[i].rect;
            CHECK(std::abs(zone->rect.left + r.left - k.xs[column]) <= 5);
            CHECK(std::abs(zone->rect.left + r.right - k.xs[column + 1]) <= 5);
            CHECK(std::abs(zone->rect.top + r.top - k.ys[row]) <= 5);
            CHECK(std::abs(zone->rect.top + r.bottom - k.ys[row + 1]) <= 5);
            CHECK((cells[i].leftStyle && cells[i].topStyle && cells[i].rightStyle && cells[i].bottomStyle));
        }
    }
}

TEST_CASE("a head without lines of its own is the first row")
{
    const std::vector<int> xs = {300, 700, 1100, 1500, 1900}, ys = {600, 700, 800, 900, 1000, 1100};
    DrawnPage page(2480, 3508);
    for (int y : ys)
        if (y != ys[1])
            page.fill({xs.front(), y, xs.back() + 4, y + 4});
    for (int x : xs)
        page.fill({x, x == xs.front() || x == xs.back() ? ys[0] : ys[1], x + 4, ys.back() + 4});
    for (size_t row = 0; row + 1 < ys.size(); ++row)
        for (size_t column = 0; column + 1 < xs.size(); ++column)
            page.text({xs[column] + 30, ys[row] + 25, xs[column] + 120, ys[row] + 60});
    page.text({300, 2000, 2200, 3000});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *zone = only_table(page.image);
    REQUIRE(zone);
    CHECK(zone->Table()->Cells().size() == (xs.size() - 1) * (ys.size() - 1));
}

TEST_CASE("a frame with text and the lines between text columns are no table")
{
    DrawnPage page(2480, 3508);
    page.frame({200, 200, 2280, 3300}, 4);
    page.text({250, 250, 1210, 3250});
    page.fill({1238, 200, 1242, 3300});
    page.text({1270, 250, 2230, 3250});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    CHECK_FALSE(only_table(page.image));
}

TEST_CASE("each title of two tables side by side stands before its table")
{
    DrawnPage page(2480, 3508);
    for (const int left : {200, 900}) {
        draw_grid(page, {left, left + 200, left + 400, left + 600}, {500, 600, 700, 800, 900, 1000});
        page.text({left, 440, left + 420, 470});
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 4);
    for (int i = 0; i < 4; ++i) {
        CHECK((page.image.Zone(i).type == TABLE) == (i % 2 == 1));
        CHECK((page.image.Zone(i).rect.left > 850) == (i > 1));
    }
}

TEST_CASE("tables under lines of their own are read one after the other, names and points together")
{
    DrawnPage page(2480, 3508);
    page.text({200, 200, 2200, 330});
    for (const int left : {200, 920, 1640}) {
        page.text({left, 570, left + 260, 600});
        for (const int y : {610, 680, 980})
            page.fill({left, y, left + 640, y + 4});
        for (int y = 630; y < 960; y += 60) {
            page.text({left, y, left + 200, y + 30});
            page.text({left + 580, y, left + 640, y + 30});
        }
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    int column = 0;
    for (int i = 1; i < page.image.ZoneCount(); ++i) {
        const RECT &r = page.image.Zone(i).rect;
        CHECK(Width(r) < 700);
        CHECK(r.left / 700 >= column);
        column = r.left / 700;
    }
    CHECK(column == 2);
}

TEST_CASE("tables side by side under one line are parted, and an empty column stays in its table")
{
    for (const bool emptyColumn : {false, true}) {
        CAPTURE(emptyColumn);
        DrawnPage page(2480, 3508);
        std::vector<int> ys;
        for (int y = 500; y <= 1100; y += 100)
            ys.push_back(y);
        draw_grid(page, {200, 500, 800, 1150}, ys);
        draw_grid(page, {1200, 1500, 1800, 2150}, ys);
        for (const int y : ys)
            if (y == ys.front() || emptyColumn)
                page.fill({200, y, 2154, y + 4});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        REQUIRE(page.image.ZoneCount() == (emptyColumn ? 1 : 2));
        for (int i = 0; i < page.image.ZoneCount(); ++i) {
            REQUIRE(page.image.Zone(i).Table());
            CHECK(page.image.Zone(i).Table()->Cells().size() == (emptyColumn ? 42 : 18));
        }
    }
}

TEST_CASE("rows in the upper of two frames are rows, no head of several lines")
{
    DrawnPage page(2480, 3508);
    page.frame({230, 530, 2250, 750}, 2);
    page.frame({230, 925, 2250, 1340}, 2);
    for (int y = 560; y < 1300; y = y == 690 ? 960 : y + 65) {
        page.text({250, y, 440, y + 30});
        draw_figures(page, 2230, y);
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *table = only_table(page.image);
    REQUIRE(table);
    int32_t rows = 0;
    CHECK(table->Table()->GetNumRows(rows) == ZOV_OK);
    CHECK(rows == 3 + 1 + 6); // with the white between the frames
}

TEST_CASE("a list without lines between its rows has them in one table with a smaller one above, too")
{
    DrawnPage page(1654, 2339, 200, 200);
    PageContext c(page);
    Block b;
    b.rect = {250, 750, 1550, 1570};
    b.lineHeight = 30;
    b.table = c.NewTable(1300, 820, 32);
    REQUIRE(b.table);
    const auto cut = [&](int32_t x, int32_t y, int vertical) {
        int32_t cell = 0, side = 0;
        REQUIRE(b.table->GetPointInfo({x, y}, 1, 1, &cell, &side) == ZOV_OK);
        b.table->SelectCell(cell);
        REQUIRE(b.table->SplitCells(vertical, vertical ? x : y, 1, 1, nullptr, nullptr) == ZOV_OK);
        b.table->EndSelection();
    };
    for (const int y : {60, 120, 190, 250})
        cut(10, y, 0);
    cut(1180, 30, 1);
    for (const int x : {390, 820})
        cut(x, 90, 1);
    std::vector<RECT> words;
    for (int y = 770; y < 1540; y += 56, ++b.lineCount)
        for (const int x : {270, 720})
            words.push_back({x, y, x + 100, y + 30});
    for (const int y : {220, 500})
        cut(400, y, 1);
    SplitTableRows(c, b, words, {{370, 720}});
    for (const CELL_INFO &cell : b.table->Cells())
        CHECK(Height(cell.rect) < 100);
}

TEST_CASE("typed paragraphs stay out of the table below them: their spaces are as wide as its gaps")
{
    DrawnPage page(2480, 3508);
    constexpr int PITCH = 30;
    const auto type = [&](int column, int y, const char *text) {
        for (int x = 250 + PITCH * column; *text; ++text, x += PITCH)
            if (*text != ' ')
                page.frame({x, y + (*text == 'x' ? 8 : 0), x + 22, y + 30}, 4);
    };
    for (int y = 400; y < 600; y += 50)
        type(0, y,
             y % 100 ? "Xxx xxXxx xx xxxxx xxxXx xxxxxxx xx Xxxxx xx xxx xxxXx"
                     : "xx Xxxxxxx xxx xxXxx xx xxxxxx xxXx xxx xxxxxx xxx xxx");
    for (int row = 0, y = 660; row < 12; ++row, y += 60) {
        type(0, y, row % 2 ? "Xxxxxxx" : "Xxxxx");
        for (const int column : {17, 28, 41})
            type(column - row * column % 3, y, row * column % 3 ? "XXXXX" : "XXXX");
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *table = only_table(page.image);
    REQUIRE(table);
    CHECK(table->rect.top > 600);
}

TEST_CASE("figures that end below each other are no ruling line, and the white beside them parts no table")
{
    DrawnPage page(2480, 3508);
    page.frame({200, 500, 2204, 1704}, 4);
    for (const int x : {500, 1200, 1700})
        page.fill({x, 500, x + 4, 1704});
    for (int y = 520; y < 1680; y += 50) {
        page.text({530, y, 900 + y % 7 * 40, y + 30});
        page.text({230, y, 400, y + 30});
        draw_figures(page, 1660, y);
        draw_figures(page, 2160, y);
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *table = only_table(page.image);
    REQUIRE(table);
    CHECK(Width(table->rect) > 1990);
}

TEST_CASE("rows between lines of one length are a table with its head, whatever stands close to it")
{
    struct Rows {
        int top, bottom;              // every 60 pixels
        std::vector<int> left, right; // of the columns
    };
    const std::vector<int> names = {220, 420, 1500, 1800}, nameEnds = {240, 1300, 1580, 1960};
    struct Case {
        const char *what;
        std::vector<RECT> rules; // without a height
        std::vector<Rows> tables;
        std::vector<RECT> prose;
    };
    const Case cases[] = {
        {"paragraphs above and below, the first row near its head",
         {{200, 550, 2000, 0}, {200, 622, 2000, 0}, {200, 1050, 2000, 0}},
         {{580, 1040, names, nameEnds}},
         {{200, 400, 2200, 530}, {200, 1080, 2200, 1250}}},
        {"a line below each row, none above the head",
         {{200, 622, 2000, 0}, {200, 682, 2000, 0}, {200, 742, 2000, 0}, {200, 802, 2000, 0}, {200, 862, 2000, 0}},
         {{580, 850, names, nameEnds}},
         {{200, 350, 2200, 480}}},
        {"a paragraph closer above the head than the line below it",
         {{200, 634, 2000, 0}, {200, 694, 2000, 0}, {200, 754, 2000, 0}, {200, 814, 2000, 0}, {200, 874, 2000, 0}},
         {{580, 850, names, nameEnds}},
         {{200, 435, 2200, 565}}},
        {"more rows below the last line than between the lines",
         {{200, 550, 2000, 0}, {200, 622, 2000, 0}, {200, 682, 2000, 0}, {200, 742, 2000, 0}},
         {{580, 1150, names, nameEnds}},
         {{200, 350, 2200, 480}}},
        {"side by side",
         {{200, 550, 900, 0},
          {200, 622, 900, 0},
          {200, 930, 900, 0},
          {1100, 550, 1800, 0},
          {1100, 622, 1800, 0},
          {1100, 930, 1800, 0}},
         {{580, 920, {220, 760}, {500, 880}}, {580, 920, {1120, 1660}, {1400, 1780}}},
         {{200, 350, 2200, 480}}},
        {"one below the other, a title between them",
         {{200, 550, 2000, 0},
          {200, 622, 2000, 0},
          {200, 870, 2000, 0},
          {200, 1030, 2000, 0},
          {200, 1102, 2000, 0},
          {200, 1350, 2000, 0}},
         {{580, 860, {220, 1700}, {900, 1960}}, {1060, 1340, {220, 800, 1200, 1700}, {500, 950, 1350, 1960}}},
         {{200, 960, 640, 990}}},
        {"the number of a bill beside an address, the bill, and its sum",
         {{1300, 562, 2000, 0},
          {1300, 622, 2000, 0},
          {1300, 682, 2000, 0},
          {200, 802, 2000, 0},
          {200, 862, 2000, 0},
          {200, 922, 2000, 0},
          {200, 982, 2000, 0},
          {200, 1042, 2000, 0},
          {1300, 1162, 2000, 0},
          {1300, 1222, 2000, 0},
          {1300, 1282, 2000, 0}},
         {{520, 670, {1320, 1700}, {1500, 1980}},
          {760, 1030, names, nameEnds},
          {1120, 1270, {1320, 1700}, {1500, 1980}}},
         {{200, 500, 700, 690}}},
        {"a line at the foot of the page",
         {{200, 550, 2000, 0}, {200, 622, 2000, 0}, {200, 1050, 2000, 0}, {200, 3200, 2000, 0}},
         {{580, 1040, names, nameEnds}},
         {{200, 1400, 1900, 1530}}},
        {"a notice in a frame below",
         {{200, 550, 2000, 0}, {200, 622, 2000, 0}, {200, 1050, 2000, 0}, {200, 1090, 2000, 0}, {200, 1270, 2000, 0}},
         {{580, 1040, names, nameEnds}},
         {{220, 1150, 1900, 1230}}},
        {"columns of a newspaper",
         {{200, 500, 2200, 0}, {200, 1700, 2200, 0}},
         {},
         {{200, 540, 820, 1680}, {890, 540, 1510, 1680}, {1580, 540, 2200, 1680}}},
    };
    for (const Case &k : cases) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        for (const RECT &rule : k.rules)
            page.fill({rule.left, rule.top, rule.right, rule.top + 4});
        for (const RECT &prose : k.prose)
            page.text(prose);
        for (const Rows &rows : k.tables)
            for (int y = rows.top, row = 0; y + 30 <= rows.bottom; y += 60, ++row)
                for (size_t i = 0; i < rows.left.size(); ++i)
                    page.text({rows.left[i], y, rows.right[i] - row % 3 * 20, y + 30});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        size_t found = 0;
        for (int i = 0; i < page.image.ZoneCount(); ++i)
            if (const CZone &zone = page.image.Zone(i); zone.type == TABLE) {
                REQUIRE(found < k.tables.size());
                const Rows &rows = k.tables[found++];
                CHECK(Contains(Widened(zone.rect, 5),
                               {rows.left.front(), rows.top, rows.right.back(), rows.bottom - 40}));
                CHECK(Height(zone.rect) < rows.bottom - rows.top + 80);
                CHECK(zone.Table()->Cells().size() == size_t((rows.bottom - rows.top + 30) / 60) * rows.left.size());
            }
        CHECK(found == k.tables.size());
    }
}

TEST_CASE("a table of figures has its names and the currency of its amounts, also where the page slopes")
{
    DrawnPage page(2480, 3508);
    for (int row = 0; row < 12; ++row) {
        const int y = 500 + 60 * row;
        page.text({300, y, 560 + row % 3 * 60, y + 30});
        for (const int x : {900, 1400}) {
            const int top = y + x / 110;
            page.frame({x, top, x + 18, top + 30}, 4);
            draw_amount(page, x + 264, top);
        }
    }
    PageContext c(page);
    FindPhrases(c);
    FindFigures(c);
    const std::vector<RECT> tables = AreasOf(c, FIGURES);
    REQUIRE(tables.size() == 1);
    CHECK(tables[0].left == 300);
    CHECK(tables[0].right == 1664);
}

TEST_CASE("the sign of a currency is in the cell of its figure, before or behind it")
{
    constexpr int FIGURE = 94, SPACE = 14, SIGN = 18;
    for (const bool behind : {true, false}) {
        CAPTURE(behind);
        DrawnPage page(2480, 3508);
        const int ends[] = {1200, 1800};
        page.text({300, 540, 500, 570});
        for (const int end : ends)
            page.text({end - 120, 540, end, 570});
        page.fill({300, 590, 1840, 594});
        for (int y = 620; y < 1000; y += 60) {
            page.text({300, y, 560, y + 30});
            for (const int end : ends) {
                draw_amount(page, end, y);
                const int sign = behind ? end + SPACE : end - FIGURE - SPACE - SIGN;
                page.frame({sign, y, sign + SIGN, y + 30}, 4);
            }
        }
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        const CZone *table = only_table(page.image);
        REQUIRE(table);
        int32_t columns = 0;
        table->Table()->GetNumColumns(columns);
        CHECK(columns == 3);
        for (const CELL_INFO &cell : table->Table()->Cells())
            for (const int end : ends) {
                const int edge = table->rect.left + cell.rect.left;
                CHECK((edge < end - FIGURE - SPACE - SIGN || edge > end + SPACE + SIGN));
            }
    }
}

TEST_CASE("a single digit far before an amount is a quantity, and no sign of a currency")
{
    DrawnPage page(2480, 3508);
    page.text({300, 540, 500, 570});
    page.text({1680, 540, 1800, 570});
    page.fill({300, 590, 1840, 594});
    for (int y = 620; y < 1000; y += 60) {
        page.text({300, y, 560, y + 30});
        page.frame({1100, y, 1118, y + 30}, 4);
        draw_amount(page, 1800, y);
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *table = only_table(page.image);
    REQUIRE(table);
    int32_t columns = 0;
    table->Table()->GetNumColumns(columns);
    CHECK(columns == 3);
}

TEST_CASE("figures without a point above the line of a total are rows like those before them")
{
    DrawnPage page(2480, 3508);
    constexpr int ENDS[] = {1000, 1400, 1800};
    constexpr int ROWS = 16, TOTAL = 8;
    page.fill({300, 590, 1800, 594});
    page.fill({300, 610 + 50 * TOTAL, 1800, 613 + 50 * TOTAL});
    for (int row = -1; row < ROWS; ++row) {
        const int y = 620 + 50 * row - 10 * (row < 0);
        page.text({300, y, 600, y + 30});
        for (const int end : ENDS)
            if (row < 0)
                page.text({end - 120, y, end, y + 30});
            else if (row == TOTAL - 1 || row == TOTAL - 2)
                for (const int x : {end - 62, end - 40, end - 18})
                    page.frame({x, y, x + 18, y + 30}, 4);
            else
                draw_amount(page, end, y);
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *table = only_table(page.image);
    REQUIRE(table);
    CHECK(table->rect.top < 630);
    for (const CELL_INFO &cell : table->Table()->Cells())
        CHECK(Height(cell.rect) < 2 * 50);
}

TEST_CASE("a list of names, rooms, numbers and addresses is one table, however wide the white in its middle is")
{
    DrawnPage page(2480, 3508);
    for (int row = 0; row < 8; ++row) {
        const int y = 340 + 54 * row, longer = row * 7 % 4 * 30;
        page.text({240, y, 440 + longer, y + 30});
        page.text({770, y, 910 + (longer + 60) % 120, y + 30});
        for (int x = 1310; x < 1398; x += 22)
            page.frame({x, y, x + 18, y + 30}, 4);
        page.text({1710, y, 2050 + longer, y + 30});
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *table = only_table(page.image);
    REQUIRE(table);
    int32_t columns = 0;
    table->Table()->GetNumColumns(columns);
    CHECK(columns == 4);
}

TEST_CASE("a single letter that ends the first name is no figure: notes below may run on beyond it")
{
    DrawnPage page(2480, 3508);
    constexpr int ENDS[] = {1400, 1800};
    constexpr int ROWS = 10;
    page.text({300, 540, 500, 570});
    for (const int end : ENDS)
        page.text({end - 120, 540, end, 570});
    page.fill({300, 590, 1840, 594});
    for (int row = 0; row < ROWS; ++row) {
        const int y = 620 + 50 * row;
        page.text({300, y, row == ROWS - 3 ? 800 : 500, y + 30});
        if (row == 0)
            page.frame({514, y, 532, y + 30}, 4);
        if (row != ROWS - 3)
            for (const int end : ENDS)
                draw_amount(page, end, y);
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *table = only_table(page.image);
    REQUIRE(table);
    CHECK(table->rect.bottom > 620 + 50 * (ROWS - 1));
}

TEST_CASE("short tables under one another are tables of their own, where the same head stands below each heading")
{
    constexpr int TABLES = 3, ENDS[] = {800, 1120, 1800};
    DrawnPage page(2480, 3508);
    for (int table = 0; table < TABLES; ++table) {
        const int y = 540 + 260 * table;
        page.text({290, y, 900, y + 30}); // over the white before the first figures
        for (const int end : ENDS) {
            page.text({end - 84, y + 50, end, y + 80});
            for (const int row : {100, 150})
                draw_amount(page, end, y + row);
        }
        page.text({300, y + 100, 600, y + 180});
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    int tables = 0;
    for (int i = 0; i < page.image.ZoneCount(); ++i) {
        if (page.image.Zone(i).type != TABLE)
            continue;
        int32_t columns = 0;
        page.image.GetTableInfo(i)->GetNumColumns(columns);
        CHECK(columns == 4);
        ++tables;
    }
    CHECK(tables == TABLES);
}

TEST_CASE("a term of two lines is one where white parts the entries, and two where none does")
{
    constexpr size_t ENTRIES = 6;
    for (const int white : {0, 20}) {
        CAPTURE(white);
        DrawnPage page(2480, 3508);
        for (int entry = 0, y = 500; entry < int(ENTRIES); ++entry, y += white)
            for (int line = 0; line < 3; ++line, y += 50) {
                if (line == 0 || (line == 1 && entry % 3 == 1))
                    page.text({300, y, 420 + (entry + 2 * line) % 4 * 60, y + 30});
                page.text({625, y, 1900 - (entry + line) % 3 * 120, y + 30});
            }
        PageContext c(page);
        FindPhrases(c);
        FindTerms(c);
        REQUIRE(c.areas.size() == 1);
        CHECK(c.areas[0].rows.size() + 1 == (white ? ENTRIES : ENTRIES + 2));
    }
}

TEST_CASE("words joined by an underscore are no terms with what they mean")
{
    for (const bool joined : {false, true}) {
        CAPTURE(joined);
        DrawnPage page(2480, 3508);
        for (int line = 0; line < 12; ++line) {
            const int y = 500 + 50 * line, end = 420 + line % 4 * 60;
            page.text({300, y, end, y + 30});
            if (joined)
                page.fill({end, y + 33, 621, y + 36});
            page.text({625, y, 1900 - line % 3 * 120, y + 30});
        }
        PageContext c(page);
        FindPhrases(c);
        FindTerms(c);
        CHECK(c.areas.empty() == joined);
    }
}

TEST_CASE("items with their prices are one list with the notes below them, and white parts it from the list beside it")
{
    DrawnPage page(2480, 3508);
    const int bottoms[] = {830, 930};
    for (const int list : {0, 1})
        for (int left = 300 + 1000 * list, y = 500; y < bottoms[list]; y += 100) {
            page.text({left, y, left + 300, y + 30});
            draw_amount(page, left + 900, y);
            page.text({left, y + 50, left + 600, y + 80});
        }
    PageContext c(page);
    FindPhrases(c);
    FindPrices(c);
    const std::vector<RECT> lists = AreasOf(c, PRICES);
    REQUIRE(lists.size() == 2);
    for (const int list : {0, 1}) {
        CHECK(lists[size_t(list)].right == 1200 + 1000 * list);
        CHECK(lists[size_t(list)].bottom == 880 + 100 * list);
    }
}

TEST_CASE("white beside long names is no gap between columns where upright lines stand on both sides")
{
    DrawnPage page(2480, 3508);
    for (int y = 410; y < 1000; y += 60) {
        page.text({420, y, 1150, y + 30});
        for (const int right : {1400, 1700, 2000})
            draw_figures(page, right, y);
    }
    for (const bool ruled : {false, true}) {
        CAPTURE(ruled);
        PageContext c(page);
        FindPhrases(c);
        for (const int x : {380, 1250, 1500, 1800})
            if (ruled)
                c.verticalRules.push_back({.x = x, .y = 395, .length = 620});
        CHECK(WithoutTablesAcross(c, {1160, 400, 1245, 1000}).empty() == ruled);
    }
}

TEST_CASE("a table ends between two lines, however close they stand below it")
{
    DrawnPage page(2480, 3508);
    page.text({200, 300, 2200, 430});
    for (const int y : {570, 660, 750})
        page.fill({200, y, 2000, y + 4});
    std::vector<int> lines = {600, 690, 780, 820, 860, 900, 940, 980};
    for (const int y : lines)
        for (const int x : {220, 1700})
            page.text({x, y, x + 260, y + 30});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    for (int i = 0; i < page.image.ZoneCount(); ++i)
        for (const int y : lines) {
            CHECK_FALSE((page.image.Zone(i).rect.bottom > y + 2 && page.image.Zone(i).rect.bottom < y + 28));
            CHECK_FALSE((page.image.Zone(i).rect.top > y + 2 && page.image.Zone(i).rect.top < y + 28));
        }
}

TEST_CASE("a box of a form is one cell: its label, and what was filled in below")
{
    DrawnPage page(2480, 3508);
    const std::vector<std::vector<int>> rows = {{200, 1200, 2200},      {200, 1200, 2200}, {200, 2200},
                                                {200, 900, 1500, 2200}, {200, 2200},       {200, 1200, 2200}};
    int boxes = 0;
    for (int y = 500; const std::vector<int> &xs : rows) {
        for (size_t i = 1; i < xs.size(); ++i, ++boxes) {
            page.frame({xs[i - 1], y, xs[i] + 4, y + 134}, 4);
            page.text({xs[i - 1] + 20, y + 20, xs[i - 1] + 300, y + 50});
            page.text({xs[i - 1] + 20, y + 75, xs[i] - 200, y + 105});
        }
        y += 130;
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *form = only_table(page.image);
    REQUIRE(form);
    REQUIRE(form->Table());
    CHECK(int(form->Table()->Cells().size()) == boxes);
}

TEST_CASE("an address in a box stays one cell, though another stands beside it")
{
    DrawnPage page(2480, 3508);
    draw_grid(page, {200, 1200, 2200}, {500, 770, 850}, true);
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *addresses = only_table(page.image);
    REQUIRE(addresses);
    REQUIRE(addresses->Table());
    CHECK(addresses->Table()->Cells().size() == 4);
}

TEST_CASE("lines between groups of rows leave each row its own cells")
{
    constexpr int TOP = 500, STEP = 60;
    DrawnPage page(2480, 3508);
    for (int row = 0; row < 6; ++row)
        for (const int x : {220, 820, 1420})
            page.text({x, TOP + 15 + row * STEP, x + 90, TOP + 48 + row * STEP});
    for (const int row : {0, 3, 6})
        page.fill({200, TOP + row * STEP, 2000, TOP + 4 + row * STEP});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *list = only_table(page.image);
    REQUIRE(list);
    int32_t rows = 0;
    list->Table()->GetNumRows(rows);
    CHECK(rows == 6);
}

TEST_CASE("the hours of a day are one cell, with a dash between them, and figures with a sign are two")
{
    constexpr int LARGE = 2;
    for (const bool hours : {true, false}) {
        CAPTURE(hours);
        DrawnPage page(2480, 3508);
        for (int row = 0; row < 7; ++row) {
            const int y = 500 + row * 140, dash = hours ? 1140 : 1162;
            page.text({300, y, 450 + row * 20, y + 60}, LARGE);
            page.text({900, y, 1112, y + 60}, LARGE);
            page.fill({dash, y + 32, dash + 44, y + 36});
            page.text({1212, y, 1424, y + 60}, LARGE);
        }
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        const CZone *table = only_table(page.image);
        REQUIRE(table);
        int32_t columns = 0;
        table->Table()->GetNumColumns(columns);
        CHECK(columns == (hours ? 2 : 3));
    }
}

TEST_CASE("the sides of boxes to tick part no cells, however close to a line they begin")
{
    constexpr int ROWS = 6, TOP = 500, STEP = 102;
    DrawnPage page(2480, 3508);
    for (int row = 0; row <= ROWS; ++row)
        page.fill({240, TOP + row * STEP, 2240, TOP + row * STEP + 3});
    for (int row = 0; row < ROWS; ++row) {
        const int y = TOP + row * STEP + 14;
        page.text({260, y + 18, 700 + row * 30, y + 48});
        for (const int x : {1760, 2000}) {
            page.frame({x, y, x + 64, y + 64}, 4);
            page.text({x + 78, y + 18, x + 140, y + 48});
        }
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *questions = only_table(page.image);
    REQUIRE(questions);
    CHECK(questions->Table()->Cells().size() == 3 * ROWS);
}

TEST_CASE("a head on two lines is one row above figures in a grid")
{
    constexpr int TOP = 500, ROWS = 6, COLUMNS = 5, WIDE = 300;
    DrawnPage page(2480, 3508);
    for (int row = 0, y = TOP; row <= ROWS; y += row++ ? 60 : 110) {
        page.fill({200, y, 200 + COLUMNS * WIDE + 4, y + 4});
        for (int column = 0; row < ROWS && column < COLUMNS; ++column)
            for (int line = row == 0 && !column; line <= (row == 0); ++line) // it has one at the left, at its foot
                draw_figures(page, 470 + column * WIDE, y + 16 + 50 * line);
    }
    for (int x = 200; x <= 200 + COLUMNS * WIDE; x += WIDE)
        page.fill({x, TOP, x + 4, TOP + 114 + 60 * (ROWS - 1)});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *sheet = only_table(page.image);
    REQUIRE(sheet);
    CHECK(sheet->Table()->Cells().size() == ROWS * COLUMNS);
}

TEST_CASE("figures above their sums are rows of a sheet, also where lines part its columns")
{
    constexpr int TOP = 500, STEP = 60, ROWS = 10;
    DrawnPage page(2480, 3508);
    for (const int row : {0, 4, 5, 9, 10}) // above and below each sum
        page.fill({200, TOP + row * STEP, 1704, TOP + row * STEP + 4});
    for (int x = 200; x <= 1700; x += 300) {
        page.fill({x, TOP, x + 4, TOP + ROWS * STEP + 4});
        for (int row = 0; x < 1700 && row < ROWS; ++row)
            draw_figures(page, x + 270, TOP + row * STEP + 16);
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *sheet = only_table(page.image);
    REQUIRE(sheet);
    CHECK(sheet->Table()->Cells().size() == 5 * ROWS);
}

TEST_CASE("dots that lead to page numbers make no table")
{
    // Close dots are a line on the reduced page.
    struct Case {
        int pitch, dot;
    };
    for (const Case &k : {Case{24, 5}, Case{8, 2}}) {
        CAPTURE(k.pitch);
        DrawnPage page(2480, 3508);
        for (const int left : {300, 1300})
            for (int line = 0; line < 40; ++line) {
                const int y = 400 + 50 * line, end = left + 300 + line * 97 % 400;
                page.text({left, y, end, y + 30});
                for (int x = end + 30; x < left + 800; x += k.pitch)
                    page.fill({x, y + 30 - k.dot, x + k.dot, y + 30});
                page.text({left + 820, y, left + 870, y + 30});
            }
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        CHECK_FALSE(only_table(page.image));
        for (int i = 0; i < page.image.ZoneCount(); ++i) {
            const RECT &r = page.image.Zone(i).rect;
            CHECK((r.right < 1300 || r.left > 1170));
        }
    }
}

TEST_CASE("paragraphs close around a table stay out of it")
{
    for (const bool linesInHead : {false, true}) {
        CAPTURE(linesInHead);
        DrawnPage page(2480, 3508);
        for (const int x : {490, 950, 1350, 1750})
            if (linesInHead)
                page.fill({x, 540, x + 3, 612});
        page.text({200, 400, 2200, 550});
        for (int y = 550; y < 1050; y += 50)
            for (const int left : {200, 700, 1100, 1500, 1900})
                page.text({left, y, left + 60 + y / 50 % 3 * 20, y + 30});
        page.text({200, 1050, 2200, 1200});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        REQUIRE(page.image.ZoneCount() == 3);
        CHECK(page.image.Zone(0).rect.bottom <= 550);
        REQUIRE(page.image.GetTableInfo(1));
        CHECK(page.image.GetTableInfo(1)->Cells().size() == 50);
        CHECK(page.image.Zone(2).rect.top >= 1040);
    }
}

TEST_CASE("a heading between rows parts two tables where the columns below it are others")
{
    for (const bool others : {false, true}) {
        CAPTURE(others);
        DrawnPage page(2480, 3508);
        const auto rows = [&](int top, std::initializer_list<int> columns) {
            for (int y = top; y < top + 300; y += 50) {
                page.text({250, y, 500 + y % 3 * 30, y + 30});
                for (const int right : columns)
                    draw_figures(page, right, y);
            }
        };
        rows(600, {1000, 1500, 2000});
        page.text({250, 940, 600, 970});
        if (others)
            rows(1020, {750, 1250, 1750});
        else
            rows(1020, {1000, 1500, 2000});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        int tables = 0;
        for (int i = 0; i < page.image.ZoneCount(); ++i)
            tables += page.image.Zone(i).type == TABLE;
        CHECK(tables == 1 + others);
    }
}

TEST_CASE("a table keeps its columns where notes and a short list close below run across them")
{
    DrawnPage page(3508, 2480);
    for (int y = 300; y < 720; y += 60) {
        page.text({200, y, 520, y + 30});
        for (int right = 900; right < 3000; right += 150)
            draw_figures(page, right, y);
    }
    page.text({200, 820, 350, 850});
    page.text({2100, 820, 2300, 850});
    for (int y = 870; y < 1020; y += 50) {
        if (y < 970)
            page.text({200, y, 1900, y + 30});
        page.text({2100, y, 2400, y + 30});
        draw_figures(page, 2700, y);
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *table = only_table(page.image);
    REQUIRE(table);
    CHECK(table->Table()->Cells().size() == 7 * 15);
}

TEST_CASE("a heading with its number and notes below a line are no rows of the table above them, a total is one")
{
    struct Case {
        const char *what;
        int line, below;         // its end; 0 for none
        int number, left, right; // where the words stand
        bool inTable;
    };
    constexpr int LAST = 980; // row
    for (const Case &k :
         {Case{"a note", 900, 1055, 300, 460, 1250, false}, Case{"a heading", 0, 1076, 330, 460, 700, false},
          Case{"a total", 0, 1076, 600, 1516, 1600, true}}) {
        CAPTURE(std::string(k.what));
        DrawnPage page(2480, 3508);
        for (int y = 500; y <= LAST; y += 60) {
            page.text({300, y, 420, y + 30});
            page.text({600, y, 1000 + y % 7 * 30, y + 30});
            for (const int right : {1400, 1600, 1800, 2000})
                draw_figures(page, right, y);
        }
        if (k.line)
            page.fill({300, LAST + 54, k.line, LAST + 57});
        page.text({k.number, k.below, k.number + 20, k.below + 30});
        page.text({k.left, k.below, k.right, k.below + 30});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        const CZone *table = only_table(page.image);
        REQUIRE(table);
        CHECK((table->rect.bottom > k.below) == k.inTable);
    }
}

TEST_CASE("three rows between lines are a table, though the last has words in one column alone")
{
    DrawnPage page(2480, 3508);
    for (int row = 0, y = 500; row <= 3; ++row, y += 70) {
        page.fill({300, y, 900, y + 4});
        if (row == 3)
            continue;
        page.text({320, y + 20, 470, y + 50});
        for (int x = 550; row < 2 && x < 900; x += 90)
            page.text({x, y + 20, x + 20, y + 50});
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *table = only_table(page.image);
    REQUIRE(table);
    CHECK(table->Table()->Cells().size() == 15);
}

TEST_CASE("a line of words begins a row or goes on in the cells above it")
{
    struct Case {
        const char *what;
        const char
            *entry; // a digit for each column with words, | for the next line, _ for a ruling line, a letter for a sum
        int step;   // from line to line
        int times, rows;
        const char *last = ""; // entry
        int lower = 0;         // each column than the one before it, on a page that slopes
    };
    for (const Case &k : {Case{"a ruling line below wrapped cells", "01|1|1_01|01_", 50, 3, 7, "01"},
                          Case{"ruling lines between single rows, and two rows without one", "01_", 60, 6, 8, "01|01"},
                          Case{"a line to write on above a row, as far as from row to row", "01_", 60, 6, 8, "0|01"},
                          Case{"wrapped names and rows between ruling lines", "01|01|_01|0|0|_", 50, 3, 6},
                          Case{"names on two lines above ruling lines", "01|0_", 50, 5, 6, "01|01_"},
                          Case{"headings with ruling lines below them", "0_||01||1|||01|||01|||", 30, 3, 12},
                          Case{"what is told about a name, set apart from it", "012||1|1|", 25, 6, 12},
                          Case{"what is told about the articles of a bill", "012|0||", 50, 6, 6},
                          Case{"a day above its date, beside what happens then", "01|01|1|1||", 50, 6, 6},
                          Case{"sums below wrapped text, close to each other", "012|1||", 50, 6, 10, "c|b|a|b"},
                          Case{"close rows that reach into each other", "012|", 34, 12, 12, "", 3}}) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        int y = 500;
        const auto draw = [&](const char *entry) {
            for (; *entry; ++entry)
                if (*entry == '|') {
                    y += k.step;
                } else if (*entry == '_') {
                    page.fill({300, y + 42, 2000, y + 45});
                    y += k.step;
                } else if (*entry >= 'a') {
                    page.text({1894 - 128 * (*entry - 'a'), y, 2000, y + 30}); // whole words
                } else {
                    const int column = *entry - '0', x = 300 + 700 * column, top = y + k.lower * column;
                    page.text({x, top, x + 300, top + 30});
                }
        };
        for (int i = 0; i < k.times; ++i)
            draw(k.entry);
        draw(k.last);
        tagZONE zone{};
        zone.rect = {290, 490, 2010, y + 40};
        zone.type = MERGED;
        page.image.InsertZone(0, &zone);
        REQUIRE(DecompLocateTable(page.image.Handle(), 0, 1) == ZOV_OK);
        REQUIRE(page.image.Zone(0).Table());
        int32_t rows = 0;
        page.image.Zone(0).Table()->GetNumRows(rows);
        CHECK(rows == k.rows);
    }
}

TEST_CASE(
    "items of a bill are rows, with figures in the middle beside names of several lines, or a note below some names")
{
    for (const bool inMiddle : {false, true}) {
        CAPTURE(inMiddle);
        DrawnPage page(2480, 3508);
        int y = 500;
        for (int item = 0; item < 6; ++item) {
            const int lines = item % 2 ? 1 : inMiddle ? 3 : 2, middle = inMiddle ? (lines - 1) * 20 : 0;
            for (int line = 0; line < lines; ++line)
                page.text({420, y + 40 * line, 900, y + 40 * line + 30});
            for (const int right : {360, 1300, 1600, 1980})
                draw_figures(page, right, y + middle);
            y += 40 * lines + (inMiddle ? 40 : 0);
        }
        for (int total = 0; !inMiddle && total < 2; ++total, y += 65) {
            page.fill({250, y, 2000, y + 4});
            page.text({420, y + 25, 900, y + 55});
            draw_figures(page, 1980, y + 25);
        }
        tagZONE zone{};
        zone.rect = {240, 490, 2010, y + 10};
        zone.type = MERGED;
        page.image.InsertZone(0, &zone);
        REQUIRE(DecompLocateTable(page.image.Handle(), 0, 1) == ZOV_OK);
        REQUIRE(page.image.Zone(0).Table());
        int32_t rows = 0;
        page.image.Zone(0).Table()->GetNumRows(rows);
        CHECK(rows == (inMiddle ? 6 : 8));
    }
}

TEST_CASE("the sums of a bill are rows below its last line, also where its head has no line")
{
    constexpr int ITEMS = 4, SUMS = 3;
    DrawnPage page(2480, 3508);
    int y = 500;
    for (int row = 0; row <= ITEMS; ++row, y += 96) {
        page.text({300, y, 620 + row * 40, y + 30});
        for (const int right : {1400, 1700, 2100})
            draw_figures(page, right, y);
        if (row > 0)
            page.fill({280, y + 62, 2120, y + 65});
    }
    for (int sum = 0; sum < SUMS; ++sum, y += 64) {
        page.text({1240, y + 10, 1400, y + 40});
        draw_figures(page, 2100, y + 10);
    }
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *bill = only_table(page.image);
    REQUIRE(bill);
    int32_t rows = 0;
    bill->Table()->GetNumRows(rows);
    CHECK(rows == 1 + ITEMS + SUMS);
}

TEST_CASE("rows that stand between the head and the first line of a sheet are no part of the head")
{
    constexpr int ROWS = 10, TOP = 500, STEP = 72;
    for (const int first : {2, 3}) { // rows above the line
        CAPTURE(first);
        DrawnPage page(2480, 3508);
        for (int row = 0; row < ROWS; ++row) {
            const int y = TOP + row * STEP;
            page.text({300, y, 560 + row % 3 * 60, y + 30});
            for (const int right : {1400, 1700, 2100})
                if (row)
                    draw_figures(page, right, y);
                else
                    page.text({right - 150, y, right, y + 30});
            if (row == first || row == ROWS - 1) // above sums
                page.fill({280, y - 22, 2120, y - 19});
        }
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        const CZone *sheet = only_table(page.image);
        REQUIRE(sheet);
        int32_t rows = 0;
        sheet->Table()->GetNumRows(rows);
        CHECK(rows == ROWS);
    }
}

TEST_CASE("a last row of several lines stays one below the last line, where upright lines part its cells")
{
    constexpr int TOP = 500, STEP = 50;
    DrawnPage page(2480, 3508);
    int y = TOP;
    for (const int lines : {2, 1, 1, 4}) { // of text in a row
        if (y > TOP)
            page.fill({280, y - 3, 2200, y});
        for (const int x : {300, 800, 1300, 1800})
            page.text({x, y + 18, x + 300, y + 18 + STEP * (x == 800 || x == 1800 ? lines : 1)});
        y += STEP * lines + 30;
    }
    for (const int x : {770, 1270, 1770})
        page.fill({x, TOP, x + 4, y});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const CZone *table = only_table(page.image);
    REQUIRE(table);
    CHECK(table->Table()->Cells().size() == 16);
}

TEST_CASE("text that is wrapped in two cells of a row begins no new row, nor does small print below large")
{
    struct Case {
        const char *what;
        int below, height, apart; // from a line to the wrapped one and on to the next row
        int every;                // row has one
        int first = 500;          // left edge of the first column that has it
    };
    for (const Case &k :
         {Case{"closer lines", 45, 30, 80, 3}, Case{"closer lines in the names of rows", 45, 30, 80, 3, 200},
          Case{"small print", 48, 24, 52, 1}}) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        page.text({200, 300, 2200, 430});
        for (const int y : {580, 655, 1340})
            if (k.every == 1)
                page.fill({200, y, 2080, y + 4});
        for (int row = 0, y = 600; row < 7; ++row) {
            const bool wrapped = row % k.every == 0;
            for (const int left : {200, 500, 1200, 1800}) {
                page.text({left, y, left + 180 + row % 2 * 60, y + 30});
                for (int x = left; wrapped && left >= k.first && left <= 1200 && x < left + 200; x += k.height * 3 / 4)
                    page.frame({x, y + k.below, x + k.height * 3 / 5, y + k.below + k.height}, 4);
            }
            y += wrapped ? k.below + k.apart : 80;
        }
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        const CZone *table = only_table(page.image);
        REQUIRE(table);
        CHECK(table->Table()->Cells().size() == 28);
    }
}

TEST_CASE("rows whose columns all begin anew behind wrapped cells are one table; lists that pause alone are none")
{
    for (const bool together : {true, false}) {
        CAPTURE(together);
        DrawnPage page(2480, 3508);
        const int lines[] = {1, 1, 3}; // of the cells in each column
        for (int column = 0, left = 200; column < 3; ++column, left += 600)
            for (int row = 0, y = 400; row < 8; ++row, y += together ? 165 : 50 * lines[column] + 60 + 45 * column)
                for (int line = 0; line < lines[column]; ++line)
                    page.text({left, y + 50 * line, left + 250 + (row + 2 * line) % 4 * 80, y + 50 * line + 30});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        const CZone *table = only_table(page.image);
        CHECK((table && table->Table()->Cells().size() == 24) == together);
    }
}

TEST_CASE("rows make a table, whatever their columns looked like alone; text columns with line numbers do not")
{
    struct Case {
        const char *what;
        std::vector<RECT> columns;
        int pitch;
        bool table;
    };
    const Case cases[] = {
        {"fields of any length, rows far apart",
         {{200, 0, 500, 0}, {600, 0, 900, 0}, {1000, 0, 1300, 0}, {1400, 0, 2200, 0}},
         90,
         true},
        {"numbered lines", {{200, 0, 230, 0}, {260, 0, 1180, 0}, {1260, 0, 2200, 0}}, 50, false},
    };
    for (const Case &k : cases) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        page.text({200, 400, 2200, 700});
        for (int row = 0; row < 12; ++row)
            for (size_t i = 0; i < k.columns.size(); ++i) {
                const RECT &column = k.columns[i];
                const int y = 800 + k.pitch * row;
                const int shorter = k.table ? (row * 37 + int(i) * 53) % 60 * Width(column) / 100 : 0;
                const int moved = Width(column) > 100 ? row * 47 % 110 : 0; // no spaces stand below each other
                page.text({column.left + moved, y, column.right - shorter, y + 30});
            }
        page.text({200, 2000, 2200, 2300});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        const CZone *zone = only_table(page.image);
        REQUIRE((zone != nullptr) == k.table);
        if (zone) {
            CHECK(std::abs(zone->rect.top - 800) <= 10);
            CHECK(std::abs(zone->rect.bottom - 1820) <= 10);
            CHECK(zone->Table()->Cells().size() == 48);
        }
    }
}

TEST_CASE("prices stay beside what they are for, and years before what happened")
{
    struct Case {
        const char *what;
        int words, numbers; // left edges
    };
    for (const Case &k : {Case{"prices", 240, 620}, Case{"years", 620, 240}}) {
        CAPTURE(std::string(k.what));
        DrawnPage page(2480, 3508);
        page.text({300, 200, 660, 320});
        for (int y = 400, line = 0; line < 15; ++line, y += 50) {
            page.text({k.words, y, k.words + 290 - 40 * (line % 4), y + 30});
            for (int x = k.numbers; x < k.numbers + 130; x += 22)
                page.frame({x, y, x + 18, y + 30}, 4);
        }
        page.text({220, 1220, 700, 1340});
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        REQUIRE(page.image.ZoneCount() == 3);
        CHECK(Contains(page.image.Zone(1).rect, {250, 410, 740, 1100}));
    }
}

TEST_CASE("amounts stay beside names in capitals with their dates, whatever white lies between them")
{
    DrawnPage page(2480, 3508);
    for (int row = 0; row < 16; ++row) {
        const int y = 400 + 42 * row;
        for (const int x : {200, 222, 260, 282, 304, 342, 364, 386, 408, 430, 452, 474, 496, 518})
            page.frame({x, y, x + 18, y + 30}, 4);
        for (const int right : {700, 808, 916, 1024})
            draw_amount(page, right + row % 3 * 12, y);
    }
    PageContext c(page);
    FindPhrases(c);
    c.reduced = ReducePage(page.image.GetBitmapAddress(), page.image.BytesPerLine(), 2480, 3508, c.reduceY);
    Block &b = c.blocks[AddZoneBlock(c, {200, 400, 1048, 1060})];
    b.type = TEXT;
    c.lines.resize(16);
    b.lineCount = 16;
    DivideBlocks(c);
    CHECK(c.blockCount == 1);
}

TEST_CASE("price lists side by side are read one after the other, though the prices stand nearer to the next names")
{
    for (const int lower : {0, 35}) {
        CAPTURE(lower);
        DrawnPage page(2480, 3508);
        const std::vector<RECT> lists = {{200, 600, 850, 1312}, {950, 600 + lower, 1600, 1312 + lower}};
        for (const RECT &list : lists)
            for (int y = list.top, row = 0; row < 12; ++row, y += 62) {
                page.text({list.left, y, list.left + 300 - row % 5 * 40, y + 30});
                for (int x = list.right - 108; x < list.right; x += 22)
                    page.frame({x, y, x + 18, y + 30}, 4);
            }
        REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
        REQUIRE(page.image.ZoneCount() == 2);
        for (int i = 0; i < 2; ++i)
            CHECK(Contains(Widened(page.image.Zone(i).rect, 10), lists[size_t(i)]));
    }
}

TEST_CASE("an address has lines of its own beside the number and the date of a letter, wrapped cells have none")
{
    struct Case {
        const char *what;
        std::vector<int> lines, rows; // tops
        bool own;
    };
    const auto rects = [](const std::vector<int> &tops) {
        std::vector<RECT> found;
        for (const int top : tops)
            found.push_back({0, top, 200, top + 30});
        return found;
    };
    for (const Case &k :
         {Case{"an address below its heading", {0, 80, 132, 184, 236}, {0, 84, 168, 252}, true},
          Case{"the same lines as the rows", {0, 84, 168, 252}, {0, 84, 168, 252}, false},
          Case{"wrapped cells", {0, 40, 100, 160, 200, 240}, {0, 100, 160}, false},
          Case{"cells whose figures stand in the middle", {0, 40, 100, 140, 200, 240}, {20, 120, 220}, false},
          Case{"too few lines to tell", {0, 50, 100}, {0, 70, 140}, false}}) {
        CAPTURE(std::string(k.what));
        CHECK(decomp::HaveOwnLines(rects(k.lines), rects(k.rows)) == k.own);
    }
}

TEST_CASE("texts side by side below a table begin anew, groups of its rows do not")
{
    struct Case {
        const char *what;
        std::vector<int> steps; // from row to row
        size_t begins;          // the step that does; as many as there are for none
    };
    for (const Case &k : {Case{"lists of ticks", {88, 88, 89, 87, 134, 58, 58, 57}, 4},
                          Case{"groups of rows", {60, 60, 110, 60, 60, 110, 60}, 7},
                          Case{"wrapped cells", {40, 70, 40, 110, 40, 70}, 6},
                          Case{"a note close below its row", {70, 70, 70, 45, 70}, 5}}) {
        CAPTURE(std::string(k.what));
        size_t first = 0;
        while (first < k.steps.size() && !decomp::BeginsAnew(k.steps, first))
            ++first;
        CHECK(first == k.begins);
    }
}

TEST_CASE("rows of a bill stay together below labels that keep its first gap, and when a speck lies between them")
{
    DrawnPage page(2480, 3508);
    const auto number = [&](int x, int y) {
        for (int digit = 0; digit < 5; ++digit)
            page.frame({x + 22 * digit, y, x + 22 * digit + 18, y + 30}, 4);
    };
    for (int y = 600; y < 800; y += 50) {
        page.text({300, y, 540 - y % 3 * 30, y + 30});
        page.text({700, y, 1100 - y % 4 * 40, y + 30});
    }
    for (int y = 980, row = 0; row < 12; ++row, y += 64) {
        number(300, y);
        page.text({650, y, 1150 - row % 4 * 90, y + 30});
        number(1880, y);
    }
    for (int y = 2000, row = 0; row < 4; ++row, y += 84) {
        page.text({300, y, 800 - row % 3 * 60, y + 30});
        number(1890, y);
    }
    page.fill({1400, 2140, 1450, 2144});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    const auto together = [&](const RECT &rows) {
        for (int i = 0; i < page.image.ZoneCount(); ++i)
            if (Contains(Widened(page.image.Zone(i).rect, 10), rows))
                return true;
        return false;
    };
    CHECK(together({300, 980, 1988, 1714}));
    CHECK(together({300, 2000, 1998, 2282}));
}

TEST_CASE("a fibre of the paper below three rows makes no table of them and the address beside")
{
    DrawnPage page(2480, 3508);
    for (int line = 0; line < 4; ++line)
        page.text({221, 514 + 60 * line, line % 2 ? 560 : 430, 544 + 60 * line});
    for (int row = 0; row < 3; ++row) {
        page.text({1334, 514 + 66 * row, 1460, 544 + 66 * row});
        page.text({1610, 514 + 66 * row, 1740 + 66 * row, 544 + 66 * row});
    }
    for (int i = 0; i < 30; ++i)
        page.fill({1472 + i, 674 + i, 1475 + i, 676 + i});
    REQUIRE(DecompLocate(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() >= 2);
    for (int i = 0; i < page.image.ZoneCount(); ++i)
        CHECK_FALSE(Overlap(page.image.Zone(i).rect, {600, 500, 1300, 800})); // between the two
}

TEST_CASE("gaps between words make a table or text columns")
{
    // A column lies between left and right; its lines begin `top` pixels below those of the first. One with a bottom has
    // words only in every such line.
    struct Case {
        const char *what;
        std::vector<RECT> columns;
        bool table;
        size_t gaps, textColumns;
        bool fixedPitch = false, readAcross = false;
    };
    const Case cases[] = {
        {"prose", {{200, 0, 2200, 0}}, false, 0, 0},
        {"results, of figures as wide as each other",
         {{200, 0, 560, 0}, {600, 0, 650, 0}, {700, 0, 750, 0}, {800, 0, 850, 0}, {900, 0, 950, 0}},
         true,
         4,
         0,
         true},
        {"typewritten text with a river", {{200, 0, 900, 0}, {940, 0, 2200, 0}}, false, 1, 0, true},
        {"two columns of prose", {{200, 0, 1180, 0}, {1220, 0, 2200, 0}}, false, 1, 1},
        {"columns of 40, 30 and 30 per cent", {{200, 0, 980, 0}, {1020, 0, 1580, 0}, {1620, 0, 2200, 0}}, true, 2, 0},
        {"numbers with wide gaps",
         {{200, 0, 500, 0}, {800, 0, 1000, 0}, {1300, 0, 1500, 0}, {1800, 0, 2000, 0}},
         true,
         3,
         0},
        {"an account with few credits",
         {{200, 0, 900, 0}, {1100, 0, 1300, 0}, {1500, 0, 1700, 5}, {1900, 0, 2100, 0}},
         true,
         3,
         0},
        {"columns with lines of their own", {{200, 0, 980, 0}, {1020, 20, 2200, 0}}, false, 1, 1},
        {"uneven rows that are known",
         {{200, 0, 700, 0}, {900, 20, 1300, 0}, {1700, 20, 2200, 0}},
         true,
         2,
         0,
         false,
         true},
        {"narrow block with one gap", {{200, 0, 380, 0}, {440, 0, 650, 0}}, true, 1, 0},
        {"a list with numbers", {{200, 0, 240, 0}, {300, 0, 2200, 0}}, false, 1, 0},
    };
    for (const Case &k : cases) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        PageContext c(page);
        Block b;
        b.rect = {k.columns.front().left, 500, k.columns.back().right, 1000};
        b.lineHeight = 30;
        b.flags = k.fixedPitch ? uint32_t(FIXED_PITCH) : 0;
        b.acrossRows = k.readAcross;
        std::vector<RECT> words;
        for (int y = 500; y < 1000; y += 50)
            for (const RECT &column : k.columns)
                if (!column.bottom || y / 50 % column.bottom == 0)
                    words.push_back({column.left, y + column.top, column.right, y + column.top + 30});
        c.lines.resize(10); // they are only looked at for leaders
        b.lineCount = 10;
        const ColumnGaps found = FindColumnGaps(c, b, words);
        CHECK(found.table == k.table);
        CHECK(found.gaps.size() == k.gaps);
        CHECK(found.textColumns.size() == k.textColumns);
    }
}

TEST_CASE(
    "columns of figures are two, however close they stand; a sign before figures and a space in names part nothing")
{
    struct Case {
        const char *what;
        int left, right;   // the gap
        bool names, signs; // ends are ragged on its left; words stand there in two rows
        size_t gaps;
    };
    for (const Case &k : {Case{"figures", 900, 922, false, false, 2}, Case{"names", 900, 922, true, false, 1},
                          Case{"signs", 900, 922, false, true, 1}, Case{"a space", 900, 912, false, false, 1}}) {
        CAPTURE(k.what);
        Block b;
        b.rect = {200, 500, 1200, 1000};
        b.lineHeight = 30;
        std::vector<RECT> words;
        for (int y = 500; y < 1000; y += 50) {
            words.push_back({200, y, 500, y + 30});
            if (!k.signs || y % 250 == 0)
                words.push_back({k.left - 100, y, k.left - (k.names ? y / 7 % 60 : 0), y + 30});
            words.push_back({k.right, y, 1200, y + 30});
        }
        std::vector<ColumnGap> gaps = {{500, 700}};
        AddGapsBetweenFigures(b, words, gaps);
        CHECK(gaps.size() == k.gaps);
    }
}

TEST_CASE("names of several lines are rows with the figures halfway down; figures beside a first line tell nothing")
{
    constexpr int STEP = 36, PADDING = 10;
    for (const bool halfway : {true, false}) {
        CAPTURE(halfway);
        Block b;
        b.rect = {200, 500, 1200, 1100};
        b.lineHeight = 30;
        std::vector<RECT> words = {{700, 500, 1200, 530}}; // the head
        std::vector<int> tops;
        int y = 560;
        for (const int lines : {1, 2, 1, 3, 2, 1}) {
            tops.push_back(y);
            for (int line = 0; line < lines; ++line)
                words.push_back({200, y + STEP * line, 600 - 20 * line, y + STEP * line + 30});
            const int figures = y + (halfway ? STEP * (lines - 1) / 2 : 0);
            words.push_back({900, figures, 1200, figures + 30});
            y += STEP * lines + PADDING;
        }
        std::sort(words.begin(), words.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        const std::vector<int> rows = RowsAroundFigures(b, words, {{600, 700}});
        REQUIRE(rows.size() == (halfway ? tops.size() : 0));
        for (size_t i = 0; i < rows.size(); ++i)
            CHECK((rows[i] < tops[i] && rows[i] > tops[i] - 30));
    }
}

TEST_CASE("a zone is searched for a table on request")
{
    struct Case {
        const char *what;
        bool columns;
        int force;
        char type;
        size_t cells;
    };
    for (const Case &k : {Case{"columns of numbers", true, 0, TABLE, 30}, Case{"prose", false, 0, MERGED, 0},
                          Case{"prose that must be a table", false, 1, TABLE, 10}}) {
        CAPTURE(k.what);
        DrawnPage page(2480, 3508);
        for (int line = 0; line < 10; ++line) {
            const int y = 500 + 50 * line;
            for (int column = 0; column < 3 && k.columns; ++column)
                page.text({300 + 600 * column, y, 400 + 600 * column, y + 30});
            if (!k.columns) // words of no two lines stand above each other
                page.text({300 + line * 47 % 110, y, 2100, y + 30});
        }
        tagZONE zone{};
        zone.rect = {280, 480, 2120, 1000};
        zone.type = MERGED;
        page.image.InsertZone(0, &zone);
        REQUIRE(DecompLocateTable(page.image.Handle(), 0, k.force) == ZOV_OK);
        CHECK(page.image.Zone(0).type == k.type);
        CHECK((page.image.Zone(0).Table() ? page.image.Zone(0).Table()->Cells().size() : 0) == k.cells);
    }
}

TEST_CASE("a zone that a host drew around a table gets its rows and columns, and no empty ones beside them")
{
    constexpr RECT HEADING = {300, 600, 1904, 704};
    for (const int around : {0, 12, 24, 60})
        for (const bool isDark : {false, true}) { // the heading
            CAPTURE(around);
            CAPTURE(isDark);
            DrawnPage page(2480, 3508);
            draw_grid(page, {300, 700, 1100, 1500, 1900}, {600, 700, 800, 900, 1000});
            page.fill({300, 1100, 1904, 1104}); // a last row to write in
            for (int x = 300; x <= 1900; x += 400)
                page.fill({x, 1000, x + 4, 1104});
            if (isDark)
                page.image.InvertRect(&HEADING);
            tagZONE zone{};
            zone.rect = {300 - around, 600 - around, 1904 + around, 1104 + around};
            zone.type = MERGED;
            page.image.InsertZone(0, &zone);
            REQUIRE(DecompLocateTable(page.image.Handle(), 0, 1) == ZOV_OK);
            REQUIRE(page.image.Zone(0).Table());
            CHECK(page.image.Zone(0).Table()->Cells().size() == 20);
        }
}

TEST_CASE("white lines between the cells of a dark heading may reach over its edge")
{
    for (const int over : {0, 2}) {
        CAPTURE(over);
        DrawnPage page(2480, 3508);
        tagZONE zone{};
        zone.rect = {200, 560, 1840, 1240};
        zone.type = MERGED;
        page.image.InsertZone(0, &zone);
        std::vector<RECT> words;
        for (int x = 260; x < 1800; x += 400) {
            for (int y = 620; y < 1200; y += 70)
                words.push_back({x, y, x + 150 + y % 9 * 10, y + 30});
            if (x > 260)
                words.push_back({x - 30, 600 - over, x - 14, 668}); // such a line, turned with its heading
        }
        const tagZOVLINE heading[] = {{230, 600, 1810, 600, 0, 3, 0}, {230, 668, 1810, 668, 0, 3, 0}};
        REQUIRE(DecompLocateTableFromWords(page.image.Handle(), 0, 1, heading, 2, nullptr, 0, words.data(),
                                           int32_t(words.size())) == ZOV_OK);
        REQUIRE(page.image.Zone(0).Table());
        CHECK(page.image.Zone(0).Table()->Cells().size() == 36);
    }
}

TEST_CASE("single digits are a column, and a low line in names parts none")
{
    for (const bool lowLine : {false, true}) {
        CAPTURE(lowLine);
        DrawnPage page(2480, 3508);
        for (int y = 500; y < 1000; y += 50) {
            page.text({300, y, lowLine ? 362 : 320, y + 30});
            if (lowLine)
                page.fill({364, y + 30, 390, y + 33}); // file_name
            page.text({lowLine ? 392 : 400, y, 560, y + 30});
            page.text({700, y, 1100, y + 30});
        }
        tagZONE zone{};
        zone.rect = {295, 490, 1110, 1000};
        zone.type = MERGED;
        page.image.InsertZone(0, &zone);
        REQUIRE(DecompLocateTable(page.image.Handle(), 0, 0) == ZOV_OK);
        REQUIRE(page.image.Zone(0).Table());
        int32_t columns = 0;
        page.image.Zone(0).Table()->GetNumColumns(columns);
        CHECK(columns == (lowLine ? 2 : 3));
    }
}

TEST_CASE("a head that begins where its column does keeps the figures that end where it ends")
{
    const std::vector<RECT> names = {
        {200, 500, 400, 530}, {900, 500, 1080, 530}, {1300, 500, 1400, 530}, {1600, 500, 1780, 530}};
    std::vector<RECT> typed = names; // with spaces as wide as letters
    typed[1] = {700, 500, 880, 530};
    typed.insert(typed.begin() + 2, {920, 500, 1200, 530});
    for (std::vector<RECT> words : {names, typed}) {
        DrawnPage page(2480, 3508);
        for (int y = 600; y < 900; y += 60) // names, quantities, prices, amounts
            for (const RECT &r : {RECT{200, 0, 600, 0}, {1180, 0, 1200, 0}, {1440, 0, 1520, 0}, {1860, 0, 1980, 0}})
                words.push_back({r.left, y, r.right, y + 30});
        PageContext c(page);
        Block b;
        b.rect = {200, 500, 1980, 870};
        b.lineHeight = 30;
        b.lineCount = 6;
        c.lines.resize(6);
        const int columns[] = {200, words[1].left, 1300, 1600, 1980}; // left edges of the head, and the end
        const ColumnGaps found = FindColumnGaps(c, b, words);
        REQUIRE(found.gaps.size() == 3);
        for (int i = 0; i < 3; ++i) {
            const int x = (found.gaps[size_t(i)].left + found.gaps[size_t(i)].right) / 2;
            CHECK(x > columns[i]);
            CHECK(x < columns[i + 1]);
        }
    }
}

TEST_CASE("a typewritten word over a gap stays whole")
{
    DrawnPage page(2480, 3508);
    for (int y = 500; y < 900; y += 60)
        for (const int x : {300, 700, 1100})
            page.text({x, y, x + 190, y + 30});
    for (int x = 290; x < 900; x += 28) // as much white between its letters as some columns have
        page.frame({x, 920, x + 18, 950}, 4);
    tagZONE zone{};
    zone.rect = {285, 490, 1300, 960};
    zone.type = MERGED;
    page.image.InsertZone(0, &zone);
    REQUIRE(DecompLocateTable(page.image.Handle(), 0, 0) == ZOV_OK);
    REQUIRE(page.image.Zone(0).Table());
    CHECK(page.image.Zone(0).Table()->Cells().size() == 7 * 3 + 2);
}

TEST_CASE("given ruling lines make tables of the page")
{
    DrawnPage page(2480, 3508);
    std::vector<tagZOVLINE> horizontal, vertical;
    for (int y = 600; y <= 1000; y += 100)
        horizontal.push_back(line(300, y, 1900, y));
    for (int x = 300; x <= 1900; x += 400)
        vertical.push_back(line(x, 600, x, 1000));
    draw_grid(page, {300, 700, 1100, 1500, 1900}, {600, 700, 800, 900, 1000});
    page.text({300, 2000, 2200, 3000});
    REQUIRE(DecompFindGriddedTables(page.image.Handle(), nullptr, horizontal.data(), int(horizontal.size()),
                                    vertical.data(), int(vertical.size())) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 1);
    CHECK(page.image.Zone(0).type == TABLE);
    CHECK(std::abs(page.image.Zone(0).rect.left - 300) <= 2);
    CHECK(std::abs(page.image.Zone(0).rect.bottom - 1000) <= 2);
}

TEST_CASE("two tables whose heads have a line each are parted, and one table is not")
{
    DrawnPage page(2480, 3508);
    PageContext c(page);
    c.horizontalRules = {{.x = 180, .y = 1063, .length = 1000}, {.x = 1300, .y = 1065, .length = 1000}};
    const RECT area = {180, 1000, 2300, 1400};
    const RECT label = {190, 1100, 600, 1130}, amount = {1080, 1100, 1180, 1130}, other = {1310, 1100, 1500, 1130};
    CHECK(BetweenHeads(c, area, {label, amount, other}) == 1240);
    CHECK(BetweenHeads(c, area, {label, amount}) == -1);
    CHECK(BetweenHeads(c, area, {label, {1100, 1100, 1290, 1130}, other}) == -1); // a word under the gap
}
