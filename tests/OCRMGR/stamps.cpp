// Words of stamps, in whatever zones a host sets or has found.
#include <cmath>

#include "decompzones.h"
#include "page.h"
#include "rects.h"
#include "stamps_over_print.h"

namespace {

Sheet letter()
{
    Sheet sheet(2480, 1600, 300);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 11);
    for (int y = 300; y < 800; y += 80) {
        sheet.move(240, y);
        sheet.write(U"We thank you for the goods that came on Friday, all of them whole");
    }
    return sheet;
}

// With a slanted stamp in grey beside its text.
class StampedPage : public Page {
public:
    static constexpr RECT STAMP{1100, 900, 2000, 1200};

    explicit StampedPage(const Sheet &sheet = letter()) : Page(sheet, true)
    {
        Sheet stamp(Width(STAMP), Height(STAMP), 300);
        stamp.font(DEJAVU + "DejaVuSans-Bold.ttf", 20);
        stamp.move(60, 180);
        stamp.write(U"PAID 7 MAY 2018");
        const std::vector<uint8_t> level = stamp.greys();
        std::vector<uint8_t> slanted(level.size(), 255);
        const int width = stamp.width(), height = stamp.height();
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (const int from = y + (x - width / 2) / 8; from >= 0 && from < height)
                    slanted[size_t(y * width + x)] = uint8_t(128 + level[size_t(from * width + x)] / 2);
        const IMG_INFO info{width, height, 300, 300, width, 8};
        SIZE size{width, height};
        REQUIRE(ZovPutImgArea(&info, slanted.data(), *this, STAMP.left, STAMP.top, &size) == ZOV_OK);
    }

    std::string read()
    {
        REQUIRE(ZovRecognize(*this, ".") == ZOV_OK);
        return text();
    }
};

} // namespace

TEST_CASE("a slanted stamp is read in the zone that holds it")
{
    const std::string words = "PAID 7 MAY 2018";
    for (const RECT &zone : {StampedPage::STAMP, Widened(StampedPage::STAMP, 40), RECT{0, 0, 2480, 1600}}) {
        StampedPage page;
        page.add_zone(zone);
        CHECK(page.read().ends_with(words));
    }
    StampedPage page;
    CImage &image = *CImage::CheckHandle(page);
    REQUIRE(stamps_over_print(&image));
    REQUIRE(ZovLocateZones(page, &StampedPage::STAMP) == ZOV_OK);
    REQUIRE(image.ZoneCount() == 1);
    CHECK(Contains(StampedPage::STAMP, image.Zone(0).rect));
    CHECK(page.read() == words);
    const RECT above{0, 0, 2480, 820};
    REQUIRE(ZovLocateZones(page, &above) == ZOV_OK);
    for (int i = 0; i < image.ZoneCount(); ++i)
        CHECK(Contains(above, image.Zone(i).rect));
}

TEST_CASE("a table behind a stamp is found by the number of its zone")
{
    constexpr int LEFT = 240, TOP = 1250, WIDE = 400, HIGH = 70, CELLS = 4, LINE = 4;
    Sheet sheet = letter();
    for (int i = 0; i <= CELLS; ++i) {
        sheet.rule(LEFT, TOP + i * HIGH, CELLS * WIDE + LINE, LINE);
        sheet.rule(LEFT + i * WIDE, TOP, LINE, CELLS * HIGH + LINE);
    }
    for (int cell = 0; cell < CELLS * CELLS; ++cell) {
        sheet.move(LEFT + cell % CELLS * WIDE + 30, TOP + cell / CELLS * HIGH + 48);
        sheet.write(U"Monday");
    }
    const StampedPage page(sheet);
    CDecompZones zones;
    REQUIRE(zones.DecompLocateKeepBuffers(page, 0, nullptr) == ZOV_OK);
    const CImage &image = *CImage::CheckHandle(page);
    int tables = 0;
    for (int i = 0; i < image.ZoneCount(); ++i) {
        tables += image.Zone(i).type == ZONE_TABLE;
        CHECK((zones.IsGriddedTable(i) != 0) == (image.Zone(i).type == ZONE_TABLE));
    }
    CHECK(tables == 1);
}

TEST_CASE("the soft edges of a blurred poster are no stamp")
{
    constexpr int WIDTH = 2480, HEIGHT = 3508, BLURRED = 3, DARKEST = 60;
    Sheet poster(WIDTH, HEIGHT, 300);
    poster.font(URW + "NimbusRoman-Regular.otf", 30);
    poster.move(600, 300);
    poster.write(U"Black and white, answers");
    poster.move(600, 500);
    poster.write(U"to the name of Oscar");
    std::vector<uint8_t> levels = poster.greys();
    for (uint8_t &level : levels)
        level = uint8_t(DARKEST + level * (245 - DARKEST) / 255);
    for (const int step : {1, WIDTH, 1, WIDTH}) {
        const std::vector<uint8_t> sharp = levels;
        for (size_t i = size_t(BLURRED * step); i + size_t(BLURRED * step) < levels.size(); ++i) {
            int sum = 0;
            for (int by = -BLURRED; by <= BLURRED; ++by)
                sum += sharp[i + size_t(by * step)];
            levels[i] = uint8_t(sum / (2 * BLURRED + 1));
        }
    }
    const Page page(poster, true);
    const IMG_INFO info{WIDTH, HEIGHT, 300, 300, WIDTH, 8};
    SIZE size{WIDTH, HEIGHT};
    REQUIRE(ZovPutImgArea(&info, levels.data(), page, 0, 0, &size) == ZOV_OK);
    CHECK(!stamps_over_print(CImage::CheckHandle(page)));
}

TEST_CASE("the date in the middle of a round stamp over print is read")
{
    constexpr int RADIUS = 230, INNER = 170, STROKE = 8, X = 1200, Y = 560;
    Sheet date(2 * RADIUS, 2 * RADIUS, 300);
    date.font(DEJAVU + "DejaVuSans-Bold.ttf", 10);
    date.margins(0, 2 * RADIUS);
    date.move(90, RADIUS + 22);
    date.write(U"8 MAY 2018");
    const std::vector<uint8_t> level = date.greys();
    Page page(letter(), true);
    CImage &image = *CImage::CheckHandle(page);
    REQUIRE(image.LockBitmap());
    for (int y = 0; y < 2 * RADIUS; ++y)
        for (int x = 0; x < 2 * RADIUS; ++x) {
            const double away = std::hypot(x - RADIUS, y - RADIUS);
            const bool isRing = std::abs(away - INNER) < STROKE / 2 || std::abs(away - RADIUS + STROKE) < STROKE;
            uint8_t &pixel = image.GetLineAddress(Y - RADIUS + y)[X - RADIUS + x];
            pixel = uint8_t(pixel * (isRing || level[size_t(y * 2 * RADIUS + x)] < 128 ? 120 : 255) / 255);
        }
    image.UnlockBitmap();
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text().ends_with("8 MAY 2018"));
}
