// Pages whose zones came from a zoning engine: tables are found after recognition.
#include <algorithm>
#include <cstring>

#include "OCRMGR/manager_state.h"
#include "imgapi.h"
#include "ocr.h"
#include "page.h"
#include "rects.h"
#include "zonetable.h"

namespace {

Sheet sheet_with_table()
{
    const char32_t *const PROSE =
        U"The harbour office counts every ship that enters the bay, and writes down where it came "
        U"from, what it carries and how long it intends to stay. The table shows what was found "
        U"in the first half of the year, before the new pier was opened to larger vessels.";
    const std::vector<std::vector<std::u32string>> rows = {
        {U"January", U"1245", U"38.5", U"17"}, {U"February", U"1310", U"41.2", U"19"},
        {U"March", U"1522", U"44.0", U"23"},   {U"April", U"1608", U"47.9", U"21"},
        {U"May", U"1731", U"52.3", U"28"},     {U"June", U"1890", U"55.6", U"30"}};
    Sheet sheet(2480, 1800, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 11);
    sheet.margins(200, 2280);
    sheet.move(200, 200);
    sheet.write(PROSE);
    int y = 650;
    for (const auto &row : rows) {
        int x = 400;
        for (const std::u32string &cell : row) {
            sheet.move(x, y);
            sheet.write(cell);
            x += 400;
        }
        y += 70;
    }
    sheet.move(200, 1250);
    sheet.write(PROSE);
    return sheet;
}

struct PageWithTable : Page { // that was read
    PageWithTable() : Page(sheet_with_table())
    {
        add_whole_page();
        manager().zoneOrigin = ORIGIN_ENGINE;
        REQUIRE(ZovRecognize(*this, ".") == ZOV_OK);
    }
};

// Rows and columns of every table.
std::string tables_of(const Page &page)
{
    const CImage &image = *CImage::CheckHandle(page);
    std::string text;
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        if (CTable *table = image.Zone(i).Table()) {
            int32_t rows = 0, columns = 0;
            table->GetNumRows(rows);
            table->GetNumColumns(columns);
            text += std::to_string(rows) + 'x' + std::to_string(columns);
        }
    }
    return text;
}

int32_t zone_of_table(const Page &page)
{
    int32_t table = 0, cells = 0;
    while (TableGetCellNumber(page, table, &cells) != ZOV_OK)
        ++table;
    return table;
}

// Answers the zone.
int32_t join_first_cells_of_table(const Page &page)
{
    const int32_t table = zone_of_table(page);
    CELL_INFO cell{}, next{};
    TableGetCellInfo(page, table, 0, &cell);
    TableGetCellInfo(page, table, 1, &next);
    const RECT both{cell.rect.left, cell.rect.top, next.rect.right, cell.rect.bottom};
    CHECK(TableSelectCells(page, table, &both) == ZOV_OK);
    CHECK(TableMergeCells(page, table) == ZOV_OK);
    return table;
}

} // namespace

TEST_CASE("a table in the zones of a zoning engine becomes a zone, unless the host wants none")
{
    for (const uint32_t search : {1, 0}) {
        Page page(sheet_with_table());
        page.add_whole_page();
        CImage::CheckHandle(page)->SetZoneCharSetMask(0, 5);
        OcrSetNongriddedTableParse(search);
        manager().zoneOrigin = ORIGIN_ENGINE;
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(tables_of(page) == (search ? "6x4" : ""));
        const std::string text = page.text();
        CHECK(text.find(search ? "January 1245 38.5 17 February" : "The harbour") != std::string::npos);
    }
    OcrSetNongriddedTableParse(1);
}

TEST_CASE("letters stay with their cells when the host joins two others")
{
    const PageWithTable page;
    REQUIRE(tables_of(page) == "6x4");
    const int32_t table = join_first_cells_of_table(page);
    int inTable = 0;
    CELL_INFO cell{};
    for (const LETTER &letter : page.letters())
        if (letter.zone == table) {
            REQUIRE(TableGetCellInfo(page, table, letter.cell, &cell) == ZOV_OK);
            const int x = letter.left + letter.width / 2, y = letter.top + letter.height / 2;
            inTable += cell.rect.left <= x && x < cell.rect.right && cell.rect.top <= y && y < cell.rect.bottom;
        }
    CHECK(inTable > 80);
    CHECK(page.text().find("January 1245 38.5") != std::string::npos);
}

TEST_CASE("a page has its text as it was read when the host takes zones out and puts them in again")
{
    const PageWithTable page;
    const std::vector<LETTER> before = page.letters();
    int32_t count = 0;
    REQUIRE(ZovGetZoneCount(page, &count) == ZOV_OK);
    REQUIRE(count > 1);
    std::vector<ZONE> zones{size_t(count)};
    for (int32_t i = 0; i < count; ++i)
        REQUIRE(ZovGetZoneInfo(page, &zones[size_t(i)], i) == ZOV_OK);
    for (const bool isAtOnce : {true, false}) {
        if (isAtOnce)
            REQUIRE(ZovDeleteAllZone(page) == ZOV_OK);
        for (int32_t i = 0; i < count; ++i) {
            if (!isAtOnce)
                REQUIRE(ZovDeleteZone(page, i) == ZOV_OK);
            REQUIRE(ZovInsertZone(page, &zones[size_t(i)], i) == ZOV_OK);
        }
        const std::vector<LETTER> after = page.letters();
        REQUIRE(after.size() == before.size());
        CHECK(std::memcmp(after.data(), before.data(), before.size() * sizeof(LETTER)) == 0);
    }

    std::vector<LETTER> corrected = before; // while the page has no zones
    corrected.front().code = '#';
    REQUIRE(ZovDeleteAllZone(page) == ZOV_OK);
    REQUIRE(ZovPutLetters(page, corrected.data(), int32_t(corrected.size())) == ZOV_OK);
    for (int32_t i = 0; i < count; ++i)
        REQUIRE(ZovInsertZone(page, &zones[size_t(i)], i) == ZOV_OK);
    CHECK(page.letters().front().code == '#');
    const std::vector<LETTER> after = page.letters();
    REQUIRE(after.size() == before.size());
    for (size_t i = 0; i < before.size(); ++i)
        REQUIRE(after[i].zone == before[i].zone);
}

TEST_CASE("letters that a host has looked at and puts back stay in the rows of their table")
{
    const PageWithTable page;
    const std::vector<LETTER> before = page.letters();
    REQUIRE(ZovPutLetters(page, before.data(), int32_t(before.size())) == ZOV_OK);
    const std::vector<LETTER> after = page.letters();
    REQUIRE(after.size() == before.size());
    CHECK(std::memcmp(after.data(), before.data(), before.size() * sizeof(LETTER)) == 0);

    // The first letter of a cell whose text stands on the second line of its row is the host's own.
    constexpr uint32_t SECOND_LINE = 1u << LETTER_ORIGIN_ROW_SHIFT;
    constexpr uint8_t HOSTS_FLAG = 0x40;
    std::vector<LETTER> edited = before;
    const int32_t table = zone_of_table(page);
    const auto first =
        std::find_if(edited.begin(), edited.end(), [=](const LETTER &letter) { return letter.zone == table; });
    for (auto letter = first; letter->cell == first->cell; ++letter)
        letter->origin |= SECOND_LINE;
    first->ends |= HOSTS_FLAG;
    const size_t place = size_t(first - edited.begin());
    LETTER own = *first;
    own.origin = 0;
    edited.insert(first, own);
    REQUIRE(ZovPutLetters(page, edited.data(), int32_t(edited.size())) == ZOV_OK);
    CHECK((page.letters()[place].origin & SECOND_LINE) != 0);
    CHECK((page.letters()[place].ends & HOSTS_FLAG) != 0);
}

TEST_CASE("a zone that is put in again has its text back, though cells of another were joined meanwhile")
{
    const PageWithTable page;
    const std::vector<LETTER> before = page.letters();
    ZONE prose{};
    REQUIRE(ZovGetZoneInfo(page, &prose, 0) == ZOV_OK);
    REQUIRE(ZovDeleteZone(page, 0) == ZOV_OK);
    REQUIRE(join_first_cells_of_table(page) == 0);
    REQUIRE(ZovInsertZone(page, &prose, 0) == ZOV_OK);
    const std::vector<LETTER> after = page.letters();
    REQUIRE(after.size() == before.size());
    for (size_t i = 0; i < before.size() && before[i].zone == 0; ++i)
        REQUIRE(std::memcmp(&after[i], &before[i], sizeof(LETTER)) == 0);
}

TEST_CASE("the rows of a table are lines when the host makes text of it, and its cells come back with it")
{
    const PageWithTable page;
    const std::vector<LETTER> before = page.letters();
    LETTER *own = nullptr, *now = nullptr; // the page's array, which the host may hold
    int32_t count = 0;
    REQUIRE(ImgGetText(page, &own, &count) == ZOV_OK);
    const int32_t index = zone_of_table(page);
    ZONE table{};
    REQUIRE(ZovGetZoneInfo(page, &table, index) == ZOV_OK);
    ZONE text = table, away = table;
    text.type = ZONE_TEXT;
    text.rect.left -= 60;
    REQUIRE(ZovUpdateZone(page, &text, index) == ZOV_OK);
    REQUIRE(ImgGetText(page, &now, &count) == ZOV_OK);
    CHECK(now == own);
    CHECK(page.text().find("March 1522 44.0 23 April 1608 47.9 21") != std::string::npos);
    CHECK(std::ranges::count_if(page.letters(), [=](const LETTER &letter) {
              return letter.zone == index && letter.ends & LETTER_END_LINE;
          }) == 6);

    away.rect = {0, 0, 600, 150};
    for (const ZONE *zone : {&table, &away, &table})
        REQUIRE(ZovUpdateZone(page, zone, index) == ZOV_OK);
    const std::vector<LETTER> after = page.letters();
    REQUIRE(after.size() == before.size());
    CHECK(std::memcmp(after.data(), before.data(), before.size() * sizeof(LETTER)) == 0);
}

TEST_CASE("the rows of a table are lines when the host takes its cells away, or makes one of them")
{
    for (const auto change : {TableDeleteTableInfo, TableCreateTableInfo}) {
        const PageWithTable page;
        const int32_t table = zone_of_table(page);
        REQUIRE(change(page, table) == ZOV_OK);
        int lines = 0;
        for (const LETTER &letter : page.letters())
            if (letter.zone == table) {
                REQUIRE(letter.cell == 0);
                lines += (letter.ends & LETTER_END_LINE) != 0;
            }
        CHECK(lines == 6);
    }
}

TEST_CASE("cells that a host joins in a zone that it has widened stay joined when this has its old place again")
{
    const PageWithTable page;
    const int32_t index = zone_of_table(page);
    ZONE zone{};
    REQUIRE(ZovGetZoneInfo(page, &zone, index) == ZOV_OK);
    ZONE wide = zone;
    wide.rect.left -= 20;
    REQUIRE(ZovUpdateZone(page, &wide, index) == ZOV_OK);
    join_first_cells_of_table(page);
    REQUIRE(ZovUpdateZone(page, &zone, index) == ZOV_OK);
    int32_t cells = 0;
    CHECK(TableGetCellNumber(page, index, &cells) == ZOV_OK);
    CHECK(cells == 23);
}

TEST_CASE("text that was read goes into the cells that a host makes of a table")
{
    const PageWithTable page;
    LETTER *own = nullptr, *now = nullptr;
    int32_t count = 0;
    REQUIRE(ImgGetText(page, &own, &count) == ZOV_OK);
    const int32_t table = zone_of_table(page);
    ZONE zone{};
    REQUIRE(ZovGetZoneInfo(page, &zone, table) == ZOV_OK);
    CELL_INFO left{}, right{};
    left.rect = right.rect = zone.rect;
    left.rect.right = right.rect.left = (zone.rect.left + zone.rect.right) / 2;
    REQUIRE(TableDeleteTableInfo(page, table) == ZOV_OK);
    REQUIRE(TableInsertCell(page, table, &left) == ZOV_OK);
    REQUIRE(TableInsertCell(page, table, &right) == ZOV_OK);
    REQUIRE(TableSortCells(page, table) == ZOV_OK);
    REQUIRE(ImgGetText(page, &now, &count) == ZOV_OK);
    CHECK(now == own);
    for (int32_t i = 0; i < count; ++i)
        if (now[i].zone == table)
            REQUIRE(now[i].cell == (now[i].left >= right.rect.left));
}

TEST_CASE("text stays in its cells when the page is turned after it was read")
{
    const PageWithTable page;
    const int32_t table = zone_of_table(page);
    const auto prepare = [](HIMG image, int32_t rotation) {
        ZovSetImgRotation(rotation);
        const ZOVERR code = ZovPreprocessImg(image);
        ZovSetImgRotation(IMG_ROTATE_AUTO);
        return code;
    };
    for (const auto turn : {ZovRotateImg, +prepare})
        for (const int32_t rotation : {IMG_ROTATE_RIGHT, IMG_ROTATE_DOWN}) {
            REQUIRE(turn(page, rotation) == ZOV_OK);
            for (const LETTER &letter : page.letters()) {
                CELL_INFO cell{};
                if (letter.zone != table)
                    continue;
                REQUIRE(TableGetCellInfo(page, table, letter.cell, &cell) == ZOV_OK);
                const int32_t x = letter.left + letter.width / 2, y = letter.top + letter.height / 2;
                REQUIRE(Contains(cell.rect, {x, y, x, y}));
            }
        }
}

TEST_CASE("text stays in its order when a host corrects it after it has deleted a zone or turned the page")
{
    const auto deleteZone = [](HIMG page) { return ZovDeleteZone(page, 0); }; // its text goes to the table below
    const auto turn = [](HIMG page) { return ZovRotateImg(page, IMG_ROTATE_DOWN); };
    for (const auto edit : {+deleteZone, +turn}) {
        const PageWithTable page;
        REQUIRE(edit(page) == ZOV_OK);
        std::vector<LETTER> corrected = page.letters();
        corrected.front().code = '#';
        REQUIRE(ZovPutLetters(page, corrected.data(), int32_t(corrected.size())) == ZOV_OK);
        const std::vector<LETTER> after = page.letters();
        REQUIRE(after.size() == corrected.size());
        for (size_t i = 0; corrected[i].zone == 0; ++i)
            REQUIRE(after[i].code == corrected[i].code);
    }
}

TEST_CASE("letters stay with their zones when the host puts another before them, and takes it away")
{
    const PageWithTable page;
    const std::vector<LETTER> before = page.letters();
    ZONE corner{};
    corner.rect = {0, 0, 30, 30};
    corner.type = 'g';
    for (const int moved : {1, 0}) {
        REQUIRE((moved ? ZovInsertZone(page, &corner, 0) : ZovDeleteZone(page, 0)) == ZOV_OK);
        const std::vector<LETTER> after = page.letters();
        REQUIRE(after.size() == before.size());
        for (size_t i = 0; i < after.size(); ++i)
            REQUIRE(after[i].zone == before[i].zone + moved);
    }
}

TEST_CASE("a word that the host marks as text stays text when the zone around it becomes a picture")
{
    Page page(sheet_with_table());
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    const LETTER first = page.letters().front(); // of "The"
    ZONE word{}, around{};
    word.rect = {first.left - 5, first.top - 5, first.left + 100, first.top + first.height + 5};
    word.type = ZONE_TEXT;
    REQUIRE(ZovInsertZone(page, &word, 0) == ZOV_OK);
    REQUIRE(ZovGetZoneInfo(page, &around, 1) == ZOV_OK);
    around.type = ZONE_PICTURE;
    REQUIRE(ZovUpdateZone(page, &around, 1) == ZOV_OK);
    CHECK(page.letters().front().zone == 0);
}
