// Questions about a decomposed page.
#include <doctest/doctest.h>

#include "decompzones.h"
#include "drawn_page.h"
#include "imgproc.h"

using namespace decomp;

namespace {

struct PageWithTable : DrawnPage {
    PageWithTable() : DrawnPage(2480, 3508)
    {
        for (int y = 600; y <= 1000; y += 100)
            fill({300, y, 1904, y + 4});
        for (int x = 300; x <= 1900; x += 400)
            fill({x, 600, x + 4, 1004});
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                text({330 + 400 * column, 625 + 100 * row, 420 + 400 * column, 660 + 100 * row});
        text({300, 2000, 2200, 3000});
    }
};

} // namespace

TEST_CASE("a decomposed page tells its lines, words and table cells")
{
    PageWithTable page;

    CDecompZones zones;
    ZTLInfo text;
    zones.GetZoneTextLines({0, 0, 2480, 3508}, &text);
    CHECK(text.lineCount == 0); // nothing kept yet
    REQUIRE(zones.DecompLocateKeepBuffers(page.image.Handle(), 0, nullptr) == ZOV_OK);
    CHECK(zones.GetMultiColumnInfo() == 0);

    int tables = 0;
    for (int i = -1; i <= page.image.ZoneCount(); ++i) {
        TableWordSeg_t words;
        zones.GetTableWordSegs(i, &words);
        if (!zones.IsGriddedTable(i)) {
            CHECK(words.cellCount == 0);
            continue;
        }
        ++tables;
        REQUIRE(words.cellCount == 16);
        for (int cell = 0; cell < words.cellCount; ++cell) {
            REQUIRE(words.cells[cell].segmentCount == 1);
            CHECK(std::abs(words.segments[words.cells[cell].firstSegment].rect.left - (330 + 400 * (cell % 4))) <= 8);
            CHECK(words.cells[cell].flags == (CELL_LINE_LEFT | CELL_LINE_TOP | CELL_LINE_RIGHT | CELL_LINE_BOTTOM));
        }
        zones.FreeTableWordSegs(&words);
        CHECK_FALSE(words.cells);
    }
    CHECK(tables == 1);

    // Ten lines, cut at the edges of the rectangle.
    const RECT part = {1000, 2200, 1500, 2700};
    zones.GetZoneTextLines(part, &text);
    CHECK(text.lineCount == 10);
    for (int i = 0; i < text.lineCount; ++i) {
        REQUIRE(text.lines[i].segmentCount > 0);
        CHECK(text.lines[i].rect.left == part.left);
        CHECK(text.segments[text.lines[i].firstSegment].rect.left >= part.left);
    }
    ZRLInfo rules;
    zones.GetZoneRuleLines({290, 590, 800, 650}, &rules);
    CHECK(rules.horizontalCount == 1);
    CHECK(rules.verticalCount == 2);
    zones.FreeZoneRuleLines(&rules);

    CHECK(zones.FreeDecompBuffers() == 0);
    CHECK(text.lineCount == 10); // the answer stays
    zones.FreeZoneTextLines(&text);
    zones.GetZoneTextLines(part, &text);
    CHECK(text.lineCount == 0);
}

TEST_CASE("a table that hangs askew has its cells and words where they stand on the page")
{
    PageWithTable page;
    const POINT slope = {-40, 1000};
    REQUIRE(ImageDeskew(&page.image, &slope, 0));
    CDecompZones zones;
    REQUIRE(zones.DecompLocateKeepBuffers(page.image.Handle(), 0, nullptr) == ZOV_OK);
    REQUIRE(page.image.ZoneCount() == 2);
    TableWordSeg_t words;
    zones.GetTableWordSegs(0, &words);
    REQUIRE(words.cellCount == 16);
    for (int cell = 0; cell < words.cellCount; ++cell) {
        REQUIRE(words.cells[cell].segmentCount == 1);
        uint32_t ink[256] = {};
        const RECT word = words.segments[words.cells[cell].firstSegment].rect;
        CHECK(ImageHistogram(&page.image, &word, ink));
        CHECK(ink[1] > 500);
    }
    zones.FreeTableWordSegs(&words);
}

TEST_CASE("text in columns is known as such")
{
    DrawnPage page(2480, 3508);
    page.text({250, 250, 1180, 3250});
    page.text({1270, 250, 2230, 3250});
    CDecompZones zones;
    REQUIRE(zones.DecompLocateKeepBuffers(page.image.Handle(), 0, nullptr) == ZOV_OK);
    CHECK(zones.GetMultiColumnInfo() == 1);
    CHECK(zones.DecompLocateKeepBuffers(nullptr, 0, nullptr) == ZOV_IMG_HANDLE);
    CHECK(zones.GetMultiColumnInfo() == 0);
}
