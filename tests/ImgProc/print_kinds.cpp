// Print of a machine, of needles, and bar codes.
#include <ctime>
#include <doctest/doctest.h>
#include <functional>
#include <random>

#include "ImgProc/dots/needle_words.h"
#include "ImgProc/page_for_reading.h"
#include "ImgProc/set_text.h"
#include "img.h"
#include "imgapi.h"
#include "imgproc.h"

namespace {

constexpr int WIDTH = 2000, HEIGHT = 900;

PixPtr letters() { return set_text(WIDTH, HEIGHT); }

// Every pixel of a small text becomes a dot. Needles stand 1/72 inch apart, and their dots touch when the ribbon is new.
PixPtr needles(double radius)
{
    constexpr double APART = 300.0 / 72;
    const PixPtr text(set_text(WIDTH, HEIGHT)), small(pixReduceRankBinaryCascade(text.get(), 2, 2, 0, 0));
    PixPtr page(pixCreate(WIDTH, HEIGHT, 1));
    const int reach = int(radius) + 1;
    for (int y = 0; y < pixGetHeight(small.get()); ++y) {
        for (int x = 0; x < pixGetWidth(small.get()); ++x) {
            l_uint32 black = 0;
            pixGetPixel(small.get(), x, y, &black);
            const double cx = x * APART, cy = y * APART;
            for (int j = int(cy) - reach; black && j <= cy + reach; ++j)
                for (int i = int(cx) - reach; i <= cx + reach; ++i)
                    if ((i - cx) * (i - cx) + (j - cy) * (j - cy) <= radius * radius)
                        pixSetPixel(page.get(), i, j, 1);
        }
    }
    return page;
}

// Bars and gaps of one to three modules.
PixPtr bars(int height, int module)
{
    PixPtr page(pixCreate(WIDTH, HEIGHT, 1));
    std::mt19937 random(3);
    for (int x = 300, bar = 0; bar < 30; ++bar) {
        const int width = module * int(1 + random() % 3);
        pixRasterop(page.get(), x, 200, width, height, PIX_SET, nullptr, 0, 0);
        x += width + module * int(1 + random() % 3);
    }
    return page;
}

PixPtr bars_and_specks()
{
    constexpr int SPECKS = 200, SIZE = 4;
    PixPtr page = bars(200, 4);
    std::mt19937 random(5);
    for (int i = 0; i < SPECKS; ++i)
        pixRasterop(page.get(), int(random() % WIDTH), int(random() % HEIGHT), SIZE, SIZE, PIX_SET, nullptr, 0, 0);
    return page;
}

// As on receipts.
PixPtr letters_and_bars()
{
    constexpr int TOP = 180, BOTTOM = 420;
    PixPtr page = letters();
    const PixPtr code = bars(200, 4);
    pixRasterop(page.get(), 0, TOP, WIDTH, BOTTOM - TOP, PIX_SRC, code.get(), 0, TOP);
    return page;
}

// Grey letters on a page without grey.
PixPtr crumbs()
{
    constexpr int GREY = 90;
    const PixPtr text(letters()), grey(pixConvert1To8(nullptr, text.get(), 255, GREY));
    return PixPtr(pixDitherToBinary(grey.get()));
}

PixPtr nothing() { return PixPtr(pixCreate(WIDTH, HEIGHT, 1)); }

} // namespace

TEST_CASE("kinds of print are told apart, zone by zone and as a page")
{
    const struct {
        const char *name;
        std::function<PixPtr()> draw;
        int32_t method, byDots; // byDots: the detector that only knows dots
    } cases[] = {
        {"set text", letters, FM_OMNIFONT, FM_OMNIFONT},
        {"grey text", crumbs, FM_OMNIFONT, -1},
        {"dots that touch", [] { return needles(2.2); }, FM_DOT9, -1},
        {"single dots", [] { return needles(1.6); }, FM_DOT9, FM_DOT9},
        {"a bar code", [] { return bars(200, 4); }, FM_BARCODE, -1},
        {"a low bar code", [] { return bars(60, 3); }, FM_BARCODE, -1},
        {"a bar code on dirty paper", bars_and_specks, FM_BARCODE, FM_DEFAULT},
        {"a bar code amid text", letters_and_bars, FM_OMNIFONT, -1},
        {"nothing", nothing, FM_DEFAULT, FM_DEFAULT},
    };
    PixPtr sheet(pixCreate(WIDTH, HEIGHT * int(std::size(cases)), 1));
    const auto zone_at = [](int place) {
        tagZONE zone{};
        zone.rect = {0, place * HEIGHT, WIDTH, (place + 1) * HEIGHT};
        zone.type = '1';
        return zone;
    };
    int place = 0;
    for (const auto &example : cases) {
        CAPTURE(std::string(example.name));
        const PixPtr part = example.draw();
        pixRasterop(sheet.get(), 0, place++ * HEIGHT, WIDTH, HEIGHT, PIX_SRC, part.get(), 0, 0);
        const auto page = image_of(part.get());
        const tagZONE whole = zone_at(0);
        REQUIRE(page->InsertZone(0, &whole));
        int32_t method = -1, decided = 0;
        CHECK(OcrTypeDetection(page.get(), &method) == ZOV_OK);
        CHECK(method == example.method);
        CHECK(page->Zone(0).fm == FM_DEFAULT);
        CHECK(DotTypeDetection(page.get(), &method, &decided) == ZOV_OK);
        if (example.byDots >= 0)
            CHECK(method == example.byDots);
        CHECK(decided == (example.byDots != FM_DEFAULT));
    }

    const auto page = image_of(sheet.get());
    for (int i = 0; i < place; ++i) {
        const tagZONE zone = zone_at(i);
        REQUIRE(page->InsertZone(i, &zone));
    }
    page->SetZoneFM(0, FM_BRAILLE); // what a host has settled stays
    CHECK(OcrTypeDetection(page.get(), nullptr) == ZOV_OK);
    CHECK(page->Zone(0).fm == FM_BRAILLE);
    for (int i = 1; i < place; ++i)
        CHECK(page->Zone(i).fm == cases[i].method);
}

TEST_CASE("dots in rows, in colour or in pictures are no letters of dots")
{
    PixPtr leaders(pixCreate(WIDTH, HEIGHT, 1));
    for (int y = 50; y < HEIGHT; y += 50)
        for (int x = 50; x < WIDTH - 50; x += 32)
            pixRasterop(leaders.get(), x, y, 4, 4, PIX_SET, nullptr, 0, 0);
    const PixPtr dotted = needles(1.6);
    const struct {
        const char *name;
        Pix *page;
        char type;
        uint8_t flags, colour;
        int32_t method;
    } cases[] = {{"leaders", leaders.get(), '1', 0, 0, FM_OMNIFONT},
                 {"a picture", dotted.get(), 'g', 0, 0, FM_DEFAULT},
                 {"marked as print", dotted.get(), '1', 1, 0, FM_OMNIFONT},
                 {"in colour", dotted.get(), '1', 0, 200, FM_OMNIFONT}};
    for (const auto &example : cases) {
        CAPTURE(std::string(example.name));
        const auto page = image_of(example.page);
        tagZONE zone{};
        zone.rect = page->Bounds();
        zone.type = example.type;
        REQUIRE(page->InsertZone(0, &zone));
        page->SetZoneZflags(0, example.flags);
        if (example.colour)
            page->SetZoneColor(0, 1, example.colour, 0, 0);
        int32_t method = -1, decided = 0;
        CHECK(DotTypeDetection(page.get(), &method, &decided) == ZOV_OK);
        CHECK(method == example.method);
    }
}

TEST_CASE(
    "dots of a needle printer are joined to strokes; those that lead to a figure stay, and the grains of photographs")
{
    constexpr int SIDE = 1500, HALF = SIDE / 2, STEP = 11;
    PixPtr contents = set_text(SIDE, SIDE);
    pixRasterop(contents.get(), HALF, 0, HALF, SIDE, PIX_CLR, nullptr, 0, 0);
    for (int y = 100; y < SIDE; y += 40)
        for (int x = HALF; x < SIDE - STEP; x += STEP)
            pixRasterop(contents.get(), x, y, 4, 4, PIX_SET, nullptr, 0, 0);
    const PixPtr dotted = needles(1.6);
    PixPtr photograph = set_text(SIDE, SIDE);
    pixRasterop(photograph.get(), HALF, 0, HALF, SIDE, PIX_CLR, nullptr, 0, 0);
    std::mt19937 random(1);
    for (int i = 0; i < 3000; ++i) // grains, one below the other as in blades of grass
        for (int x = HALF + int(random() % (HALF - 9)), y = int(random() % SIDE), end = y + 4 * STEP / 2; y < end;
             y += 5)
            pixRasterop(photograph.get(), x, y, 3, 3, PIX_SET, nullptr, 0, 0);
    for (const auto &[page, isNeedlePrint] :
         {std::pair{dotted.get(), true}, {contents.get(), false}, {photograph.get(), false}}) {
        CAPTURE(isNeedlePrint);
        bool joined = false;
        CHECK(JoinDots(image_of(page).get(), joined) == ZOV_OK);
        CHECK(joined == isNeedlePrint);
        if (!isNeedlePrint)
            CHECK(find_needle_words(image_of(page).get(), true).empty());
    }
}

TEST_CASE("dots of a needle printer make the same strokes, whatever resolution their page claims")
{
    const PixPtr dotted = needles(1.6);
    std::vector<int> inks;
    for (const int resolution : {300, 166, 500}) {
        const auto dots = image_of(dotted.get());
        CImage page;
        REQUIRE(page.Create(dots->Size(), {resolution, resolution}, 1));
        REQUIRE(page.CopyRect(nullptr, dots.get(), nullptr, IMG_STRETCH_DELETE));
        bool joined = false;
        CHECK(JoinDots(&page, joined) == ZOV_OK);
        CHECK(joined);
        int ink = 0;
        for (int y = 0; y < page.Height(); ++y)
            for (int x = 0; x < page.Width(); ++x)
                ink += page.GetPixel(x, y);
        inks.push_back(ink);
    }
    CHECK(inks[1] == doctest::Approx(inks[0]).epsilon(0.05));
    CHECK(inks[2] == doctest::Approx(inks[0]).epsilon(0.05));
}

TEST_CASE("a page of needle print keeps its letters when specks are taken away")
{
    const PixPtr dotted(pixRead(QV_PAGES "/stock-list-needles.tif"));
    REQUIRE(dotted);
    const auto page = image_of(dotted.get());
    REQUIRE(Despeckle(page->Handle()) == ZOV_OK);
    const PixPtr cleaned = to_pix(bitmap_of(*page));
    CHECK(agreement(dotted.get(), cleaned.get()) > 0.95);
}

TEST_CASE("needle print becomes strokes also where specks are to stay")
{
    const PixPtr dotted(pixRead(QV_PAGES "/stock-list-needles.tif"));
    REQUIRE(dotted);
    std::vector<Bitmap> strokes;
    for (const int despeckle : {0, 1}) {
        const auto page = image_of(dotted.get());
        ImgSetDespeckle(despeckle);
        HIMG bin = nullptr;
        REQUIRE(ImgGetBinImg(page->Handle(), &bin) == ZOV_OK);
        strokes.push_back(bitmap_of(*CImage::CheckHandle(bin)));
    }
    CHECK(strokes[0].bits == strokes[1].bits);
}

TEST_CASE("a page that claims millions of dots in an inch is prepared as fast as any")
{
    constexpr int CLAIM = 16711980;
    const auto dots = image_of(needles(1.6).get());
    CImage page;
    REQUIRE(page.Create(dots->Size(), {CLAIM, CLAIM}, 1));
    REQUIRE(page.CopyRect(nullptr, dots.get(), nullptr, IMG_STRETCH_DELETE));
    bool joined = true;
    const std::clock_t start = std::clock(); // of the processor's time
    CHECK(JoinDots(&page, joined) == ZOV_OK);
    CHECK(!joined);
    CHECK(std::clock() - start < 10 * CLOCKS_PER_SEC); // minutes, where the claim is believed
}

TEST_CASE("grey needle print is as dark in its first lines as below")
{
    const PixPtr dotted = needles(1.45), grey = scan(dotted.get(), 0);
    CImage page;
    fill_page(page, from_pix(grey.get()), 8);
    HIMG strokes = nullptr;
    REQUIRE(ImgGetOCRImg(page.Handle(), &strokes) == ZOV_OK);
    CImage &black = *CImage::CheckHandle(strokes);
    const auto density = [&](int top, int bottom) { // against the dots
        int ink = 0, dots = 0;
        for (int y = top; y < bottom; ++y)
            for (int x = 0; x < WIDTH; ++x) {
                l_uint32 dot = 0;
                pixGetPixel(dotted.get(), x, y, &dot);
                ink += black.GetPixel(x, y);
                dots += int(dot);
            }
        return double(ink) / double(dots);
    };
    CHECK(density(0, HEIGHT / 3) == doctest::Approx(density(HEIGHT / 3, HEIGHT)).epsilon(0.1));
}

TEST_CASE("needle print whose dots touch here and there makes no blots")
{
    const PixPtr dotted(pixRead(QV_TEST_DATA "/touching_dots.png"));
    REQUIRE(dotted);
    const auto page = image_of(dotted.get());
    bool joined = false;
    CHECK(JoinDots(page.get(), joined) == ZOV_OK);
    int dots = 0, ink = 0;
    pixCountPixels(dotted.get(), &dots, nullptr);
    for (int y = 0; y < page->Height(); ++y)
        for (int x = 0; x < page->Width(); ++x)
            ink += page->GetPixel(x, y);
    CHECK(2 * ink < 3 * dots);
}
