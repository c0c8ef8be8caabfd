// Pages that lie turned and aslant come back upright and level, and their points and zones go along.

#include <cmath>
#include <doctest/doctest.h>

#include "Ground/thread_settings.h"
#include "IMG/pages.h"
#include "IMG/scanned_pages.h"
#include "ImgProc/turning/text_lines.h"
#include "imgapi.h"
#include "imgproc.h"
#include "rects.h"
#include "set_text.h"

namespace {

constexpr double DEGREE = M_PI / 180;

// Turned clockwise, on a sheet that holds all of it.
PixPtr turned(Pix *page, int quarters, double degrees)
{
    PixPtr upright(pixRotateOrth(page, quarters));
    const int width = pixGetWidth(upright.get()), height = pixGetHeight(upright.get());
    return PixPtr(
        pixRotate(upright.get(), l_float32(degrees * DEGREE), L_ROTATE_SAMPLING, L_BRING_IN_WHITE, width, height));
}

// By how much the page lies turned clockwise, in degrees from -180 to 180.
double found_angle(CImage &image)
{
    POINT slope = {0, 0};
    REQUIRE(ImageSkewDetect(&image, IMG_ROTATE_AUTO, &slope));
    return std::atan2(slope.x, slope.y) / DEGREE;
}

double difference(double a, double b) { return std::abs(std::remainder(a - b, 360)); }

// The middle of the black pixels around a point.
POINT middle_of_dot(const Bitmap &page, POINT near, int reach)
{
    long x = 0, y = 0, count = 0;
    for (int row = std::max(near.y - reach, 0); row < std::min(near.y + reach, page.height); ++row)
        for (int column = std::max(near.x - reach, 0); column < std::min(near.x + reach, page.width); ++column)
            if (page.black(column, row))
                x += column, y += row, ++count;
    REQUIRE(count > 0);
    return {int32_t(x / count), int32_t(y / count)};
}

} // namespace

TEST_CASE("pages come back upright and level")
{
    const PixPtr text = set_text(1800, 1300);
    CImage image;
    for (int quarters = 0; quarters < 4; ++quarters) {
        for (double degrees : {0.0, 0.3, -1.0, 2.5, -5.0, 9.0, -14.0}) {
            CAPTURE(quarters);
            CAPTURE(degrees);
            fill_page(image, from_pix(turned(text.get(), quarters, degrees).get()));
            CHECK(difference(found_angle(image), 90 * quarters + degrees) < 0.12);
            REQUIRE(ImgPreprocess(image.Handle()) == ZOV_OK);
            CHECK(std::abs(found_angle(image)) < std::max(0.2, degrees == 0.3 ? 0.42 : 0));
        }
    }
}

TEST_CASE("a page comes back level whatever resolution its file claims")
{
    const Bitmap page = from_pix(turned(set_text(2480, 3508).get(), 0, 2.5).get());
    for (const SIZE claimed : {SIZE{75, 75}, {1200, 1200}, {65535, 65535}}) {
        CAPTURE(claimed.cx);
        CImage image;
        REQUIRE(image.Create({page.width, page.height}, claimed, 1));
        {
            const BitmapLock lock(&image);
            for (int y = 0; y < page.height; ++y)
                std::copy_n(page.line(y), page.stride, image.GetLineAddress(y));
        }
        CHECK(difference(found_angle(image), 2.5) < 0.12);
    }
}

TEST_CASE("scanned pages tell how they lie, tables of typewritten figures too")
{
    CImage image;
    for (const Bitmap &page : scanned_pages()) {
        const bool coarse = page.width < 1500; // scanned at 150 dpi
        const PixPtr pix(pixExpandReplicate(to_pix(page).get(), coarse ? 2 : 1));
        fill_page(image, from_pix(pix.get()));
        const double own = found_angle(image);
        CHECK(std::abs(own) < 2);
        for (auto [quarters, degrees] : {std::pair{1, 7.0}, {2, -14.0}}) {
            CAPTURE(page.width);
            CAPTURE(quarters);
            fill_page(image, from_pix(turned(pix.get(), quarters, degrees).get()));
            CHECK(difference(found_angle(image), 90 * quarters + degrees + own) < 0.12);
        }
    }
}

TEST_CASE("a page that is nearly level keeps its pixels")
{
    const Bitmap page = from_pix(set_text(900, 700).get());
    CImage image;
    fill_page(image, page);
    const POINT slope = {5, 1000};
    REQUIRE(ImageDeskew(&image, &slope, -1));
    CHECK(bitmap_of(image).bits == page.bits);
    REQUIRE(ImageDeskew(&image, &slope, 0)); // a limit of its own
    CHECK(bitmap_of(image).bits != page.bits);
}

TEST_CASE("what is no angle or no slope leaves a page and its zones as they are")
{
    CImage image;
    fill_page(image, Bitmap(90, 60, 8), 8);
    const std::vector<uint8_t> before = pixels_of(image);
    for (const double degrees : {std::nan(""), HUGE_VAL, -HUGE_VAL}) {
        CHECK(ImageRotateA(&image, degrees) == 0);
        CHECK(GetImgErrorCode() == ZOV_PARAMETER);
    }
    CHECK(pixels_of(image) == before);
    ZONE zone{};
    zone.rect = {10, 10, 50, 40};
    REQUIRE(image.InsertZone(0, &zone));
    const POINT none = {0, 0};
    CHECK(image.DeskewZones(&none, 0) == 1);
    CHECK(image.Zone(0).rect.right == zone.rect.right);
}

TEST_CASE("zones around slanting blocks hold their own once the page is straight, and nothing of their neighbours")
{
    const RECT blocks[] = {{200, 200, 1300, 260}, {200, 280, 300, 340}, {800, 300, 1300, 800}}; // the last is a picture
    const POINT slope = {60, 1000};
    CImage straight, page;
    fill_page(straight, Bitmap(1500, 1100));
    fill_page(page, Bitmap(1500, 1100));
    REQUIRE(ImageDeskew(&straight, &slope, 0));
    for (const RECT &block : blocks) {
        POINT corners[] = {
            {block.left, block.top}, {block.right, block.top}, {block.left, block.bottom}, {block.right, block.bottom}};
        REQUIRE(ImgTransformPoints(corners, 4, straight.Handle(), 1) == ZOV_OK);
        const auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x, corners[3].x});
        const auto [top, bottom] = std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
        ZONE zone{};
        zone.rect = {left, top, right, bottom};
        zone.type = &block == &blocks[2] ? ZONE_PICTURE : ZONE_TEXT;
        REQUIRE(page.InsertZone(page.ZoneCount(), &zone));
    }
    REQUIRE(ImageDeskew(&page, &slope, 0));
    for (int i = 0; i < 3; ++i)
        for (int other = 0; other < 3; ++other) {
            const RECT core = Widened(blocks[other], -3);
            CHECK((i == other ? Contains(page.Zone(i).rect, core) : !Overlap(page.Zone(i).rect, core)));
        }
    CHECK(Contains(Widened(blocks[2], 3), page.Zone(2).rect));
}

TEST_CASE("points and zones go with the page and come back")
{
    constexpr int WIDTH = 1500, HEIGHT = 1100, DOT = 8;
    const std::vector<POINT> dots = {{300, 250}, {1200, 240}, {760, 540}, {310, 850}, {1190, 860}};
    for (int depth : {1, 8}) {
        for (const POINT &slope : {POINT{90, 1000}, {-60, 1000}, {1000, -40}, {-30, -1000}, {-1000, 70}}) {
            CAPTURE(depth);
            CAPTURE(slope.x);
            CAPTURE(slope.y);
            Bitmap page(WIDTH, HEIGHT, depth);
            std::fill(page.bits.begin(), page.bits.end(), depth == 1 ? 0 : 255);
            for (const POINT &dot : dots)
                for (int y = dot.y - DOT; y < dot.y + DOT; ++y)
                    for (int x = dot.x - DOT; x < dot.x + DOT; ++x)
                        if (depth == 1)
                            page.set(x, y);
                        else
                            page.line(y)[x] = 0;
            CImage image;
            fill_page(image, page, depth);
            REQUIRE(ImgDeskewV(image.Handle(), slope, 0) == ZOV_OK);
            Bitmap straight = bitmap_of(image);
            if (depth == 8) {
                Bitmap bin(straight.width, straight.height);
                for (int y = 0; y < bin.height; ++y)
                    for (int x = 0; x < bin.width; ++x)
                        if (straight.line(y)[x] < 128)
                            bin.set(x, y);
                straight = bin;
            }
            for (const POINT &dot : dots) {
                CAPTURE(dot.x);
                CAPTURE(dot.y);
                POINT moved = dot;
                REQUIRE(ImgTransformPoints(&moved, 1, image.Handle(), 0) == ZOV_OK);
                const POINT middle = middle_of_dot(straight, moved, 3 * DOT);
                CHECK(std::abs(middle.x - moved.x) <= 2);
                CHECK(std::abs(middle.y - moved.y) <= 2);
                REQUIRE(ImgTransformPoints(&moved, 1, image.Handle(), 1) == ZOV_OK);
                CHECK(std::abs(dot.x - moved.x) <= 2);
                CHECK(std::abs(dot.y - moved.y) <= 2);
            }
        }
    }
}

TEST_CASE("lines that fan out tell how the page slopes as long as all fall the same way")
{
    const auto slope_of = [](int first, int last) { // per mille
        constexpr int LINES = 30, LETTERS = 40;
        std::vector<Glyph> glyphs;
        for (int line = 0; line < LINES; ++line)
            for (int letter = 0; letter < LETTERS; ++letter) {
                const int x = 50 + 30 * letter, slope = first + (last - first) * line / (LINES - 1);
                glyphs.push_back({x, 200 + 60 * line + x * slope / 1000, 18, 24});
            }
        LinedGlyphs text(std::move(glyphs), {300, 300});
        text.link(0);
        int slope = 0;
        return text.estimate_slope(slope, true) ? slope : 0;
    };
    CHECK(std::abs(slope_of(15, 145) - 80) < 20);
    CHECK(std::abs(slope_of(-145, -15) + 80) < 20);
    CHECK(slope_of(-65, 65) == 0);
}

TEST_CASE("words in which the first letter rises and the last one hangs do not hide how whole lines slope")
{
    constexpr int SLOPE = -30, LINES = 10, LETTERS = 12, WORDS = 4, WORD = 5;
    std::vector<Glyph> glyphs;
    const auto add = [&](int x, int line, int lower, int height) {
        glyphs.push_back({x, 200 + 60 * line + x * SLOPE / 1000 + lower, 18, height});
    };
    for (int line = 0; line < LINES; ++line)
        for (int letter = 0; letter < LETTERS; ++letter)
            add(50 + 30 * letter, line, 0, 24);
    for (int line = 0; line < WORDS; ++line)
        for (int letter = 0; letter < WORD; ++letter)
            add(900 + 30 * letter, line, letter == 0 ? -5 : letter == WORD - 1 ? 5 : 0, letter % (WORD - 1) ? 24 : 34);
    LinedGlyphs text(std::move(glyphs), {300, 300});
    text.link(0);
    int slope = 0;
    CHECK(text.estimate_slope(slope, true));
    CHECK(std::abs(slope - SLOPE) <= 2);
}
