// Print on shaded boxes is told from their dots; photographs and common text stay as they are.

#include <cmath>
#include <doctest/doctest.h>
#include <numbers>

#include "ImgProc/page_for_reading.h"
#include "even_tints.h"
#include "imgapi.h"
#include "set_text.h"

namespace {

constexpr int WIDTH = 1008, HEIGHT = 1200;

// What a fax program or a scanner for black and white makes of grey.
PixPtr in_dots(Pix *grey)
{
    PixPtr dots(pixDitherToBinary(grey));
    pixSetResolution(dots.get(), 300, 300);
    return dots;
}

PixPtr photograph()
{
    PixPtr grey(pixCreate(WIDTH, HEIGHT, 8));
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            pixSetPixel(grey.get(), x, y,
                        l_uint32(128 + 60 * std::sin(x / 37.0) + 50 * std::cos(y / 53.0 + x / 200.0)));
    return grey;
}

// A third of the paper is covered with dots, so many an inch, in rows that rise by an angle.
PixPtr print_tint(Pix *page, double dotsPerInch, double angle)
{
    PixPtr tinted(pixCopy(nullptr, page));
    const double step = 2 * std::numbers::pi * dotsPerInch / 300, across = step * std::cos(angle),
                 down = step * std::sin(angle);
    for (int y = HEIGHT / 4; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            if (std::cos(across * x + down * y) + std::cos(across * y - down * x) > 0.8)
                pixSetPixel(tinted.get(), x, y, 1);
    return tinted;
}

std::unique_ptr<CImage> grey_image(Pix *page, double shade)
{
    auto image = std::make_unique<CImage>();
    fill_page(*image, from_pix(scan(page, shade).get()), 8);
    return image;
}

PixPtr cleared(Pix *page)
{
    const std::unique_ptr<CImage> image = image_of(page);
    REQUIRE(ClearScreens(image.get()) == ZOV_OK);
    return to_pix(bitmap_of(*image));
}

} // namespace

TEST_CASE("text on a tint becomes black on white, or white on black")
{
    const PixPtr text = set_text(WIDTH, HEIGHT);
    const struct {
        const char *name;
        int paper, ink;
    } cases[] = {{"light box", 225, 0},
                 {"grey box", 180, 0},
                 {"dark print on grey", 200, 90},
                 {"white print on a dark bar", 80, 255}};
    for (const auto &c : cases) {
        CAPTURE(c.name);
        const PixPtr grey(pixConvert1To8(nullptr, text.get(), l_uint8(c.paper), l_uint8(c.ink)));
        PixPtr page = cleared(in_dots(grey.get()).get());
        if (c.ink > c.paper)
            pixInvert(page.get(), page.get());
        CHECK(agreement(page.get(), text.get()) > 0.75);
    }
}

TEST_CASE("a few words on a large tint become black on white, too")
{
    const PixPtr text = set_text(WIDTH, HEIGHT);
    for (const int top : {0, 700}) // one paragraph stays
        pixRasterop(text.get(), 0, top, WIDTH, top ? HEIGHT - top : 600, PIX_CLR, nullptr, 0, 0);
    for (const double dotsPerInch : {90, 110}) {
        CAPTURE(dotsPerInch);
        const PixPtr tinted = print_tint(text.get(), dotsPerInch, std::numbers::pi / 4);
        CHECK(agreement(cleared(tinted.get()).get(), text.get()) > 0.75);
    }
}

TEST_CASE("text on a tint is found on a page that lies on its side")
{
    const PixPtr text = set_text(WIDTH, HEIGHT), grey(pixConvert1To8(nullptr, text.get(), 225, 0));
    const PixPtr lying(pixRotateOrth(in_dots(grey.get()).get(), 1));
    const std::unique_ptr<CImage> page = image_of(lying.get());
    ImgSetDefault();
    ImgSetRotation(IMG_ROTATE_LEFT);
    REQUIRE(GetBinImg(page.get(), 1)); // as finding the rotation does
    REQUIRE(ImgPreprocess(page->Handle()) == ZOV_OK);
    ImgSetDefault();
    REQUIRE(page->Width() == WIDTH);
    CHECK(agreement(to_pix(bitmap_of(*GetBinImg(page.get(), 1))).get(), text.get()) > 0.75);
}

TEST_CASE("tints vanish at any resolution")
{
    const PixPtr text = set_text(WIDTH, HEIGHT);
    const PixPtr grey(pixConvert1To8(nullptr, text.get(), 228, 0));
    for (const int resolution : {72, 200, 300, 600}) {
        CAPTURE(resolution);
        const Bitmap dots = from_pix(in_dots(grey.get()).get());
        CImage image;
        REQUIRE(image.Create({WIDTH, HEIGHT}, {resolution, resolution}, 1));
        for (int y = 0; y < HEIGHT; ++y)
            std::copy_n(dots.line(y), dots.stride, image.GetLineAddress(y));
        REQUIRE(ClearScreens(&image) == ZOV_OK);
        if (resolution == 200 || resolution == 300) { // the dots of the others are larger or smaller than any screen's
            const PixPtr page = to_pix(bitmap_of(image)), around(pixDilateBrick(nullptr, text.get(), 9, 9));
            const PixPtr dotsLeft(pixSubtract(nullptr, page.get(), around.get()));
            l_int32 count = 0;
            pixCountPixels(dotsLeft.get(), &count, nullptr);
            CHECK(count < 200); // of 120,000
        }
    }
}

TEST_CASE("a grey scan loses the dots of its tints, and no letter")
{
    const PixPtr text = set_text(WIDTH, HEIGHT), around(pixDilateBrick(nullptr, text.get(), 9, 9));
    CHECK(without_overprint(grey_image(text.get(), 0.2).get()) == nullptr);
    const struct {
        double dotsPerInch, degrees;
    } screens[] = {{60, 15}, {65, 45}, {85, 45}, {100, 0}, {75, 30}};
    for (const auto &screen : screens) {
        CAPTURE(screen.dotsPerInch);
        CAPTURE(screen.degrees);
        const PixPtr tinted = print_tint(text.get(), screen.dotsPerInch, screen.degrees * std::numbers::pi / 180);
        const std::unique_ptr<CImage> page = grey_image(tinted.get(), 0);
        const PixPtr seen = to_pix(bitmap_of(*GetBinImg(page.get(), 1)));
        CHECK(agreement(seen.get(), text.get()) > 0.75);
        l_int32 left = 0;
        pixCountPixels(PixPtr(pixSubtract(nullptr, seen.get(), around.get())).get(), &left, nullptr);
        CHECK(left < 200); // of 200,000
    }
}

TEST_CASE("print beside a tint stays as sharp as it was")
{
    constexpr int BESIDE = 24; // pixels
    const PixPtr tinted = print_tint(set_text(WIDTH, HEIGHT).get(), 85, std::numbers::pi / 4);
    const std::unique_ptr<CImage> page = grey_image(tinted.get(), 0);
    const std::shared_ptr<CImage> even = without_overprint(page.get());
    REQUIRE(even);
    const Bitmap before = bitmap_of(*page), after = bitmap_of(*even);
    int changed = 0;
    for (int y = 0; y < HEIGHT / 4 - BESIDE; ++y)
        for (int x = 0; x < WIDTH; ++x)
            changed += before.line(y)[x] != after.line(y)[x];
    CHECK(changed == 0);
}

TEST_CASE("tints are found whatever resolution a file names, and small print in a coarse one is none")
{
    const PixPtr tinted = print_tint(set_text(WIDTH, HEIGHT).get(), 65, std::numbers::pi / 4);
    const PixPtr wide(pixAddBorderGeneral(tinted.get(), 0, WIDTH, 0, 0, 0)); // as scans are
    const PixPtr soft(pixBlockconv(scan(wide.get(), 0).get(), 1, 1));
    const PixPtr print(pixRead(QV_PAGES "/city-weekly.tif"));
    REQUIRE(print);
    l_uint8 *file = nullptr;
    size_t size = 0;
    REQUIRE(pixWriteMemJpeg(&file, &size, PixPtr(pixScaleToGray(print.get(), 0.39F)).get(), 30, 0) == 0);
    const PixPtr coarse(pixReadMemJpeg(file, size, 0, 1, nullptr, 0));
    lept_free(file);
    const auto has_tints = [](Pix *grey, int resolution) {
        CImage page;
        fill_page(page, from_pix(grey), 8, resolution);
        return without_overprint(&page) != nullptr;
    };
    for (const int resolution : {72, 96, 300}) { // the first two are of programs for screens
        CAPTURE(resolution);
        CHECK(has_tints(soft.get(), resolution));
        CHECK(!has_tints(coarse.get(), resolution));
    }
}

TEST_CASE("pages without print on tints stay as they are")
{
    const PixPtr text = set_text(WIDTH, HEIGHT), picture = in_dots(photograph().get());
    for (Pix *page : {text.get(), picture.get()})
        CHECK(agreement(cleared(page).get(), page) == 1);
}
