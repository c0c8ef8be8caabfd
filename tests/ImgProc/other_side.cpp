// Print that shows through the paper is left out; pale print of this side stays.
#include <doctest/doctest.h>

#include "IMG/image_calls.h"
#include "IMG/pages.h"
#include "IMG/pixel_rows.h"
#include "chr.h"
#include "imgproc.h"
#include "set_text.h"

namespace {

constexpr int WIDTH = 1600, HEIGHT = 1800, FOOT = 1000; // dark print begins here

PixPtr text_below()
{
    PixPtr page(pixCreate(WIDTH, HEIGHT, 1));
    pixRasterop(page.get(), 0, FOOT, WIDTH, HEIGHT - FOOT, PIX_SRC, set_text(WIDTH, HEIGHT - FOOT).get(), 0, 0);
    return page;
}

// In a part of the darkness of other print.
void add_pale(Bitmap &page, Pix *print, int part, int soft = 0)
{
    const Bitmap pale = from_pix(PixPtr(pixBlockconv(scan(print, 0).get(), soft, soft)).get());
    for (int y = 0; y < pale.height; ++y)
        for (int x = 0; x < WIDTH; ++x)
            page.line(y)[x] = uint8_t(page.line(y)[x] - (235 - pale.line(y)[x]) / part);
}

// Above, print in a fifth of the darkness of that below, and as soft as paper makes it.
std::unique_ptr<CImage> page_of(Pix *above, Pix *below, int soft = 0)
{
    Bitmap page = from_pix(scan(below, 0).get());
    add_pale(page, above, 5, soft);
    auto image = std::make_unique<CImage>();
    fill_page(*image, page, 8);
    return image;
}

} // namespace

TEST_CASE("print of the sheet's other side is left out, and pale print of this side is not")
{
    const PixPtr text = set_text(WIDTH, FOOT), mirrored(pixFlipLR(nullptr, text.get()));
    const PixPtr own = text_below(), none(pixCreate(WIDTH, HEIGHT, 1));
    const struct {
        Pix *above, *below;
        int soft; // pixels
        bool hasAbove, hasBelow;
    } cases[] = {{mirrored.get(), own.get(), 0, false, true},
                 {mirrored.get(), none.get(), 0, false, false},
                 {mirrored.get(), none.get(), 2, false, false},
                 {text.get(), none.get(), 0, true, false},
                 {text.get(), none.get(), 2, true, false}};
    for (const auto &one : cases) {
        const auto image = page_of(one.above, one.below, one.soft);
        const LockedPixels cut(GetBinImg(image.get(), BIN_ENHANCED));
        CHECK((black_pixels(cut, {0, 0, WIDTH, FOOT}) > 0) == one.hasAbove);
        CHECK((black_pixels(cut, {0, FOOT, WIDTH, HEIGHT}) > 0) == one.hasBelow);
    }
    LANG_ENA before{}, greek{};
    REQUIRE(ChrGetLanguages(before) == ZOV_OK);
    greek[LANG_GREEK] = 1;
    REQUIRE(ChrSetLanguages(greek) == ZOV_OK);
    for (const bool showsThrough : {true, false}) {
        const auto illegible = page_of(showsThrough ? mirrored.get() : text.get(), none.get());
        const LockedPixels cut(GetBinImg(illegible.get(), BIN_ENHANCED));
        CHECK((black_pixels(cut, {0, 0, WIDTH, FOOT}) > 0) != showsThrough);
    }
    REQUIRE(ChrSetLanguages(before) == ZOV_OK);
    const auto onItsSide = page_of(mirrored.get(), none.get());
    REQUIRE(ImageRotate(onItsSide.get(), IMG_ROTATE_LEFT));
    const LockedPixels cut(GetBinImg(onItsSide.get(), BIN_ENHANCED));
    CHECK(black_pixels(cut, {0, 0, HEIGHT, WIDTH}) == 0);
}

TEST_CASE("where both sides are pale, none of the page's own print vanishes")
{
    const PixPtr text = set_text(WIDTH, FOOT), none(pixCreate(WIDTH, HEIGHT, 1));
    const PixPtr alone(pixCopy(nullptr, text.get())), both(pixFlipLR(nullptr, text.get()));
    const RECT upper = {0, 0, WIDTH, FOOT / 2};
    pixRasterop(alone.get(), 0, upper.bottom, WIDTH, FOOT - upper.bottom, PIX_CLR, nullptr, 0, 0);
    pixRasterop(both.get(), 0, 0, WIDTH, upper.bottom, PIX_SRC, text.get(), 0, 0);
    const auto expected = page_of(alone.get(), none.get(), 1), page = page_of(both.get(), none.get(), 1);
    const LockedPixels whole(GetBinImg(expected.get(), BIN_ENHANCED)), cut(GetBinImg(page.get(), BIN_ENHANCED));
    CHECK(10 * black_pixels(cut, upper) > 9 * black_pixels(whole, upper));
}

TEST_CASE("letters that a typewriter struck weakly stay whole beside print that hardly shows through")
{
    const PixPtr mirrored(pixFlipLR(nullptr, set_text(WIDTH, FOOT).get())), strong = text_below();
    const PixPtr weak(pixSelectByWidthHeightRatio(strong.get(), 1, 8, L_SELECT_IF_GT, nullptr)); // such as m and w
    pixSubtract(strong.get(), strong.get(), weak.get());
    Bitmap page = from_pix(scan(strong.get(), 0).get());
    add_pale(page, weak.get(), 3);
    CImage alone, both;
    fill_page(alone, page, 8);
    add_pale(page, mirrored.get(), 6);
    fill_page(both, page, 8);
    const LockedPixels expected(GetBinImg(&alone, BIN_ENHANCED)), cut(GetBinImg(&both, BIN_ENHANCED));
    CHECK(black_pixels(cut, {0, 0, WIDTH, FOOT}) == 0);
    CHECK(black_pixels(cut, {0, FOOT, WIDTH, HEIGHT}) == black_pixels(expected, {0, FOOT, WIDTH, HEIGHT}));
}
