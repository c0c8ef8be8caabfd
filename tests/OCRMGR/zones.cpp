// The zone list as a host edits it.
#include "OCRMGR/manager_state.h"
#include "decomp.h"
#include "ocr.h"
#include "page.h"
#include "zonetable.h"

namespace {

std::vector<int> sequence(HIMG image)
{
    std::vector<int> numbers;
    const CImage *page = CImage::CheckHandle(image);
    for (int32_t i = 0; i < page->ZoneCount(); ++i)
        numbers.push_back(page->Zone(i).seq);
    return numbers;
}

} // namespace

TEST_CASE("zones keep their numbers in order")
{
    Sheet sheet(400, 300, 100);
    Page page(sheet);
    for (int i = 0; i < 3; ++i)
        page.add_zone({10 * i, 0, 10 * i + 5, 50});
    CHECK(sequence(page) == std::vector<int>{0, 1, 2});
    ZONE first{};
    first.rect = {100, 100, 200, 200};
    first.type = '?';
    first.fm = 99;
    first.filter = -1;
    REQUIRE(ZovInsertZone(page, &first, 0) == ZOV_OK);
    CHECK(sequence(page) == std::vector<int>{0, 1, 2, 3});
    ZONE got{};
    REQUIRE(ZovGetZoneInfo(page, &got, 0) == ZOV_OK);
    CHECK(got.type == '1');
    CHECK(got.fm == 0);
    CHECK(got.filter == 0);

    // A second rectangle of zone 1 shares its number, and the others stay when one of the two goes.
    const RECT more{210, 0, 220, 50};
    REQUIRE(ZoneAddRect(page, &more, 1) == ZOV_OK);
    CHECK(sequence(page) == std::vector<int>{0, 1, 1, 2, 3});
    REQUIRE(ZovDeleteZone(page, 2) == ZOV_OK);
    CHECK(sequence(page) == std::vector<int>{0, 1, 2, 3});
    REQUIRE(ZovDeleteZone(page, 1) == ZOV_OK);
    CHECK(sequence(page) == std::vector<int>{0, 1, 2});
    CHECK(manager().zoneOrigin == ORIGIN_EDITED);
}

TEST_CASE("wrong zones are refused")
{
    Sheet sheet(400, 300, 100);
    Page page(sheet);
    int32_t count = 0;
    ZONE zone{};
    CHECK(ZovDeleteZone(page, 0) == ZOV_OCR_NO_ZONES);
    const RECT wrong[] = {{-1, 0, 10, 10}, {0, 0, 401, 10}, {0, 0, 10, 301}, {20, 0, 10, 10}, {0, 20, 10, 10}};
    for (const RECT &rect : wrong) {
        zone.rect = rect;
        CHECK(ZovInsertZone(page, &zone, 0) == ZOV_OCR_ZONE_INSERT);
    }
    zone.rect = {0, 0, 400, 300};
    CHECK(ZovInsertZone(page, &zone, 1) == ZOV_OCR_ZONE_INDEX);
    REQUIRE(ZovInsertZone(page, &zone, 0) == ZOV_OK);
    CHECK(ZovUpdateZone(page, &zone, 1) == ZOV_OCR_ZONE_INDEX);
    CHECK(ZoneGetCount(nullptr, &count) == ZOV_IMG_NONE);
}

TEST_CASE("a zone that becomes a table gets one, and loses it again")
{
    Sheet sheet(400, 300, 100);
    Page page(sheet);
    page.add_zone({0, 0, 100, 100});
    const CImage *image = CImage::CheckHandle(page);
    image->Zone(0).cbdata = 77;
    ZONE zone{};
    REQUIRE(ZovGetZoneInfo(page, &zone, 0) == ZOV_OK);
    zone.type = 't';
    REQUIRE(ZovUpdateZone(page, &zone, 0) == ZOV_OK);
    CHECK(image->Zone(0).Table() != nullptr);
    CHECK(image->Zone(0).cbdata == 77);
    zone.rect.right = 200;
    REQUIRE(ZovUpdateZone(page, &zone, 0) == ZOV_OK);
    SIZE size{};
    image->Zone(0).Table()->GetTableSize(size);
    CHECK(size.cx == 200);
    zone.type = '1';
    REQUIRE(ZovUpdateZone(page, &zone, 0) == ZOV_OK);
    CHECK(image->Zone(0).Table() == nullptr);
}

TEST_CASE("zones and tables are looked for on pages of any resolution")
{
    for (const int dpi : {1, 5, 24}) {
        CAPTURE(dpi);
        Page page(Sheet(300, 300, dpi), true);
        page.add_zone({10, 10, 290, 290}, 0, ZONE_TABLE);
        CHECK(ZovLocateTable(page, 0, 1) == ZOV_OK);
        CHECK(DecompLocate(page, 0, nullptr) == ZOV_OK);
    }
}

TEST_CASE("columns that a host joins stay one behind the other")
{
    Sheet sheet(1700, 400, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 11);
    for (const auto &[left, text] :
         {std::pair{100, U"The harbour office counts every ship that enters the bay, and where it came from."},
          std::pair{900, U"Nobody was surprised when the new pier was opened to larger vessels in the spring."}}) {
        sheet.margins(left, left + 700);
        sheet.move(left, 100);
        sheet.write(text);
    }
    Page page(sheet);
    page.add_zone({80, 50, 850, 390});
    page.add_zone({850, 50, 1650, 390});
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    const std::string before = page.text();
    ZONE both{};
    REQUIRE(ZovGetZoneInfo(page, &both, 0) == ZOV_OK);
    both.rect.right = 1650;
    REQUIRE(ZovUpdateZone(page, &both, 0) == ZOV_OK);
    REQUIRE(ZovDeleteZone(page, 1) == ZOV_OK);
    CHECK(page.text() == before);

    ZONE table{};
    table.rect = {0, 0, 60, 40};
    table.type = ZONE_TABLE;
    REQUIRE(ZovInsertZone(page, &table, 1) == ZOV_OK);
    REQUIRE(TableSortCells(page, 1) == ZOV_OK);
    CHECK(page.text() == before);

    ZONE half = both;
    both.rect.right = half.rect.left = 450; // through the lines of the first
    REQUIRE(ZovUpdateZone(page, &both, 0) == ZOV_OK);
    REQUIRE(ZovInsertZone(page, &half, 1) == ZOV_OK);
    const std::vector<LETTER> letters = page.letters();
    for (size_t i = 1; i < letters.size(); ++i) {
        const LETTER &last = letters[i - 1];
        CHECK(bool(last.ends & LETTER_END_ZONE) == (letters[i].zone != last.zone));
        CHECK((letters[i].spaces == 0 || !(last.ends & LETTER_END_LINE)));
    }
}
