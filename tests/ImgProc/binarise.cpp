// Black and white out of grey: thresholds for the whole page and ones that follow it.

#include <cmath>
#include <cstring>
#include <doctest/doctest.h>
#include <functional>

#include "IMG/image_calls.h"
#include "IMG/pages.h"
#include "ImgProc/black_white/letter_count.h"
#include "ImgProc/black_white/pale_print.h"
#include "ImgProc/page_for_reading.h"
#include "imgapi.h"
#include "imgproc.h"
#include "set_text.h"

namespace {

std::unique_ptr<CImage> grey_image(const Bitmap &pixels)
{
    auto image = std::make_unique<CImage>();
    fill_page(*image, pixels, 8);
    return image;
}

Bitmap grey(int width, int height, uint8_t value)
{
    Bitmap pixels(width, height, 8);
    std::fill(pixels.bits.begin(), pixels.bits.end(), value);
    return pixels;
}

} // namespace

TEST_CASE("a shaded page comes out as clean as by tiled Sauvola thresholds")
{
    const PixPtr clean = set_text(1600, 2200);
    for (double shade : {0.0, 0.4, 0.7}) {
        CAPTURE(shade);
        const PixPtr page = scan(clean.get(), shade);
        const auto image = grey_image(from_pix(page.get()));
        CImage result;
        REQUIRE(ImgConvert2BW(image.get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
        const double ours = agreement(to_pix(bitmap_of(result)).get(), clean.get());

        Pix *cut = nullptr;
        pixSauvolaBinarizeTiled(page.get(), 8, 0.34f, 4, 5, nullptr, &cut);
        const PixPtr sauvola(cut);
        CHECK(ours > 0.94);
        CHECK(ours >= agreement(sauvola.get(), clean.get()));
    }
}

TEST_CASE("faint print comes out whole, noise on blank paper does not come out")
{
    const PixPtr clean = set_text(1600, 2200);
    const PixPtr page = scan(clean.get(), 0);
    const Bitmap print = from_pix(page.get());
    Bitmap faint = print, blank = print;
    std::mt19937 random(3);
    std::normal_distribution<double> noise(0, 4);
    CImage result;
    for (const auto &[contrast, grain] : {std::pair{38, 0.0}, {28, 0.5}}) {
        CAPTURE(contrast);
        for (size_t i = 0; i < print.bits.size(); ++i) // ink on paper of 248
            faint.bits[i] =
                uint8_t(std::clamp(248 - contrast * (235 - print.bits[i]) / 175 + grain * noise(random), 0.0, 255.0));
        REQUIRE(ImgConvert2BW(grey_image(faint).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
        CHECK(agreement(to_pix(bitmap_of(result)).get(), clean.get()) > 0.88);
    }
    for (uint8_t &grey : blank.bits)
        grey = uint8_t(std::clamp(240 + noise(random), 0.0, 255.0));
    REQUIRE(ImgConvert2BW(grey_image(blank).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
    l_int32 black = 0;
    pixCountPixels(to_pix(bitmap_of(result)).get(), &black, nullptr);
    CHECK(black < 1600 * 2200 / 1000);
}

TEST_CASE("beside the black border of a scan faint print is kept, and what shows through the sheet is not")
{
    constexpr int WIDTH = 800, HEIGHT = 1100, BORDER = 60, CONTRAST = 28;
    for (const bool isBehind : {false, true}) {
        CAPTURE(isBehind);
        const PixPtr clean = set_text(WIDTH, HEIGHT);
        if (isBehind)
            pixFlipLR(clean.get(), clean.get());
        Bitmap page = from_pix(scan(clean.get(), 0).get());
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                page.line(y)[x] = std::min(x, y) < BORDER ? 0 : uint8_t(248 - CONTRAST * (235 - page.line(y)[x]) / 175);
        CImage result;
        PageLook look;
        REQUIRE(convert_and_judge(grey_image(page).get(), 50, IMG_RESENH_NO, &result, look, false) == ZOV_OK);
        for (const RECT &border : {RECT{0, 0, WIDTH, BORDER}, RECT{0, 0, BORDER, HEIGHT}})
            CHECK(result.ClearRect(&border));
        const double found = agreement(to_pix(bitmap_of(result)).get(), clean.get());
        CHECK((isBehind ? found < 0.05 : found > 0.7));
    }
}

TEST_CASE("letters whose strokes are thinner than a pixel of the scan stay whole, faded ones on grainy paper, too")
{
    const PixPtr thin(pixThinConnected(set_text(1600, 2200).get(), L_THIN_FG, 8, 0)), scan(pixScaleToGray2(thin.get()));
    const auto marks = [](Pix *page) {
        l_int32 count = 0;
        pixCountConnComp(page, 8, &count);
        return count;
    };
    const struct {
        int paper;
        double ink, grain;
    } cases[] = {{255, 1, 0}, {240, 0.7, 9}};
    for (const auto &c : cases) {
        CAPTURE(c.grain);
        std::mt19937 random(5);
        std::normal_distribution<double> noise(0, 1);
        Bitmap page = from_pix(scan.get());
        for (uint8_t &grey : page.bits)
            grey = uint8_t(std::clamp(c.paper - c.ink * (255 - grey) + c.grain * noise(random), 0.0, 255.0));
        CImage result;
        PageLook look;
        REQUIRE(convert_and_judge(grey_image(page).get(), 50, IMG_RESENH_NO, &result, look, false) == ZOV_OK);
        CHECK(marks(to_pix(bitmap_of(result)).get()) < marks(thin.get()) * 6 / 5);
    }
}

TEST_CASE("the noise of a photograph in dim light is no print")
{
    constexpr int PAPER = 120, CONTRAST = 84, PRINT = 235 - 60; // levels
    Bitmap photograph = from_pix(scan(set_text(1600, 2200).get(), 0).get());
    std::mt19937 random(3);
    std::normal_distribution<double> noise(0, 13);
    double grain = 0;
    for (uint8_t &grey : photograph.bits) {
        grain = 0.6 * grain + noise(random);
        grey = uint8_t(std::clamp(PAPER - CONTRAST * (235 - grey) / PRINT + grain, 0.0, 255.0));
    }
    CImage result;
    PageLook look;
    REQUIRE(convert_and_judge(grey_image(photograph).get(), 50, IMG_RESENH_NO, &result, look, false) == ZOV_OK);
    CHECK(!look.thinStrokes);
}

TEST_CASE("the pale stripes of a table stay white, however few letters stand beside them")
{
    const Bitmap print = from_pix(scan(set_text(800, 250).get(), 0).get());
    std::mt19937 random(4);
    std::normal_distribution<double> noise(0, 3);
    Bitmap page = grey(800, 1100, 0);
    for (int y = 0; y < 1100; ++y)
        for (int x = 0; x < 800; ++x)
            page.line(y)[x] = y < 250 ? print.line(y)[x] : uint8_t((y / 29 % 2 ? 222 : 246) + noise(random));
    CImage result;
    REQUIRE(ImgConvert2BW(grey_image(page).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_YES, &result) == ZOV_OK);
    CHECK(black_pixels(LockedPixels(&result), {0, 520, 1600, 2200}) < 1600 * 1680 / 100);
}

TEST_CASE("grey bars are white to their ends, behind their print and beside it")
{
    static constexpr int TOPS[] = {300, 790, 1240, 1733}; // they end at several heights in a cell, and lie askew
    std::mt19937 random(5);
    std::normal_distribution<double> noise(0, 2);
    Bitmap page = grey(1600, 2200, 0);
    const auto level = [](int x, int y) {
        const bool isLetter = x > 100 && x < 700 && x % 22 < 7;
        int nearest = 2200;
        for (const int top : TOPS) {
            const int inBar = y + x / 300 - top;
            if (inBar == -1 || inBar == 60) // soft edges
                return 199;
            if (inBar >= 0 && inBar < 60)
                return isLetter && inBar > 15 && inBar < 45 ? 20 : 160;
            nearest = std::min(nearest, std::abs(inBar));
        }
        return isLetter && y % 50 < 30 && nearest > 130 ? 20 : 238;
    };
    for (int y = 0; y < 2200; ++y)
        for (int x = 0; x < 1600; ++x)
            page.line(y)[x] = uint8_t(level(x, y) + noise(random));
    CImage result;
    REQUIRE(ImgConvert2BW(grey_image(page).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
    const LockedPixels cut(&result);
    for (const int top : TOPS) {
        CAPTURE(top);
        CHECK(black_pixels(cut, {720, top - 40, 1600, top + 100}) == 0);
        CHECK(black_pixels(cut, {100, top + 16, 700, top + 40}) > 0);
    }
}

// Pure black and white leaves no choice, so every line must come out once, complete and in its place.
TEST_CASE("local thresholds keep every line at all heights and widths")
{
    std::mt19937 random(2);
    auto checkSize = [&](int width, int height) {
        CAPTURE(width);
        CAPTURE(height);
        const Bitmap pattern = noise(random, width, height, 0.4);
        Bitmap pixels(width, height, 8), expected(width, height);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                pixels.line(y)[x] = pattern.black(x, y) ? 0 : 255;
                if (pattern.black(x, y))
                    expected.set(x, y);
            }
        CImage result;
        REQUIRE(ImgConvert2BW(grey_image(pixels).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
        CHECK(bitmap_of(result).bits == expected.bits);
    };
    for (int height : {1, 2, 63, 64, 65, 127, 128, 191, 192, 193, 257, 400})
        checkSize(70, height);
    for (int width = 1; width <= 200; ++width)
        checkSize(width, 66);
}

TEST_CASE("an empty page takes its threshold from the hint, blank paper in shadow stays white")
{
    CImage result;
    auto cut = [&](const Bitmap &pixels, int mode) {
        REQUIRE(ImgConvert2BW(grey_image(pixels).get(), mode, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
        return bitmap_of(result);
    };
    CHECK(cut(grey(100, 100, 127), IMG_CONV_AUTO).black(50, 50));
    CHECK_FALSE(cut(grey(100, 100, 128), IMG_CONV_AUTO).black(50, 50));

    // One dark bar on light paper; below it the paper falls from 230 to 80, and a black area follows.
    Bitmap page = grey(640, 1280, 230);
    for (int y = 0; y < 1280; ++y)
        std::fill_n(page.line(y), 640, uint8_t(y > 1100 ? 10 : 230 - std::max(y - 100, 0) * 3 / 20));
    for (int y = 40; y < 60; ++y)
        std::fill_n(page.line(y), 640, uint8_t(30));
    const Bitmap bw = cut(page, IMG_CONV_AUTO);
    CHECK(bw.black(300, 50));
    for (int y : {80, 400, 800, 1000})
        CHECK_FALSE(bw.black(300, y));
    CHECK(bw.black(300, 1250));
}

TEST_CASE("one threshold falls in the gap after the best split")
{
    const struct {
        std::vector<uint8_t> values;
        int threshold;
    } cases[] = {
        {{60, 200}, 130},
        {{200}, 128},
        {{0, 255}, 128},
        {{10, 12, 240, 250}, 130},
    };
    for (const auto &c : cases) {
        Bitmap pixels(64, 200, 8);
        for (size_t i = 0; i < pixels.bits.size(); ++i)
            pixels.bits[i] = c.values[i / 8 % c.values.size()];
        const auto image = grey_image(pixels);
        CImage out;
        uint16_t threshold = 0;
        REQUIRE(ImageCutGlobal(&out, image.get(), &threshold, nullptr) == 1);
        CHECK(threshold == c.threshold);
        const Bitmap bw = bitmap_of(out);
        for (int x = 0; x < 64; ++x)
            CHECK(bw.black(x, 199) == (pixels.line(199)[x] < threshold));
    }
    CImage bits;
    fill_page(bits, Bitmap(8, 8));
    uint16_t threshold = 0;
    CHECK(ImageCutGlobal(nullptr, &bits, &threshold, nullptr) == 0);
    CHECK(GetImgErrorCode() == ZOV_IMG_DEPTH);
}

TEST_CASE("areas are cut alone, and thresholds beyond white leave nothing white but white")
{
    Bitmap pixels(16, 4, 8);
    for (int i = 0; i < 64; ++i)
        pixels.bits[i] = uint8_t(4 * i);
    const auto image = grey_image(pixels);
    CImage out;
    const RECT rect = {3, 1, 13, 3};
    REQUIRE(ImageCutThreshold(&out, image.get(), 100, &rect) == 1);
    const Bitmap part = bitmap_of(out);
    REQUIRE(part.width == 10);
    for (int y = 0; y < 2; ++y)
        for (int x = 0; x < 10; ++x)
            CHECK(part.black(x, y) == (4 * ((y + 1) * 16 + x + 3) < 100));
    REQUIRE(ImageCutThreshold(&out, image.get(), 256, nullptr) == 1);
    CHECK(bitmap_of(out).black(15, 3)); // 252
    const RECT outside = {3, 1, 17, 3};
    CHECK(ImageCutThreshold(&out, image.get(), 100, &outside) == 0);
    CHECK(GetImgErrorCode() == ZOV_IMG_RECT);
}

TEST_CASE("capping lowers the paper to its threshold and keeps the ink")
{
    Bitmap pixels = grey(128, 128, 220);
    for (int y = 20; y < 100; y += 10)
        std::fill_n(pixels.line(y), 128, uint8_t(40));
    const auto image = grey_image(pixels);
    REQUIRE(ImageCutT(image.get()) == 1);
    const Bitmap capped = bitmap_of(*image);
    CHECK(capped.line(20)[64] == 40);
    CHECK(capped.line(25)[64] > 40);
    CHECK(capped.line(25)[64] < 220);
}

TEST_CASE("zones follow their page into another size")
{
    CImage page, half;
    fill_page(page, Bitmap(200, 100));
    fill_page(half, Bitmap(100, 50));
    const struct {
        RECT before, after;
    } zones[] = {
        {{20, 10, 200, 100}, {10, 5, 99, 49}},
        {{-6, -4, 60, 60}, {0, 0, 30, 30}}, // one that a step drew too wide takes no other with it
        {{199, 0, 200, 1}, {98, 0, 99, 1}}, // a single pixel at the edge keeps one, and the others their place
        {{40, 40, 60, 60}, {20, 20, 30, 30}},
    };
    for (const auto &[before, after] : zones) {
        tagZONE zone{};
        zone.rect = before;
        zone.type = '1';
        REQUIRE(page.InsertZone(page.ZoneCount(), &zone) == 1);
    }
    REQUIRE(half.CopyZones(&page, 0.5f) == 1);
    for (int i = 0; i < int(std::size(zones)); ++i)
        CHECK(std::memcmp(&half.Zone(i).rect, &zones[i].after, sizeof(RECT)) == 0);
    CHECK(half.CopyZones(&page, 0) == 0);
    CHECK(half.CopyZones(&page, 6) == 0); // would begin outside
}

// Ink and paper of office pages: a heading, a line and a word in grey among black ones.
TEST_CASE("print much paler than the print around it comes out as well")
{
    constexpr int WIDTH = 1600, HEIGHT = 2200, BLACK = 20, PALE = 150, PAPER = 250;
    const PixPtr text = set_text(WIDTH, HEIGHT);
    const Bitmap ink = from_pix(text.get());
    const auto isBlank = [&](int y) {
        return std::all_of(ink.line(y), ink.line(y) + WIDTH / 8, [](uint8_t b) { return !b; });
    };
    int top = 1500, bottom; // of a line of text
    while (!isBlank(top) || isBlank(top + 1))
        ++top;
    for (bottom = top + 1; !isBlank(bottom);)
        ++bottom;
    const RECT pale[] = {{0, 0, WIDTH, 260}, {400, 700, 900, 1100}, {0, top, WIDTH, bottom}};
    Bitmap page = grey(WIDTH, HEIGHT, PAPER);
    const auto isPale = [&](int x, int y) {
        return std::any_of(std::begin(pale), std::end(pale),
                           [=](const RECT &r) { return x >= r.left && x < r.right && y >= r.top && y < r.bottom; });
    };
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            if (ink.black(x, y))
                page.line(y)[x] = isPale(x, y) ? PALE : BLACK;
    CImage result;
    REQUIRE(ImgConvert2BW(grey_image(page).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
    const Bitmap cut = bitmap_of(result);
    for (const RECT &r : pale) {
        CAPTURE(r.top);
        int all = 0, kept = 0;
        for (int y = r.top; y < r.bottom; ++y)
            for (int x = r.left; x < r.right; ++x)
                if (ink.black(x, y))
                    ++all, kept += cut.black(x, y);
        CHECK(kept > 0.9 * all);
    }
}

// As programs save pages in few colours: no edge has a shade of its own.
TEST_CASE("a page in one even grey keeps its print, and the numbers of its list, when its lines are cut as they come")
{
    constexpr int WIDTH = 1600, HEIGHT = 1200, PALE = 170, PAPER = 255;
    const PixPtr text = set_text(WIDTH, HEIGHT);
    Bitmap ink = from_pix(text.get());
    int top = 0;
    while (std::all_of(ink.line(top), ink.line(top) + WIDTH / 8, [](uint8_t b) { return !b; }))
        ++top;
    const RECT number = {64, top + 2, 72, top + 26}; // the text begins at 133
    for (int y = number.top; y < number.bottom; ++y)
        ink.line(y)[number.left / 8] = 0xFF;
    void *converter = nullptr;
    REQUIRE(StartConv({WIDTH, HEIGHT}, 8, {300, 300}, 0, IMG_CONV_AUTO, 0, 50, IMG_RESENH_NO, &converter) == ZOV_OK);
    for (int y = 0; y < HEIGHT; ++y) {
        std::vector<uint8_t> line(WIDTH, PAPER);
        for (int x = 0; x < WIDTH; ++x)
            line[size_t(x)] = ink.black(x, y) ? PALE : PAPER;
        REQUIRE(LineConv(converter, line.data()) == ZOV_OK);
    }
    CImage result;
    REQUIRE(StopConv(converter, &result) == ZOV_OK);
    const LockedPixels cut(&result);
    CHECK(black_pixels(cut, number) == Area(number));
    int64_t all = 0;
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            all += ink.black(x, y);
    CHECK(black_pixels(cut, result.Bounds()) > 0.98 * double(all));
}

TEST_CASE("the large pale figure of a step comes out though it stands alone")
{
    Bitmap page = grey(1600, 900, 244);
    const auto fill = [&](const RECT &r, uint8_t level) {
        for (int y = r.top; y < r.bottom; ++y)
            std::fill(page.line(y) + r.left, page.line(y) + r.right, level);
    };
    for (int line = 0; line < 4; ++line)
        for (int x = 400; x < 1400; x += 30)
            fill({x, 200 + 50 * line, x + 18, 230 + 50 * line}, 20);
    const RECT one = {216, 210, 232, 285};
    fill(one, 155);
    CImage result;
    REQUIRE(ImgConvert2BW(grey_image(page).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
    CHECK(black_pixels(LockedPixels(&result), one) == Area(one));
}

TEST_CASE("pale print that stands alone is a figure when paper follows it, and a piece of a tint when the tint goes on")
{
    constexpr int WIDTH = 256, HEIGHT = 256, CELL = LocalThresholds::CELL_SIZE;
    const RECT one = {112, 80, 128, 160}; // ends where a cell does
    for (const auto &[nextThreshold, isFigure] : {std::pair{233, true}, {195, false}}) {
        CAPTURE(nextThreshold);
        std::vector<uint8_t> thresholds(WIDTH / LocalThresholds::STEP, 234);
        std::fill_n(&thresholds[size_t(one.right / LocalThresholds::STEP)], CELL / LocalThresholds::STEP,
                    nextThreshold);
        PalePrint print({WIDTH, HEIGHT}, {300, 300});
        Bitmap pale(WIDTH, HEIGHT);
        const std::vector<uint8_t> dark(WIDTH / 8);
        for (int y = 0; y < HEIGHT; ++y) {
            if (y >= one.top && y < one.bottom)
                std::fill(pale.line(y) + one.left / 8, pale.line(y) + one.right / 8, 0xFF);
            print.take(y, {nullptr, nullptr, pale.line(y), dark.data(), thresholds.data()});
        }
        CImage page;
        REQUIRE(page.Create({WIDTH, HEIGHT}, {300, 300}, 1));
        REQUIRE(page.ClearRect(nullptr));
        print.add_to(&page);
        CHECK(black_pixels(LockedPixels(&page), one) == (isFigure ? Area(one) : 0));
    }
}

// The scanner's white shows beside the sheet, and the print lies in the middle.
TEST_CASE("a tinted sheet is one ground: white behind dark print, black behind white print")
{
    struct Sheet {
        uint8_t ground, print;
    };
    constexpr int WIDTH = 1600, HEIGHT = 2200;
    const Bitmap text = from_pix(set_text(WIDTH, HEIGHT).get());
    for (const auto &[ground, print] : {Sheet{135, 40}, Sheet{60, 240}}) {
        CAPTURE(int(ground));
        Bitmap page = grey(WIDTH, HEIGHT, ground);
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                if (x < 20 + y / 50)
                    page.line(y)[x] = 245;
                else if (y > 900 && y < 1400 && text.black(x, y))
                    page.line(y)[x] = print;
        CImage result;
        REQUIRE(ImgConvert2BW(grey_image(page).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
        const Bitmap cut = bitmap_of(result);
        int wrong = 0;
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 100; x < WIDTH; ++x)
                wrong += page.line(y)[x] == ground && cut.black(x, y) != (print > ground);
        CHECK(wrong == 0);
    }
}

// The shades of a picture above them lead the thresholds astray.
TEST_CASE("white words on a dark panel stay whole where little print stands around them")
{
    constexpr int WIDTH = 1600, HEIGHT = 2200, PANEL = 700;
    const Bitmap text = from_pix(set_text(WIDTH, HEIGHT).get());
    Bitmap page = grey(WIDTH, HEIGHT, 240);
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < PANEL; ++x)
            if (x > 150 && x < 610 && y > 200 && y < 500)
                page.line(y)[x] = uint8_t(57 + (x - 150) / 8);
            else if (x < 400 && y / 100 % 5 == 2 && text.black(x, y))
                page.line(y)[x] = uint8_t(240 - 15 * (x % 8));
            else
                page.line(y)[x] = 57;
    CImage result;
    REQUIRE(ImgConvert2BW(grey_image(page).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
    const Bitmap cut = bitmap_of(result);
    int wrong = 0;
    for (int y = 600; y < HEIGHT; ++y)
        for (int x = 0; x < PANEL; ++x)
            wrong += cut.black(x, y) != (page.line(y)[x] == 57);
    CHECK(wrong == 0);
}

TEST_CASE("the pattern of certificates, squared paper and stripes is ground, and so are fibres, pale print is none")
{
    constexpr int WIDTH = 1600, HEIGHT = 2200, BLACK = 30, PALE = 195, PAPER = 240;
    const Bitmap text = from_pix(set_text(WIDTH, HEIGHT).get());
    // Short and thin, in several shades.
    const auto shade_of_fibre = [](int x, int y) {
        constexpr int APART = 40, SHADES[] = {172, 194, 199, 220};
        const uint32_t random = uint32_t(x / APART * 7919 + y / APART * 104729) * 2654435761u >> 8;
        const int left = int(random % 30), top = int(random / 32 % 20);
        const bool isFibre = x % APART >= left && x % APART < left + 3 && y % APART >= top && y % APART < top + 16;
        return isFibre ? SHADES[random / 1024 % 4] : 0;
    };
    const struct {
        const char *name;
        std::function<int(int x, int y)> shade; // 0 for paper
        bool isGround;
    } cases[] = {{"waves",
                  [](int x, int y) { return std::abs(std::sin(y / 9.0 + 4 * std::sin(x / 70.0))) < 0.12 ? PALE : 0; },
                  true},
                 {"squares", [](int x, int y) { return (x % 60 < 3 || y % 60 < 3) ? PALE : 0; }, true},
                 {"stripes", [](int x, int y) { return (x + y) % 160 < 80 ? PALE : 0; }, true},
                 {"fibres", shade_of_fibre, true},
                 {"print", [&](int x, int y) { return y >= 900 && text.black(x, y) ? PALE : 0; }, false}};
    for (const auto &c : cases) {
        CAPTURE(std::string(c.name));
        Bitmap page = grey(WIDTH, HEIGHT, PAPER);
        const auto isPrint = [&](int x, int y) { return text.black(x, y) && (y < 900 || !c.isGround); };
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                if (y < 900 && text.black(x, y))
                    page.line(y)[x] = BLACK;
                else if (const int shade = c.shade(x, y))
                    page.line(y)[x] = uint8_t(shade);
        CImage result;
        REQUIRE(ImgConvert2BW(grey_image(page).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
        const Bitmap cut = bitmap_of(result);
        int wrong = 0;
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                wrong += cut.black(x, y) != isPrint(x, y);
        CHECK(wrong < WIDTH * HEIGHT / 1000);
    }
}

TEST_CASE("pale words and signs all over the paper are ground, not faint print or thin strokes that were lost")
{
    const PixPtr clean = set_text(1600, 2200);
    const Bitmap fine = from_pix(scan(clean.get(), 0).get()),
                 coarse = from_pix(PixPtr(pixScaleToGray2(clean.get())).get());
    const struct {
        const char *name;
        const Bitmap &text;
        std::function<double(int x, int y)> ink;
        double grain;
    } cases[] = {
        {"words", fine, [&](int x, int y) { return (235 - fine.line(133 + y % 48)[180 + x % 400]) * 0.17; }, 1},
        {"signs", coarse,
         [](int x, int y) { return 70 * std::max(0.0, 1 - std::abs(std::hypot(x % 22 - 11, y % 22 - 11) - 7)); }, 10}};
    for (const auto &c : cases) {
        CAPTURE(std::string(c.name));
        std::mt19937 random(5);
        std::normal_distribution<double> noise(0, c.grain);
        Bitmap page = grey(c.text.width, c.text.height, 240);
        const int foot = page.height / 5; // of the text
        for (int y = 0; y < page.height; ++y)
            for (int x = 0; x < page.width; ++x) {
                const int paper = y < foot ? std::min<int>(c.text.line(y)[x], 240) : 240;
                page.line(y)[x] = uint8_t(std::clamp(paper - c.ink(x, y) + noise(random), 0.0, 255.0));
            }
        CImage result;
        PageLook look;
        REQUIRE(convert_and_judge(grey_image(page).get(), 50, IMG_RESENH_NO, &result, look, false) == ZOV_OK);
        CHECK(black_pixels(LockedPixels(&result), {0, foot, page.width, page.height}) < page.width);
    }
}

// White shows beside it, and there are lines of print all over it.
TEST_CASE("a grey sheet with a pattern loses it where it was turned, and beside a dark panel")
{
    constexpr int WIDTH = 1600, HEIGHT = 2200, BESIDE = 50, MARGIN = 200, LINES = 100;
    const Bitmap text = from_pix(set_text(WIDTH, HEIGHT).get());
    Bitmap page = grey(WIDTH, HEIGHT, 215);
    const auto is_print = [&](int x, int y) {
        return x >= MARGIN && x < WIDTH - MARGIN && y >= MARGIN && y < HEIGHT - MARGIN &&
               text.black(x, MARGIN + y % LINES);
    };
    const auto is_panel = [](int x, int y) { return x < WIDTH / 2 && y > HEIGHT / 2; };
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            if (is_panel(x, y))
                page.line(y)[x] = uint8_t(15 + x * y % 11); // a scanner's noise
            else if (is_print(x, y))
                page.line(y)[x] = 30;
            else if (std::min({x, y, WIDTH - x, HEIGHT - y}) < BESIDE)
                page.line(y)[x] = 255;
            else if (std::abs(std::sin(y / 9.0 + 4 * std::sin(x / 70.0))) < 0.12)
                page.line(y)[x] = 172;
    CImage result;
    REQUIRE(ImgConvert2BW(grey_image(page).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
    const Bitmap cut = bitmap_of(result);
    int wrong = 0;
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            wrong += cut.black(x, y) != (is_panel(x, y) || is_print(x, y));
    CHECK(wrong < WIDTH * HEIGHT / 1000);
}

TEST_CASE("where the dots of tints were taken out of a page, only what goes on all over it is a pattern")
{
    constexpr int WIDTH = 1600, HEIGHT = 2200;
    const Bitmap text = from_pix(set_text(WIDTH, HEIGHT).get());
    for (const int waves : {HEIGHT, HEIGHT * 2 / 3}) { // lines that have them
        CAPTURE(waves);
        Bitmap page = grey(WIDTH, HEIGHT, 240);
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                if (y < 900 && text.black(x, y))
                    page.line(y)[x] = 30;
                else if (y < waves && std::abs(std::sin(y / 9.0 + 4 * std::sin(x / 70.0))) < 0.12)
                    page.line(y)[x] = 195;
        CImage result;
        PageLook look;
        REQUIRE(convert_and_judge(grey_image(page).get(), 50, IMG_RESENH_NO, &result, look, true) == ZOV_OK);
        CHECK(look.patterned == (waves == HEIGHT));
    }
}

TEST_CASE("pale lines on waves stay, and are no letters that were struck weakly: the greys show a pattern")
{
    constexpr int WIDTH = 1600, HEIGHT = 600;
    const Bitmap text = from_pix(scan(set_text(WIDTH, 2200).get(), 0).get());
    for (const int shade : {20, 30, 40}) {
        CAPTURE(shade);
        Bitmap page = grey(WIDTH, HEIGHT, 235);
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x) {
                const double ink = std::max(0, 235 - text.line(y)[x]) * (y / 150 % 3 ? 0.55 : 1);
                const double fromWave = std::abs(std::sin(y / 9.0 + 4 * std::sin(x / 70.0))) / 0.12;
                page.line(y)[x] = uint8_t(std::max(0.0, 235 - ink - shade * std::clamp(1.5 - fromWave, 0.0, 1.0)));
            }
        CImage result;
        PageLook look;
        REQUIRE(convert_and_judge(grey_image(page).get(), 50, IMG_RESENH_NO, &result, look, false) == ZOV_OK);
        CHECK(look.patterned);
    }
}

TEST_CASE("letters that were struck weakly are no pattern where the paper is grainy in places")
{
    Bitmap page = from_pix(scan(set_text(1600, 1100).get(), 0).get());
    std::mt19937 random(5);
    std::normal_distribution<double> noise(0, 7);
    for (int y = 0; y < page.height; ++y)
        for (int x = 0; x < page.width; ++x) {
            const double ink = std::max(0, 235 - page.line(y)[x]) * ((x / 30 + y / 40) % 3 ? 1 : 0.25),
                         grain = noise(random) * ((x / 200 + y / 200) % 2 ? 1 : 0.15);
            page.line(y)[x] = uint8_t(std::clamp(245 - ink + grain, 0.0, 255.0));
        }
    CImage result;
    PageLook look;
    REQUIRE(convert_and_judge(grey_image(page).get(), 50, IMG_RESENH_NO, &result, look, false) == ZOV_OK);
    CHECK(!look.patterned);
}

// A carbon copy: soft letters, some of them weak, mottled like their paper.
TEST_CASE("letters on grainy paper stay whole, and are no pattern")
{
    constexpr int WIDTH = 1600, HEIGHT = 1100, PAPER = 165;
    std::mt19937 random(5);
    std::normal_distribution<double> normal;
    const auto grain = [&](int size) { // of deviation 1, in soft spots
        std::vector<double> spots(size_t(WIDTH * HEIGHT));
        std::ranges::generate(spots, [&] { return normal(random); });
        return [=, spots = std::move(spots)](int x, int y) {
            double sum = 0;
            for (int v = 0; v < size; ++v)
                for (int u = 0; u < size; ++u)
                    sum += spots[size_t((y + v) % HEIGHT * WIDTH + (x + u) % WIDTH)];
            return sum / size;
        };
    };
    const Bitmap text = from_pix(scan(set_text(WIDTH, HEIGHT).get(), 0).get());
    const auto onPaper = grain(2), inInk = grain(5);
    struct Copy {
        double ink, weakest; // of the print, and of its weakest letters
        double noise;
    };
    for (const Copy &copy : {Copy{0.45, 0.3, 9}, {0.6, 0.5, 12}}) {
        CAPTURE(copy.ink);
        Bitmap page = grey(WIDTH, HEIGHT, PAPER);
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x) {
                const double strike = copy.weakest + (1 - copy.weakest) * ((x / 30 * 7 + y / 40 * 3) % 5) / 4;
                const double ink = std::max(0, 235 - text.line(y)[x]) * copy.ink * strike * (1 + 0.3 * inInk(x, y));
                page.line(y)[x] = uint8_t(std::clamp(PAPER - ink + copy.noise * onPaper(x, y), 0.0, 255.0));
            }
        CImage result;
        PageLook look;
        REQUIRE(convert_and_judge(grey_image(page).get(), 50, IMG_RESENH_NO, &result, look, false) == ZOV_OK);
        CHECK(!look.patterned);
    }
}

TEST_CASE("the grain around small letters is no pattern, however even it is")
{
    const PixPtr large = scan(set_text(1600, 1100).get(), 0);
    const Bitmap text = from_pix(PixPtr(pixScale(large.get(), 0.5, 0.5)).get());
    std::mt19937 random(5);
    std::normal_distribution<double> grain(0, 9);
    Bitmap page = grey(text.width, 2 * text.height, 0);
    for (int y = 0; y < page.height; ++y)
        for (int x = 0; x < page.width; ++x) {
            const int ink = y < text.height ? std::max(0, 235 - text.line(y)[x]) * 3 / 4 : 0;
            page.line(y)[x] = uint8_t(std::clamp(212 - ink + grain(random), 0.0, 255.0));
        }
    CImage image, result;
    fill_page(image, page, 8, 150);
    PageLook look;
    REQUIRE(convert_and_judge(&image, 50, IMG_RESENH_NO, &result, look, false) == ZOV_OK);
    CHECK(!look.patterned);
}

TEST_CASE("where a pattern goes, the letters that it hid are no pieces of weak ones")
{
    constexpr int WIDTH = 1600, HEIGHT = 700, PAPER = 235;
    const Bitmap text = from_pix(scan(set_text(WIDTH, 2200).get(), 0).get());
    const auto is_wave = [](int x, int y) {
        return std::abs(std::sin(y / 9.0 + 4 * std::sin(x / 70.0))) < 0.12 ||
               std::abs(std::sin(y / 9.0 + 5 * std::sin(x / 90.0) + 1)) < 0.12;
    };
    const auto is_square = [](int x, int y) { return x % 60 < 3 || y % 60 < 3; };
    const struct {
        std::function<bool(int x, int y)> isLine;
        int shade;
        double ink;
    } patterns[] = {{is_wave, 100, 1}, {is_square, 60, 0.6}};
    for (const auto &pattern : patterns) {
        CAPTURE(pattern.shade);
        Bitmap page = grey(WIDTH, HEIGHT, PAPER);
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x) {
                const double ink = std::max(0, PAPER - text.line(y)[x]) * pattern.ink;
                page.line(y)[x] = uint8_t(std::max(0.0, PAPER - ink - (pattern.isLine(x, y) ? pattern.shade : 0)));
            }
        CImage result;
        PageLook look;
        REQUIRE(convert_and_judge(grey_image(page).get(), 50, IMG_RESENH_NO, &result, look, false) == ZOV_OK);
        CHECK(look.patterned);
    }
}

TEST_CASE("letters and dots that lose ink with a pattern are no print that is lost")
{
    const auto page = [](int dot, bool hasLastLine) {
        Bitmap bits(600, 400);
        for (int y = 50; y < (hasLastLine ? 350 : 300); y += 50)
            for (int x = 50; x < 550; x += 10)
                for (int v = 0; v < dot; ++v)
                    for (int u = 0; u < dot; ++u)
                        bits.set(x + u, y + v);
        auto image = std::make_unique<CImage>();
        fill_page(*image, bits);
        return image;
    };
    const auto with = page(6, true), without = page(4, false);
    const PrintLines lost(LetterCount(with.get(), 60).boxes_on_but_not_on(with.get(), without.get()));
    CHECK(lost.letters == 50);
    CHECK(lost.inLines == 50);
}

TEST_CASE("squared paper with a picture and a dark panel on it loses its squares, and the panel stays dark")
{
    constexpr int WIDTH = 1600, HEIGHT = 2200, PICTURE = 600, PANEL = 400; // its lower edge, and the panel's right one
    const Bitmap text = from_pix(set_text(WIDTH, HEIGHT).get());
    Bitmap page = grey(WIDTH, HEIGHT, 240);
    const auto is_print = [&](int x, int y) { return y < 1400 && text.black(x, y); };
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x) {
            uint8_t &pixel = page.line(y)[x];
            if (y < PICTURE)
                pixel = uint8_t(150 + 60 * std::sin(x / 37.0) * std::cos(y / 53.0));
            else if (x < PANEL)
                pixel = is_print(x, y) ? 240 : 20;
            else if (is_print(x, y))
                pixel = 30;
            if (x % 60 < 3 || y % 60 < 3)
                pixel = uint8_t(pixel * 0.8);
        }
    CImage result;
    REQUIRE(ImgConvert2BW(grey_image(page).get(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &result) == ZOV_OK);
    const Bitmap cut = bitmap_of(result);
    int wrong = 0;
    for (int y = PICTURE + 50; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            wrong += cut.black(x, y) != (is_print(x, y) != (x < PANEL));
    CHECK(wrong < WIDTH * HEIGHT / 500);
}
