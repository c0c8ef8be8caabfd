// White print on black is turned over, other dark areas are not.

#include <doctest/doctest.h>

#include "IMG/pages.h"
#include "imgapi.h"
#include "imgproc.h"
#include "set_text.h"

namespace {

constexpr int WIDTH = 1000, HEIGHT = 1200;

bool is_dark(const Bitmap &page, const RECT &rect)
{
    int black = 0;
    for (int y = rect.top; y < rect.bottom; ++y)
        for (int x = rect.left; x < rect.right; ++x)
            black += page.black(x, y);
    return 2 * black > (rect.right - rect.left) * (rect.bottom - rect.top);
}

void invert(Bitmap &page, const RECT &rect)
{
    for (int y = rect.top; y < rect.bottom; ++y)
        for (int x = rect.left; x < rect.right; ++x)
            page.line(y)[x / 8] ^= uint8_t(0x80 >> x % 8);
}

// White lines at the head of a black page, and a picture full of specks below.
Bitmap cover_with_picture(const Bitmap &text)
{
    constexpr RECT TITLE = {0, 0, WIDTH, 300}, PICTURE = {100, 500, 900, 1100};
    constexpr int SPECKS = 400, SIZE = 18; // pixels
    Bitmap page(WIDTH, HEIGHT);
    for (int y = TITLE.top; y < TITLE.bottom; ++y)
        std::copy_n(text.line(y), text.stride, page.line(y));
    invert(page, page.all());
    invert(page, PICTURE);
    std::mt19937 random(5);
    for (int i = 0; i < SPECKS; ++i) {
        const int left = PICTURE.left + int(random() % 780), top = PICTURE.top + int(random() % 580);
        for (int y = top; y < top + SIZE; ++y)
            for (int x = left; x < left + SIZE; ++x)
                page.set(x, y);
    }
    return page;
}

} // namespace

TEST_CASE("a page of white print is inverted, a dark picture is not")
{
    const PixPtr set = set_text(WIDTH, HEIGHT);
    const Bitmap text = from_pix(set.get());
    Bitmap inverted = text, picture(WIDTH, HEIGHT);
    invert(inverted, text.all());
    for (int y = 100; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            picture.set(x, y);
    Bitmap slide = text; // as it is printed, with some lines on the white margin
    invert(slide, {20, 170, WIDTH - 20, HEIGHT - 20});
    Bitmap poster = text; // more than half of it are dark bars with white headings
    invert(poster, {0, HEIGHT * 2 / 5, WIDTH, HEIGHT});
    const struct {
        std::string name;
        const Bitmap &page;
        bool turns;
    } cases[] = {{"black print", text, false},
                 {"white print", inverted, true},
                 {"slide", slide, true},
                 {"picture", picture, false}};
    CImage cover;
    fill_page(cover, cover_with_picture(text));
    CHECK(IsAreaInverted(&cover, nullptr));
    for (const auto &c : cases) {
        CAPTURE(c.name);
        CImage image;
        fill_page(image, c.page);
        CHECK(IsAreaInverted(&image, nullptr) == c.turns);
        REQUIRE(ImageAutoInvert(&image, nullptr) == 1);
        CHECK(bitmap_of(image).bits == (c.turns ? text : c.page).bits);
        CHECK(image.GetInversion() == c.turns);
    }

    Bitmap crooked = text; // black wedges would stay beside a white margin
    for (int x = 20; x < WIDTH - 20; ++x)
        invert(crooked, {x, 170 + x / 60, x + 1, HEIGHT - 40 + x / 60});
    CImage whole;
    fill_page(whole, crooked);
    REQUIRE(ImageAutoInvert(&whole, nullptr) == 1);
    CHECK(bitmap_of(whole).black(5, 5));

    Bitmap illustrated = slide; // a light picture in the corner does not make it crooked
    invert(illustrated, {WIDTH - 420, HEIGHT - 320, WIDTH - 20, HEIGHT - 20});
    CImage corner;
    fill_page(corner, illustrated);
    REQUIRE(ImageAutoInvert(&corner, nullptr) == 1);
    CHECK(corner.GetInversion() == 1);
    CHECK(!bitmap_of(corner).black(5, 5));

    CImage bars;
    fill_page(bars, poster);
    REQUIRE(ImageAutoInvert(&bars, nullptr) == 1);
    CHECK(bars.GetInversion() == 0);

    // The same on a grey page, which is judged by its black-and-white image.
    const PixPtr grey(pixConvert1To8(nullptr, to_pix(inverted).get(), 230, 30));
    CImage image;
    fill_page(image, from_pix(grey.get()), 8);
    REQUIRE(ImageAutoInvert(&image, nullptr) == 1);
    CHECK(bitmap_of(image).line(5)[5] == 225);

    Bitmap edged = slide; // a soft white edge that is no whole pixel of the enlarged image
    invert(edged, {0, 170, 20, HEIGHT - 20});
    const PixPtr pale(pixConvert1To8(nullptr, to_pix(edged).get(), 230, 30));
    Bitmap soft = from_pix(pale.get());
    for (int y = 0; y < HEIGHT; ++y)
        soft.line(y)[0] = 150;
    CImage coarse;
    fill_page(coarse, soft, 8, 200);
    REQUIRE(ImageAutoInvert(&coarse, nullptr) == 1);
    CHECK(coarse.GetInversion() == 1);
}

TEST_CASE("print on a ground that runs from light to dark is inverted when it is white")
{
    const Bitmap text = from_pix(set_text(WIDTH, HEIGHT).get());
    const struct {
        int top, bottom, ink;
        bool turns;
    } cases[] = {
        {180, 80, 246, true}, {235, 150, 20, false}, {180, 80, -1, false}}; // grey levels; no print in the last
    for (const auto &c : cases) {
        CAPTURE(c.top);
        CAPTURE(c.ink);
        Bitmap page(WIDTH, HEIGHT, 8);
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                page.line(y)[x] =
                    uint8_t(text.black(x, y) && c.ink >= 0 ? c.ink : c.top + (c.bottom - c.top) * y / HEIGHT);
        CImage image;
        fill_page(image, page, 8);
        REQUIRE(ImageAutoInvert(&image, nullptr) == 1);
        CHECK(image.GetInversion() == c.turns);
    }
}

TEST_CASE("a dark page is not inverted for a little more white print than black")
{
    const Bitmap text = from_pix(set_text(WIDTH, HEIGHT).get());
    Bitmap page(WIDTH, HEIGHT, 8);
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            page.line(y)[x] = uint8_t(!text.black(x, y) ? 180 - 100 * y / HEIGHT : 9 * x < 4 * WIDTH ? 10 : 246);
    CImage image;
    fill_page(image, page, 8);
    REQUIRE(ImageAutoInvert(&image, nullptr) == 1);
    CHECK(!image.GetInversion());
}

TEST_CASE("only the zones with white print are inverted")
{
    const PixPtr set = set_text(WIDTH, HEIGHT);
    Bitmap page = from_pix(set.get());
    const RECT upper = {50, 50, 950, 500}, lower = {50, 600, 950, 1150};
    invert(page, upper);
    for (int depth : {1, 8}) {
        CAPTURE(depth);
        CImage image;
        if (depth == 1)
            fill_page(image, page);
        else
            fill_page(image, from_pix(PixPtr(pixConvert1To8(nullptr, to_pix(page).get(), 230, 30)).get()), 8);
        tagZONE zone{};
        zone.type = '1';
        for (const RECT &rect : {upper, lower}) {
            zone.rect = rect;
            zone.seq = image.ZoneCount();
            image.InsertZone(image.ZoneCount(), &zone);
        }
        image.Zone(1).rect = {lower.left, lower.top, 9 * WIDTH, HEIGHT + 500}; // hosts may reach past the page
        REQUIRE(ImageAutoInvertZones(image.Handle()) == ZOV_OK);
        CImage result;
        if (depth == 8)
            REQUIRE(ImageCutThreshold(&result, &image, 128, nullptr) == 1);
        const Bitmap after = bitmap_of(depth == 1 ? image : result);
        CHECK_FALSE(is_dark(after, upper));
        CHECK_FALSE(is_dark(after, lower));
    }
    CHECK(ImageAutoInvertZones(nullptr) == ZOV_IMG_HANDLE);
}

TEST_CASE("a blank sheet is no page of white print, whatever its noise")
{
    std::mt19937 random(3);
    for (const int paper : {225, 240, 253})
        for (const double grain : {0.7, 3.0, 6.0}) {
            CAPTURE(paper);
            CAPTURE(grain);
            std::normal_distribution<double> noise(paper, grain);
            Bitmap sheet(WIDTH, HEIGHT, 8);
            for (uint8_t &grey : sheet.bits)
                grey = uint8_t(std::clamp(std::lround(noise(random)), 0L, 255L));
            CImage image;
            fill_page(image, sheet, 8);
            REQUIRE(ImageAutoInvert(&image, nullptr) == 1);
            CHECK(!image.GetInversion());
            CHECK(bitmap_of(*GetBinImg(&image, BIN_ENHANCED)).bits == Bitmap(WIDTH, HEIGHT).bits);
        }
}
