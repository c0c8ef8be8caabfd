// Tables found from the letters of a page.
#include <doctest/doctest.h>
#include <memory>

#include "DECOMP/typed_page.h"
#include "decomp.h"
#include "ocr.h"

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
void type_row(TypedPage &page, int top, std::initializer_list<const char *> cells, int zone = 0)
{
    int left = 400, count = 0;
    for (const char *cell : cells) {
        if (left > 400)
            page.GetText(&count)[count - 1].ends &= uint8_t(~LETTER_END_LINE);
        page.type(left, top, ((left > 400 ? " " : "") + std::string(cell)).c_str(), zone);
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

    SUBCASE("it is not looked for twice")
    {
        CHECK(FindNonGriddedTables(page.Handle(), 0, nullptr, 0, nullptr, 0) == 1);
        CHECK(shape(page) == "11t6x4");
    }
}
