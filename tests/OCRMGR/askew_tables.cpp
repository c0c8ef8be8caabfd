// Tables on pages that hang askew and were not prepared.
#include <map>

#include "page.h"
#include "rects.h"

namespace {

const std::vector<std::vector<std::string>> ROWS = {
    {"January", "1245", "38.5", "17"}, {"February", "1310", "41.2", "19"}, {"March", "1522", "44.0", "23"},
    {"April", "1608", "47.9", "21"},   {"May", "1731", "52.3", "28"},      {"June", "1890", "55.6", "30"}};

Sheet sheet_with_table(bool ruled)
{
    constexpr int LEFT = 300, TOP = 500, COLUMN = 450, ROW = 70;
    Sheet sheet(2480, 1500, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 11);
    for (size_t r = 0; r < ROWS.size(); ++r)
        for (size_t c = 0; c < ROWS[r].size(); ++c) {
            sheet.move(LEFT + int(c) * COLUMN + 30, TOP + int(r) * ROW + 48);
            sheet.write({ROWS[r][c].begin(), ROWS[r][c].end()});
        }
    const int width = int(ROWS[0].size()) * COLUMN, height = int(ROWS.size()) * ROW;
    for (int y = 0; ruled && y <= height; y += ROW)
        sheet.rule(LEFT, TOP + y, width, 3);
    for (int x = 0; ruled && x <= width; x += COLUMN)
        sheet.rule(LEFT + x, TOP, 3, height);
    return sheet;
}

// What the cells of the page's only table hold, in its rows and columns.
std::vector<std::vector<std::string>> cells_of(const Page &page)
{
    const CImage &image = *CImage::CheckHandle(page);
    REQUIRE(image.ZoneCount() == 1);
    REQUIRE(image.Zone(0).Table());
    std::map<int, std::map<int, std::string>> rows;
    const std::vector<CELL_INFO> &cells = image.Zone(0).Table()->Cells();
    for (const LETTER &letter : page.letters()) {
        REQUIRE(letter.cell < cells.size());
        rows[cells[letter.cell].rect.top][cells[letter.cell].rect.left] += char(letter.code);
    }
    std::vector<std::vector<std::string>> texts;
    for (const auto &[top, row] : rows) {
        texts.emplace_back();
        for (const auto &[left, text] : row)
            texts.back().push_back(text);
    }
    return texts;
}

// The letters stand where the page shows them.
bool lie_on_ink(const Page &page, const RECT &zone)
{
    for (const LETTER &letter : page.letters()) {
        int black = 0;
        for (int y = letter.top; y < letter.top + letter.height; ++y)
            for (int x = letter.left; x < letter.left + letter.width; ++x)
                black += CImage::CheckHandle(page)->GetPixel(x, y) == 1;
        if (6 * black < letter.width * letter.height || letter.left < zone.left || letter.top < zone.top ||
            letter.left + letter.width > zone.right || letter.top + letter.height > zone.bottom)
            return false;
    }
    return true;
}

} // namespace

TEST_CASE("each number of a table that hangs askew stands in its own row and column")
{
    for (const bool ruled : {false, true})
        for (const int32_t slope : {17, -35}) { // one degree, and two
            CAPTURE(ruled);
            CAPTURE(slope);
            const Page page(sheet_with_table(ruled));
            REQUIRE(ZovDeskewImg(page, slope) == ZOV_OK);
            REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
            const CImage &image = *CImage::CheckHandle(page);
            const std::vector<CELL_INFO> found = image.Zone(0).Table()->Cells();
            REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
            CHECK(cells_of(page) == ROWS);
            CHECK(lie_on_ink(page, image.Zone(0).rect));
            for (size_t i = 0; i < found.size(); ++i)
                CHECK(std::abs(image.Zone(0).Table()->Cells()[i].rect.bottom - found[i].rect.bottom) <= 1);
        }
}

TEST_CASE("zones that a host makes on a page that hangs askew stay where it put them, as a table too")
{
    Page page(sheet_with_table(true));
    REQUIRE(ZovDeskewImg(page, -40) == ZOV_OK);
    IMG_INFO info{};
    REQUIRE(ZovGetImgInfo(page, &info) == ZOV_OK);
    const RECT whole = {0, 0, info.width, info.height},
               edge = {info.width - 10, info.height * 3 / 4, info.width, info.height};
    page.add_zone(whole);
    page.add_zone(edge);
    ZONE zone{};
    REQUIRE(ZovGetZoneInfo(page, &zone, 0) == ZOV_OK);
    zone.type = ZONE_TABLE;
    CHECK(ZovUpdateZone(page, &zone, 0) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    const CImage &image = *CImage::CheckHandle(page);
    CHECK(image.Zone(0).Table());
    CHECK(SameRect(image.Zone(0).rect, whole));
    CHECK(SameRect(image.Zone(1).rect, edge));
}
