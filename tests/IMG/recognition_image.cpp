// The black-and-white image that a page keeps for recognition.
#include <cstring>
#include <doctest/doctest.h>
#include <functional>

#include "Ground/thread_settings.h"
#include "imgapi.h"
#include "imgproc.h"
#include "pages.h"
#include "qvkit/kernels.h"

namespace {

// Settings as a new thread has them, and again afterwards.
struct FreshSettings {
    FreshSettings() { ImgSetDefault(); }
    ~FreshSettings() { ImgSetDefault(); }
    // Gives the calling thread's own block, so a write through the arrow takes effect in the next
    // image call on this thread.
    ThreadSettingsBlock *operator->() const { return ZovGetThreadSettings(); }
};

// Grey text on a light page. In the right half everything lies in a shadow that is darker than the text on the left.
void shaded_page(CImage &page, int resolution)
{
    std::mt19937 random(21);
    const Bitmap text = text_like(random, 600, 600);
    REQUIRE(page.Create({600, 600}, {resolution, resolution}, 8));
    // No single threshold can separate this page: one that turns the text on the left black (90)
    // also turns the paper on the right black (80). Only thresholds that follow the brightness of
    // the surroundings read both halves.
    for (int y = 0; y < 600; y++)
        for (int x = 0; x < 600; x++)
            page.GetLineAddress(y)[x] = uint8_t(x < 300 ? (text.black(x, y) ? 90 : 230) : (text.black(x, y) ? 10 : 80));
}

} // namespace

// Each step makes one change and asks again; the flag tells whether the very same object must come
// back. The steps share one page and one set of settings, so their order matters: the threshold is
// ignored until the fixed binarisation is chosen, and from then on a new value makes a new image.
TEST_CASE("the recognition image is kept until settings or pixels change")
{
    FreshSettings settings;
    CImage page;
    shaded_page(page, 300);
    struct {
        const char *what;
        std::function<void()> change;
        bool same;
    } steps[] = {
        {"asked again", [] {}, true},
        {"brightness", [&] { settings->brightness = 60; }, false},
        {"a threshold that is not used", [&] { settings->threshold = 100; }, true},
        {"brightness 64", [&] { settings->brightness = 64; }, false},
        {"brightness 64, asked again", [] {}, true},
        {"fixed threshold", [&] { settings->binarization = IMG_CONV_SET; }, false},
        {"other threshold", [&] { settings->threshold = 150; }, false},
        {"cleared area",
         [&] {
             const RECT rect = {0, 0, 8, 8};
             REQUIRE(ImgClearArea(page.Handle(), &rect) == ZOV_OK);
         },
         false},
    };
    CImage *before = GetBinImg(&page, BIN_ENHANCED);
    REQUIRE(before);
    // The two are linked both ways: the recognition image knows the grey page it came from, and
    // the page knows its image through GetBin.
    CHECK(before->GetGray() == &page);
    // An image that is already a recognition image is returned as it is, not binarised a second
    // time.
    CHECK(GetBinImg(before, BIN_ENHANCED) == before);
    for (auto &step : steps) {
        CAPTURE(step.what);
        before->SetBookSide(IMG_FLAG_FIRST_PAGE); // marks the object, whose address may be used again
        step.change();
        CImage *after = GetBinImg(&page, BIN_ENHANCED);
        REQUIRE(after);
        // The mark set before the change survives only if the object does; a newly made image has
        // book side 0.
        CHECK((after->GetBookSide() != 0) == step.same);
        CHECK(page.GetBin() == after);
        // The next step must mark the image that is kept now, as the former one may be gone.
        before = after;
    }
    // A grey page cannot be used without binarisation, so forbidding it gives null and an error
    // code instead of an older image.
    settings->binarization = IMG_CONV_NO;
    CHECK(!GetBinImg(&page, BIN_PLAIN));
    CHECK(GetImgErrorCode() == ZOV_PARAMETER);
}

TEST_CASE("faint print below an empty margin is kept")
{
    FreshSettings settings;
    // With the cleaning of specks off, a missing pixel points to the threshold and not to the
    // cleaning.
    settings->despeckle = 0;
    std::mt19937 random(21);
    const Bitmap text = text_like(random, 600, 600);
    CImage page;
    REQUIRE(page.Create({600, 900}, {300, 300}, 8));
    // The margin is pure white for 300 lines, and the print below differs from its paper by only
    // 50 steps (205 against 255). The test on y comes first, so the text is never asked for a
    // negative line.
    for (int y = 0; y < 900; y++)
        for (int x = 0; x < 600; x++)
            page.GetLineAddress(y)[x] = y >= 300 && text.black(x, y - 300) ? 205 : 255;
    CImage *bin = GetBinImg(&page, BIN_PLAIN);
    REQUIRE(bin);
    // Counts only letter pixels that came out white; the text is shifted down by the 300 lines of
    // the margin.
    int lost = 0;
    for (int y = 0; y < 600; y++)
        for (int x = 0; x < 600; x++)
            lost += text.black(x, y) && !bin->GetPixel(x, y + 300);
    CHECK(lost == 0);
}

TEST_CASE("low resolutions are enlarged, and zones follow")
{
    FreshSettings settings;
    // The widths follow from the factor: 150 dpi is doubled to 1200, 180 dpi grows by one half to
    // 900, and 300 dpi stays at 600.
    for (auto [resolution, width] : {std::pair{150, 1200}, {180, 900}, {300, 600}}) {
        CAPTURE(resolution);
        CImage page;
        shaded_page(page, resolution);
        tagZONE zone{};
        zone.rect = {100, 200, 300, 400};
        REQUIRE(page.InsertZone(0, &zone));
        CImage *bin = GetBinImg(&page, BIN_ENHANCED);
        REQUIRE(bin);
        CHECK(bin->Width() == width);
        // The zone was given in page pixels and must be scaled with the image: its top of 200
        // becomes 400, 300 or 200.
        CHECK(bin->Zone(0).rect.top == 200 * width / 600);
        // Or2Bn leads from page to recognition image and Bn2Or back; at these factors 100 has to
        // survive the round trip without a rounding loss.
        CHECK(page.Bn2Or(page.Or2Bn(100)) == 100);
        // The plain form is never enlarged here, whatever the resolution.
        CHECK(GetBinImg(&page, BIN_PLAIN)->Width() == 600);
    }
}

TEST_CASE("a 1-bit page is its own recognition image unless it needs cleaning")
{
    FreshSettings settings;
    std::mt19937 random(23);
    const Bitmap text = text_like(random, 600, 600);
    CImage page;
    fill_page(page, text);
    CImage *cleaned = GetBinImg(&page, BIN_ENHANCED);
    // The page itself must stay as it was, so the cleaning works on a separate image that points
    // back to it.
    CHECK(cleaned != &page);
    CHECK(cleaned->GetGray() == &page);
    // Without the clearing of specks there is nothing left to do for a 1-bit page, and it serves
    // as its own image without a copy.
    settings->despeckle = 0;
    CHECK(GetBinImg(&page, BIN_ENHANCED) == &page);
    // From here on the page counts as its own recognition image, so even the clearing of specks,
    // switched on again below, makes no second one.
    CHECK(page.AttachBin(nullptr, 0, BINMODE_OWN));
    settings->despeckle = 1;
    CHECK(GetBinImg(&page, BIN_ENHANCED) == &page);
    // Starts as a valid handle, so that the null found afterwards must have been written by the
    // call.
    HIMG gray = page.Handle();
    CHECK(ImgGetGrayImg(page.Handle(), &gray) == ZOV_OK);
    CHECK(gray == nullptr);
}

TEST_CASE("specks are cleared alike whatever resolution the file claims")
{
    FreshSettings settings;
    std::mt19937 random(24);
    Bitmap letter = text_like(random, 2550, 3300); // at 300 dpi
    for (int y = 1000; y < 2000; y += 4)           // a shaded box
        for (int x = 500 + y % 8; x < 2000; x += 6)
            letter.set(x, y);
    // Gives the cleaned pixels of the upper part of the picture under a claimed resolution. The
    // height must not exceed that of the picture, since its lines are copied one by one.
    const auto cleaned = [&](int height, SIZE claimed) {
        CImage page;
        REQUIRE(page.Create({letter.width, height}, claimed, 1));
        for (int y = 0; y < height; y++)
            std::copy_n(letter.line(y), letter.stride, page.GetLineAddress(y));
        CImage *twin = GetBinImg(&page, BIN_ENHANCED);
        REQUIRE(twin);
        // Although the claim must not steer the cleaning, the result still has to carry it.
        CHECK(twin->XRes() == claimed.cx);
        return bitmap_of(*twin).bits;
    };
    // 2550 by 3300 pixels are 8.5 by 11 inches at 300 dpi, so the true resolution can be told from
    // the size. With 2500 lines the shape gives no such hint.
    const struct {
        int height;
        std::vector<SIZE> claims;
    } pages[] = {
        {letter.height, {{72, 72}, {250, 250}, {600, 600}, {300, 150}}}, {2500, {{250, 250}}}, // no common paper
    };
    for (auto &page : pages) {
        const auto right = cleaned(page.height, {300, 300});
        // Makes sure that the cleaning did something; otherwise equal results would prove nothing.
        // The comparison runs over as many bytes as the result has, which for the shorter page is
        // only the start of the picture.
        CHECK(!std::equal(right.begin(), right.end(), letter.bits.begin()));
        for (const SIZE claimed : page.claims) {
            CAPTURE(page.height);
            CAPTURE(claimed.cx);
            CHECK(cleaned(page.height, claimed) == right);
        }
    }
}

// The layout counts in the size of the print. Whether it was found just before, long ago or never must not change the letters.
TEST_CASE("what letters leave white is no print on a dark bar because the file claims too few dots per inch")
{
    FreshSettings settings;
    CImage page;
    REQUIRE(page.Create({1200, 1600}, {150, 150}, 1));
    for (int y = 100; y < 1500; y += 60)
        for (int x = 100; x < 1100; x += 30) {
            const RECT letter = {x, y, x + 18, y + 30};
            page.SetRect(&letter);
        }
    // The bar lies over the line of letters at 700. The white gaps cut into it below are 6 by 8
    // pixels, one every 14, and could pass for small white print.
    const RECT bold = {400, 700, 700, 735};
    page.SetRect(&bold);
    for (int x = 412; x < 690; x += 14) {
        const RECT inside = {x, 714, x + 6, 722};
        page.ClearRect(&inside);
    }
    CImage *const read = GetBinImg(&page, BIN_RECOGNITION);
    REQUIRE(read);
    CHECK(read->GetPixel(403, 703));
    CHECK(!read->GetPixel(414, 718));
}

TEST_CASE("each zone of the stronger form has thresholds of its own")
{
    FreshSettings settings;
    // Cleaning and inverting are off, so that the two forms can differ only by their thresholds.
    settings->despeckle = 0;
    settings->invert = IMG_INVERT_NO;
    std::mt19937 random(21);
    const Bitmap text = text_like(random, 600, 600);
    CImage page;
    shaded_page(page, 300);
    tagZONE zone{};
    zone.type = '1';
    // The zone lies wholly in the shadow, which begins at column 300.
    zone.rect = {304, 0, 600, 600};
    REQUIRE(page.InsertZone(0, &zone));
    HIMG plain = nullptr, strong = nullptr;
    REQUIRE(ImgGetBinImg(page.Handle(), &plain) == ZOV_OK);
    // The pixels are copied out, so the comparison does not depend on what the next call does with
    // the first image.
    const Bitmap before = bitmap_of(*CImage::CheckHandle(plain));
    REQUIRE(ImgGetOCRImg(page.Handle(), &strong) == ZOV_OK);
    const Bitmap after = bitmap_of(*CImage::CheckHandle(strong));

    // The zone alone, binarised, is what its place now holds.
    HIMG part = nullptr;
    REQUIRE(ImgBinarizeRect(page.Handle(), &zone.rect, IMG_CONV_AUTO, 50, 0, IMG_RESENH_AUTO, &part) == ZOV_OK);
    CImage &alone = *CImage::CheckHandle(part);
    int different = 0, changed = 0;
    // Inside the zone the page must agree with the zone binarised alone, and left of it with the
    // plain form. The last column and the last line of the zone are counted in neither sum.
    for (int y = 0; y < 600; y++)
        for (int x = 0; x < 600; x++)
            if (x >= 304 && x < 599 && y < 599)
                different += alone.GetPixel(x - 304, y) != after.black(x, y);
            else if (x < 304)
                changed += before.black(x, y) != after.black(x, y);
    CHECK(different == 0);
    CHECK(changed == 0);
    ImgFree(part);

    HIMG again = nullptr;
    // The stronger form is kept as well: asking twice gives the same handle.
    CHECK(ImgGetOCRImg(page.Handle(), &again) == ZOV_OK);
    CHECK(again == strong);
    // At 4 bits a pixel, column 3 begins at bit 12, in the middle of a byte, and such a rectangle
    // is refused.
    const RECT odd = {3, 0, 100, 100};
    CImage nibbles;
    REQUIRE(nibbles.Create({200, 200}, {300, 300}, 4));
    CHECK(ImgBinarizeRect(nibbles.Handle(), &odd, IMG_CONV_SET, 50, 128, IMG_RESENH_NO, &part) == ZOV_PARAMETER);
}

TEST_CASE("white letters on a shade are cut without its noise")
{
    FreshSettings settings;
    // Without inverting, the shade has to come out black and the letters white.
    settings->invert = IMG_INVERT_NO;
    for (const int shade : {125, 170}) { // the second is as good as paper for the thresholds of a zone
        CAPTURE(shade);
        std::mt19937 random(21);
        std::normal_distribution<double> noise(0, 3);
        const Bitmap text = text_like(random, 600, 600);
        CImage page;
        REQUIRE(page.Create({600, 600}, {300, 300}, 8));
        // The top 200 lines are light paper, and below them light letters stand on the shade. The
        // noise has a deviation of 3, and 230 lies 25 below the top of the range, more than eight
        // deviations, so the sum practically never leaves a byte.
        for (int y = 0; y < 600; y++)
            for (int x = 0; x < 600; x++)
                page.GetLineAddress(y)[x] = uint8_t((y < 200 || text.black(x, y) ? 230 : shade) + noise(random));
        tagZONE zone{};
        zone.type = '1';
        zone.rect = {24, 304, 560, 500};
        REQUIRE(page.InsertZone(0, &zone));
        HIMG cut = nullptr;
        REQUIRE(ImgGetOCRImg(page.Handle(), &cut) == ZOV_OK);
        const Bitmap after = bitmap_of(*CImage::CheckHandle(cut));
        int wrong = 0;
        // A pixel is wrong when it is as black as in the text pattern, because the letters are the
        // light part here.
        for (int y = zone.rect.top; y < zone.rect.bottom; y++)
            for (int x = zone.rect.left; x < zone.rect.right; x++)
                wrong += after.black(x, y) == text.black(x, y);
        // Allows less than one pixel in a hundred: the zone has 536 * 196 = 105056, so 1050 wrong
        // ones still pass.
        CHECK(100 * wrong < 536 * 196);
    }
}

TEST_CASE("zones keep their place whatever enlargement is set")
{
    FreshSettings settings;
    const RECT letter = {240, 240, 264, 264};
    tagZONE zone{};
    zone.type = '1';
    zone.rect = {100, 100, 500, 500};
    for (auto [resolution, enhancement] :
         {std::pair{300, IMG_RESENH_YES}, {150, IMG_RESENH_NO}, {150, IMG_RESENH_AUTO}}) {
        CAPTURE(resolution);
        CAPTURE(enhancement);
        settings->resolutionEnhancement = enhancement;
        CImage page;
        REQUIRE(page.Create({600, 600}, {resolution, resolution}, 8));
        // In a grey image set pixels are white and cleared ones black, the reverse of a 1-bit
        // page. So this makes white paper, and the next line a black letter.
        REQUIRE(page.SetRect(nullptr));
        REQUIRE(page.ClearRect(&letter));
        REQUIRE(page.InsertZone(0, &zone));
        CImage *bin = GetBinImg(&page, BIN_RECOGNITION);
        REQUIRE(bin);
        // Grows by the box of each component found, through the pointer handed to the callback. It
        // starts empty and must not draw the union towards 0, 0.
        RECT ink{};
        REQUIRE(ImageSegmentation(
            bin, nullptr,
            [](const RECT *box, int32_t, int32_t, void *all) {
                return RUnionRect(static_cast<RECT *>(all), static_cast<RECT *>(all), box);
            },
            &ink));
        // The edges are found in the recognition image and led back to the page. In an image twice
        // as wide, 240 lies at 480; one pixel is allowed for rounding and smoothing.
        for (auto [found, edge] : {std::pair{ink.left, letter.left},
                                   {ink.top, letter.top},
                                   {ink.right, letter.right},
                                   {ink.bottom, letter.bottom}})
            CHECK(std::abs(page.Bn2Or(found) - edge) <= 1);
    }
}

TEST_CASE("a locked recognition image stays")
{
    FreshSettings settings;
    CImage page;
    shaded_page(page, 300);
    CImage *bin = GetBinImg(&page, BIN_ENHANCED);
    REQUIRE(bin);
    // Held to the end of the test and released before the page is destroyed, as it is declared
    // after it.
    BitmapLock lock(bin);
    settings->brightness = 70;
    // New brightness would normally mean a new image, but someone may still be using the locked
    // pixels. So the old one is returned, even when another form is asked for.
    CHECK(GetBinImg(&page, BIN_ENHANCED) == bin);
    CHECK(GetBinImg(&page, BIN_RECOGNITION) == bin);
    CHECK(ImgRotate(page.Handle(), IMG_ROTATE_RIGHT) == ZOV_IMG_LOCKED);
    CHECK(ImgClearArea(page.Handle(), nullptr) == ZOV_IMG_LOCKED);
    // A refused rotation must leave no trace, not even in the angle that the page notes.
    CHECK(page.GetRotation() == 0);
}

TEST_CASE("whatever changes a page's pixels is seen by the next recognition")
{
    FreshSettings settings;
    std::mt19937 random(21);
    const Bitmap text = text_like(random, 600, 600);
    // Static, so that the lambda below can use it without a capture.
    static const uint8_t white[512] = {};
    const RECT word = {0, 0, 300, 100};
    const struct {
        const char *what;
        std::function<void(CImage &)> change;
    } changes[] = {
        {"erosion", [](CImage &page) { ImgErosion8(page.Handle()); }},
        {"dilation", [](CImage &page) { ImgDilatation4(page.Handle()); }},
        {"a filter", [](CImage &page) { ImgCustomFilt9(page.Handle(), white); }},
        {"a member", [&](CImage &page) { page.ClearRect(&word); }},
        {"a host that writes under a lock",
         [](CImage &page) {
             void *bits = nullptr;
             REQUIRE(ImgLockBitmap(page.Handle(), &bits) == ZOV_OK);
             // Goes straight to the memory, so only the lock and its release can tell the page
             // that its pixels changed. In a 1-bit image 0 is white.
             std::memset(bits, 0, size_t(page.BytesPerLine()) * 300);
             ImgUnlockBitmap(page.Handle());
         }},
    };
    for (const auto &c : changes) {
        CAPTURE(c.what);
        CImage page, fresh;
        fill_page(page, text);
        // Asks once before the change, so that there is a separate kept image that could be out of
        // date.
        REQUIRE(GetBinImg(&page, BIN_ENHANCED) != &page);
        c.change(page);
        // The copy is taken after the change and has no recognition image yet. What is made from
        // it shows what the changed page must give.
        REQUIRE(fresh.GetImageArea(&page, nullptr, nullptr, IMG_STRETCH_DELETE));
        CHECK(bitmap_of(*GetBinImg(&page, BIN_ENHANCED)).bits == bitmap_of(*GetBinImg(&fresh, BIN_ENHANCED)).bits);
    }
    CImage page;
    shaded_page(page, 300);
    REQUIRE(page.SetPalette(CImage::GreyRamp()));
    GetBinImg(&page, BIN_ENHANCED);
    // 256 entries of three bytes. The pixel values stay the same and only their colours change,
    // yet the page must now be read as blank.
    const std::vector<uint8_t> allWhite(768, 255);
    REQUIRE(ImgSetPalette(page.Handle(), allWhite.data()) == ZOV_OK);
    CHECK(bitmap_of(*GetBinImg(&page, BIN_ENHANCED)).bits == Bitmap(600, 600).bits);
}

TEST_CASE("a page may take its pixels from its own recognition image")
{
    FreshSettings settings;
    // The source belongs to the page that is about to be overwritten, and new pixels normally end
    // the life of the kept image. Each way must therefore have read the source before letting go
    // of it.
    const struct {
        const char *how;
        std::function<int32_t(CImage &, CImage &)> take;
    } ways[] = {
        {"Attach", [](CImage &page, CImage &bin) { return page.Attach(bin); }},
        {"AttachBitmap", [](CImage &page, CImage &bin) { return page.AttachBitmap(bin); }},
        {"GetImageArea",
         [](CImage &page, CImage &bin) { return page.GetImageArea(&bin, nullptr, nullptr, IMG_STRETCH_DELETE); }},
        {"ConvertImageArea",
         [](CImage &page, CImage &bin) {
             // Goes to 8 bits and back, so that the final pixels can be compared with the first.
             // The second image is asked for only after the first conversion, when it is made from
             // the new grey pixels.
             return page.ConvertImageArea(&bin, 8, nullptr) &&
                    page.ConvertImageArea(GetBinImg(&page, BIN_PLAIN), 1, nullptr);
         }},
        {"RotateImageArea",
         [](CImage &page, CImage &bin) { return page.RotateImageArea(&bin, nullptr, IMG_ROTATE_NO); }},
    };
    for (const auto &way : ways) {
        CAPTURE(way.how);
        CImage page;
        shaded_page(page, 300);
        CImage *bin = GetBinImg(&page, BIN_PLAIN);
        // Copied now, because the image may no longer exist once its pixels are taken.
        const Bitmap before = bitmap_of(*bin);
        CHECK(way.take(page, *bin));
        CHECK(bitmap_of(page).bits == before.bits);
    }
    HIMG page = nullptr, bin = nullptr;
    void *bits = nullptr;
    REQUIRE(ImgNew(600, 600, 300, 300, 8, &page) == ZOV_OK);
    REQUIRE(ImgGetBinImg(page, &bin) == ZOV_OK);
    REQUIRE(ImgLockBitmap(bin, &bits) == ZOV_OK);
    // A lock on the recognition image protects its page too: neither freeing nor creating anew may
    // pull the image away from its user. After the unlock the same call succeeds.
    CHECK(ImgFree(page) == ZOV_IMG_LOCKED);
    CHECK(!CImage::CheckHandle(page)->Create({10, 10}, {300, 300}, 8));
    CHECK(CImage::CheckHandle(bin));
    ImgUnlockBitmap(bin);
    CHECK(ImgFree(page) == ZOV_OK);
}
