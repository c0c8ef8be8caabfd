// Tables found from the letters of a page.
#include <doctest/doctest.h>
#include <string>

#include "DECOMP/drawn_page.h"
#include "DECOMP/typed_page.h"
#include "Ground/job_worker.h"
#include "Letters/tables/text_page.h"
#include "Letters/zones/table_fitting.h"
#include "decomp.h"
#include "imgapi.h"

namespace {

constexpr RECT EVERYTHING{100, 100, 2380, 3400};

// Prose over the whole width.
void type_prose(TypedPage &page, int top, int lines, int zone = 0)
{
    for (int i = 0; i < lines; ++i)
        page.type(200, top + i * 50,
                  "the quick brown fox jumps over a lazy dog while the cat sleeps on the old warm stove that we have",
                  zone);
}

// The cells of a row, which an engine reads as one line.
void type_row(TypedPage &page, int top, std::initializer_list<const char *> cells, int zone = 0, int first = 400)
{
    int left = first, count = 0;
    for (const char *cell : cells) {
        if (left > first)
            page.GetText(&count)[count - 1].ends &= uint8_t(~LETTER_END_LINE);
        page.type(left, top, ((left > first ? " " : "") + std::string(cell)).c_str(), zone);
        left += 400;
    }
}

void type_table(TypedPage &page, int top, int zone = 0)
{
    for (const auto &row : {std::initializer_list<const char *>{"Berlin", "3645", "891.7", "12"},
                            {"Hamburg", "1841", "755.2", "7"},
                            {"Munich", "1472", "310.7", "25"},
                            {"Cologne", "1086", "405.0", "9"},
                            {"Frankfurt", "753", "248.3", "16"},
                            {"Stuttgart", "635", "207.3", "23"}})
        type_row(page, top, row, zone), top += 60;
}

std::string shape(const CImage &page)
{
    std::string text;
    for (int i = 0; i < page.ZoneCount(); ++i) {
        CTable *table = page.Zone(i).Table();
        text += page.Zone(i).type;
        if (!table)
            continue;
        int32_t rows = 0, columns = 0;
        table->GetNumRows(rows);
        table->GetNumColumns(columns);
        text += std::to_string(rows) + 'x' + std::to_string(columns);
    }
    return text;
}

} // namespace

TEST_CASE("a table in running text becomes a zone of its own, and reads row by row")
{
    TypedPage page;
    page.add_zone(EVERYTHING);
    type_prose(page, 200, 6);
    type_table(page, 700);
    type_prose(page, 1300, 6);
    REQUIRE(FindNonGriddedTables(page.Handle(), 0, nullptr, 0, nullptr, 0) == 1);
    CHECK(shape(page) == "11t6x4");
    CHECK(page.Zone(0).rect.bottom <= 700);
    CHECK(page.Zone(1).rect.top >= 1030);
    CHECK(SortLettersByCells(page.Handle(), nullptr) == 1);
    CHECK(page.text().find("|Berlin 3645 891.7 12/Hamburg 1841") != std::string::npos);

    CHECK(FindNonGriddedTables(page.Handle(), 0, nullptr, 0, nullptr, 0) == 1); // not looked for twice
    CHECK(shape(page) == "11t6x4");
}

TEST_CASE("a second table is found below the heading that parts it from the first")
{
    TypedPage page;
    page.add_zone(EVERYTHING);
    type_prose(page, 200, 6);
    type_table(page, 700);
    page.type(200, 1200, "Rivers");
    for (int y = 1400; y < 1700; y += 60)
        type_row(page, y, {"1234", "56.7", "Danube"}, 0, 610);
    type_prose(page, 1900, 6);
    CHECK(FindNonGriddedTables(page.Handle(), 0, nullptr, 0, nullptr, 0) == 1);
    CHECK(shape(page) == "111t5x3t6x4");
}

TEST_CASE("what is a table and what is not")
{
    struct Case {
        const char *what, *shape;
        void (*fill)(TypedPage &);
    };
    for (const Case &k : {
             Case{"prose", "1", [](TypedPage &p) { type_prose(p, 200, 40); }},
             Case{"a table alone on the page", "t6x4", [](TypedPage &p) { type_table(p, 700); }},
             Case{"sums below the last row, each with its label", "t9x4",
                  [](TypedPage &p) {
                      type_table(p, 700);
                      type_row(p, 1060, {"Net", "92"}, 0, 1200);
                      type_row(p, 1120, {"VAT", "17"}, 0, 1200);
                      type_row(p, 1180, {"Total", "109"}, 0, 1200);
                  }},
             Case{"cells that wrap, the last of them before a figure", "t4x4",
                  [](TypedPage &p) {
                      for (int top = 700; const char *name : {"Oil", "Tar", "Wax", "Ink"}) {
                          type_row(p, top, {name, "from the", "bottle of", "12.50"});
                          type_row(p, top + 40, {"harbour", "500 ml"}, 0, 800);
                          top += 120;
                      }
                  }},
             Case{"letters of unknown size", "t6x4",
                  [](TypedPage &p) {
                      type_table(p, 700);
                      int32_t count = 0;
                      LETTER *letters = p.GetText(&count);
                      for (int i = 0; i < count; ++i)
                          letters[i].size = 255;
                  }},
             Case{"contents with leaders", "1",
                  [](TypedPage &p) {
                      for (int i = 0; i < 8; ++i)
                          type_row(p, 300 + 60 * i, {"Harbour", ".........", ".........", "17"});
                  }},
             Case{"a sentence in each last cell, on two lines", "t5x3",
                  [](TypedPage &p) {
                      type_prose(p, 200, 5);
                      for (int y = 600; y < 1100; y += 110) {
                          type_row(p, y, {"north", "red", "the wind turns in the evening and"});
                          p.type(1200, y + 45, "the sea is calm until noon");
                      }
                      type_prose(p, 1300, 5);
                  }},
             Case{"a text that is to stay", "1",
                  [](TypedPage &p) {
                      type_table(p, 700);
                      p.SetZoneZflags(0, 2);
                  }},
             Case{"a picture where the table is", "1g",
                  [](TypedPage &p) {
                      type_table(p, 700);
                      p.add_zone({300, 600, 2100, 1100}, 'g');
                  }},
         }) {
        CAPTURE(k.what);
        TypedPage page;
        page.add_zone(EVERYTHING);
        k.fill(page);
        const std::string text = page.text();
        CHECK(FindNonGriddedTables(page.Handle(), 0, nullptr, 0, nullptr, 0) == 1);
        std::string found = shape(page);
        CHECK((found.find('t') == std::string::npos ? found : found.substr(found.find('t'))) == k.shape);
        if (found == "1")
            CHECK(page.text() == text);
    }
}

TEST_CASE("lines around the head and at the foot of a table of words leave its rows alone")
{
    TypedPage page;
    page.add_zone(EVERYTHING);
    type_prose(page, 200, 5);
    type_row(page, 600, {"town", "river", "country"});
    for (int y = 670; y < 1150; y += 60)
        type_row(page, y, {"Vienna", "Danube", "Austria"});
    type_prose(page, 1300, 5);
    tagZOVLINE rules[4]{};
    for (int i = 0; const int y : {520, 585, 650, 1160})
        rules[i++] = {390, y, 1400, y, 0, 2, 0};
    REQUIRE(FindNonGriddedTables(page.Handle(), 0, rules, 4, nullptr, 0) == 1);
    CHECK(shape(page) == "11t9x3");
}

TEST_CASE("there is no column between a ruling line and the text that stands far behind it")
{
    TypedPage page;
    page.add_zone(EVERYTHING);
    type_prose(page, 200, 6);
    type_table(page, 700);
    type_prose(page, 1300, 6);
    tagZOVLINE rules[3]{};
    for (int i = 0; const int x : {740, 1140, 1540})
        rules[i++] = {x, 685, x, 1045, 0, 2, 0};
    REQUIRE(FindNonGriddedTables(page.Handle(), 0, nullptr, 0, rules, 3) == 1);
    CHECK(shape(page) == "11t6x4");
}

TEST_CASE("table zones get the cells that their letters show")
{
    TypedPage page;
    CHECK(AddTable(page.Handle(), &EVERYTHING, 0, 1, 7) == ZOV_OK);
    const RECT beside{0, 0, 90, 90}, beyond{0, 0, 9999, 9};
    CHECK(AddTable(page.Handle(), &beside, 3, 0, 8) == ZOV_OK);
    CHECK(AddTable(page.Handle(), &beside, 0, 1, 9) == ZOV_OK);
    CHECK(AddTable(page.Handle(), &beyond, 0, 0, 0) != ZOV_OK);
    REQUIRE(page.ZoneCount() == 3);
    CHECK(page.Zone(1).seq == 1);
    CHECK(page.Zone(1).filter == 3);
    CHECK(page.Zone(1).order == 8);

    type_table(page, 700);
    // A rule between the columns that touches a letter ends short of it; a stroke of the first letter is none.
    tagZOVLINE rules[] = {{1189, 640, 1189, 1100, 0, 3, 0}, {405, 696, 405, 734, 0, 3, 0}}, *vertical = rules;
    int32_t count = 2;
    CHECK(TableParse(page.Handle(), nullptr, nullptr, &vertical, &count) == 1);
    CHECK(shape(page) == "t6x41t"); // without letters a zone is text, unless it is kept
    CHECK(rules[1].y2 == 734);
}

TEST_CASE("the room in a zone above the title of a table and below its sum makes no rows, and no column is lost")
{
    TypedPage page;
    page.add_zone({200, 400, 2200, 1500}, 't');
    page.type(400, 640, "Towns and rivers of the");
    type_table(page, 700);
    page.type(400, 1060, "Towns and rivers of the");
    CHECK(TableParse(page.Handle(), nullptr, nullptr, nullptr, nullptr) == 1);
    CHECK(shape(page) == "t8x4");
}

TEST_CASE("a zone drawn around the frame of a table has empty cells inside it, but none outside")
{
    for (const int empty : {0, 1}) { // rows and columns
        CAPTURE(empty);
        TypedPage page;
        page.add_zone({300, 620, 2440, 1170}, 't');
        type_table(page, 700);
        tagZOVLINE across[8]{}, down[6]{}, *horizontal = across, *vertical = down;
        int32_t rows = 7 + empty, columns = 5 + empty;
        const int right = 380 + 400 * (4 + empty), bottom = 685 + 60 * (6 + empty);
        for (int i = 0; i < rows; ++i)
            across[i] = {380, 685 + 60 * i, right, 685 + 60 * i, 0, 3, 0};
        for (int i = 0; i < columns; ++i)
            down[i] = {380 + 400 * i, 685, 380 + 400 * i, bottom, 0, 3, 0};
        CHECK(TableParse(page.Handle(), &horizontal, &rows, &vertical, &columns) == 1);
        CHECK(shape(page) == (empty ? "t7x5" : "t6x4"));
        const CELL_INFO first = page.Zone(0).Table()->Cells().front();
        CHECK(first.leftStyle == 1);
        CHECK(first.topStyle == 1);
    }
}

TEST_CASE("a zone whose edges run through the outer letters of a table gets all of its cells")
{
    TypedPage page;
    page.add_zone({403, 703, 1660, 1027}, 't');
    type_table(page, 700);
    CHECK(TableParse(page.Handle(), nullptr, nullptr, nullptr, nullptr) == 1);
    CHECK(shape(page) == "t6x4");
}

TEST_CASE("a row begins with the first line of its cells, though its name stands halfway down")
{
    TypedPage page;
    page.add_zone({380, 650, 2000, 1300}, 't');
    for (int y = 700; y < 1150; y += 110) {
        type_row(page, y, {"violin", "oboe"}, 0, 800);
        page.type(400, y + 22, "monday");
        type_row(page, y + 45, {"town hall", "cellar"}, 0, 800);
    }
    CHECK(TableParse(page.Handle(), nullptr, nullptr, nullptr, nullptr) == 1);
    REQUIRE(shape(page) == "t5x3");
    CHECK(page.Zone(0).Table()->Cells()[3].rect.top < 160);
}

TEST_CASE("typewritten words that span the gap between others cut no row")
{
    TypedPage page;
    page.add_zone({380, 650, 2000, 900}, 't');
    type_row(page, 700, {"hinge  of  brass", "27"});
    type_row(page, 760, {"tin", "2"});
    type_row(page, 820, {"brass  plate", "540"});
    CHECK(TableParse(page.Handle(), nullptr, nullptr, nullptr, nullptr) == 1);
    CHECK(shape(page).substr(0, 3) == "t3x");
}

TEST_CASE("a table search that is stopped is no success")
{
    TypedPage page;
    CHECK(AddTable(page.Handle(), &EVERYTHING, 0, 0, 0) == ZOV_OK);
    type_table(page, 700);
    int32_t answer = -1;
    JobWorker worker;
    worker.run(
        [&] {
            report_to_host([] { return ZOV_PARAMETER; });
            answer = TableParse(page.Handle(), nullptr, nullptr, nullptr, nullptr);
            return ZOV_OK;
        },
        -1);
    CHECK(answer == 0);
    CHECK(shape(page) == "t");
}

TEST_CASE("a line that the edge of a table runs through stays whole")
{
    struct Case {
        int bottom;
        const char *text;
    };
    for (const Case &k : {Case{1056, "Berlin|a lazy dog/sleeps/"}, Case{1062, "Berlin/a lazy dog|sleeps/"}}) {
        TypedPage page;
        page.add_zone(EVERYTHING);
        page.type(200, 990, "Berlin");
        page.type(200, 1040, "a lazy dog");
        page.type(200, 1090, "sleeps");
        int32_t count = 0;
        for (LETTER *l = page.GetText(&count), *end = l + count; l < end; ++l)
            if (const char code = char(l->code & 0xFF); l->top == 1040 && code != 'l' && code != 'd') {
                l->top += 10;
                l->height = code == 'y' || code == 'g' ? 30 : 20;
            }
        tagZONE zone{};
        zone.rect = {200, 980, 1500, k.bottom};
        CZone table(zone);
        table.SetTable(std::make_unique<CTable>(SIZE{1300, k.bottom - 980}, SIZE{300, 300}, 1));
        CHECK(letters::fit_table(page, table));
        CHECK(page.text() == k.text);
    }
}

TEST_CASE("text does not go on below a speck that is no part of it")
{
    TypedPage page;
    page.type(200, 100, "i        word");
    page.type(200, 140, "a line below both");
    int32_t count = 0;
    LETTER *text = page.GetText(&count);
    text[0].width = text[0].height = 2;
    letters::TextPage read{page.Size(), page.Resolution(), text, count, {nullptr, 0, nullptr, 0}, false, {}, {}, {}};
    letters::build_words(read);
    letters::link_lines(read);
    letters::build_blocks(read);
    CHECK(read.order.size() == 2);
}

void draw_grid(DrawnPage &page)
{
    for (int x = 200; x <= 1700; x += 500)
        page.fill({x, 200, x + 4, 1004});
    for (int y = 200; y <= 1000; y += 200) {
        page.fill({200, y, 1704, y + 4});
        for (int x = 200; y < 1000 && x < 1700; x += 500)
            page.text({x + 60, y + 80, x + 160, y + 115});
    }
}

TEST_CASE("tables of an enlarged black-and-white page get their cells on the page that it was made of")
{
    DrawnPage page(2000, 1500);
    draw_grid(page);
    CImage grey;
    page.scan(grey);
    int32_t before = 0, across = 0, down = 0;
    ImgGetResolEnhancement(&before);
    ImgSetResolEnhancement(IMG_RESENH_YES);
    HIMG enlarged = nullptr;
    REQUIRE(ImgGetBinImg(grey.Handle(), &enlarged) == ZOV_OK);
    tagZOVLINE *horizontal = nullptr, *vertical = nullptr;
    CHECK(FindGriddedTables(enlarged, nullptr, &horizontal, &across, &vertical, &down) == 1);
    REQUIRE(shape(grey) == "t4x3");
    const RECT &zone = grey.Zone(0).rect;
    for (const CELL_INFO &cell : grey.GetTableInfo(0)->Cells())
        CHECK(Contains({0, 0, Width(zone), Height(zone)}, cell.rect));
    ImgSetResolEnhancement(before);
    ZovMemFree(horizontal);
    ZovMemFree(vertical);
}

TEST_CASE("tables of ruling lines take the place of all zones")
{
    DrawnPage page(2000, 1500);
    draw_grid(page);
    tagZONE zone{};
    zone.rect = {0, 0, 100, 100};
    page.image.InsertZone(0, &zone);
    int32_t despeckle = 0, across = 0, down = 0;
    ImgSetDespeckle(1);
    tagZOVLINE *horizontal = nullptr, *vertical = nullptr;
    CHECK(FindGriddedTables(page.image.Handle(), nullptr, &horizontal, &across, &vertical, &down) == 1);
    CHECK(shape(page.image) == "t4x3");
    CHECK(across == 5);
    CHECK(down == 4);
    ImgGetDespeckle(&despeckle);
    CHECK(despeckle == 1);
    ZovMemFree(horizontal);
    ZovMemFree(vertical);
}

TEST_CASE("words of letters")
{
    TypedPage page;
    page.type(100, 100, "two words");
    page.type(90, 200, "x");
    int32_t letterCount = 0, count = 0;
    LETTER *letters = page.GetText(&letterCount);
    RECT *words = nullptr;
    CHECK(DecompCreateWordRects(letters, letterCount, {300, 300}, &words, &count) == ZOV_OK);
    REQUIRE(count == 3);
    CHECK(words[1].left == 100 + 4 * TypedPage::PITCH);
    ZovMemFree(words);
    for (int i = 0; i < letterCount; ++i)
        letters[i].ends = 0; // now only distance parts them
    CHECK(DecompCreateWordRects(letters, letterCount, {300, 300}, &words, &count) == ZOV_OK);
    CHECK(count == 2);
    ZovMemFree(words);
    CHECK(DecompCreateWordRects(nullptr, 0, {300, 300}, &words, &count) == ZOV_OK);
    CHECK(words == nullptr);
}
