// Dark boxes with white print on them, and dark areas that only have white in them.
#include "ImgProc/white_print/dark_boxes.h"

#include <cmath>
#include <doctest/doctest.h>
#include <memory>
#include <random>
#include <utility>

#include "Ground/thread_settings.h"
#include "ImgProc/set_text.h"
#include "imgproc.h"
#include "rects.h"

TEST_CASE("white print on black stands in lines, the light in a photograph does not")
{
    struct Case {
        const char *what;
        bool inLines;
        int pictures; // small ones below the lines
        int dust = 0; // specks
    };
    for (const Case &k : {Case{"print", true, 0}, Case{"print and pictures", true, 6}, Case{"photograph", false, 0},
                          Case{"a line in dust", true, 0, 30000}}) {
        CAPTURE(k.what);
        CImage page;
        page.Create({1600, 1200}, {300, 300}, 1);
        const RECT dark = {200, 200, 1400, 900};
        page.SetRect(&dark);
        std::mt19937 any(1);
        for (int i = 0; i < (k.dust ? 40 : 240); ++i) {
            const int x = k.inLines ? 260 + i % 40 * 27 : 260 + int(any() % 1060);
            const int y = k.inLines ? 260 + i / 40 * 100 : 260 + int(any() % 560);
            const RECT light = {x, y, x + (k.dust ? 6 : 18), y + 30};
            page.ClearRect(&light);
        }
        for (int i = 0; i < k.pictures; ++i) {
            const RECT light = {260 + i * 180, 810, 420 + i * 180, 880};
            page.ClearRect(&light);
        }
        for (int i = 0; i < k.dust; ++i)
            page.SetPixel(200 + int(any() % 1200), 200 + int(any() % 700), 0);
        CHECK(DarkBoxes(&page, nullptr, 0).empty() == !k.inLines);
    }
}

TEST_CASE("a dark ground may end in a shorter line, lie askew, and have letters at its side; all of it turns white")
{
    struct Case {
        const char *what;
        int secondLine, slope; // pixels: its length; the bar sinks by one in so many
        int left;              // of the letters
    };
    for (const Case &k : {Case{"shorter line", 400, 0, 230}, {"askew", 1200, 60, 230}, {"at the side", 1200, 0, 195}}) {
        CAPTURE(k.what);
        CImage page;
        page.Create({1600, 600}, {300, 300}, 1);
        const RECT below = {200, 420, 1400, 450}; // black print
        page.SetRect(&below);
        for (int x = 200; x < 1400; ++x) {
            const int y = 200 + (k.slope ? (x - 200) / k.slope : 0);
            const RECT column = {x, y, x + 1, y + (x < 200 + k.secondLine ? 120 : 60)};
            page.SetRect(&column);
        }
        for (int i = 0; i < 60; ++i)
            if (const int x = k.left + i % 30 * 36; i < 30 || x + 20 < 200 + k.secondLine) {
                const int y = 215 + i / 30 * 58 + (k.slope ? (x - 200) / k.slope : 0);
                const RECT letter = {x, y, x + 20, y + 30};
                page.ClearRect(&letter);
            }
        const DarkBoxes boxes(&page, nullptr, 0);
        REQUIRE(boxes.all().size() == 1);
        boxes.turn(&page);
        int black = 0;
        for (int y = 190; y < 350; ++y)
            for (int x = 180; x < 1420; ++x)
                black += page.GetPixel(x, y);
        const int letters = k.secondLine == 400 ? 40 : 60;
        CHECK(black > letters * 20 * 30 * 9 / 10);
        CHECK(black < letters * 20 * 30 * 11 / 10);
        CHECK(page.GetPixel(800, 435) == 1);
    }
}

TEST_CASE("a panel with a few lines of white print is found although it touches a dark photograph")
{
    CImage page;
    page.Create({2400, 1600}, {200, 200}, 1);
    const RECT panel = {800, 0, 1600, 1600}, photograph = {1600, 400, 2400, 1100};
    page.SetRect(&panel);
    page.SetRect(&photograph);
    std::mt19937 any(1);
    for (int i = 0; i < 180; ++i) {
        const int x = 1620 + int(any() % 740), y = 420 + int(any() % 640);
        const RECT speck = {x, y, x + 9 + int(any() % 20), y + 9 + int(any() % 20)},
                   letter = {860 + i % 30 * 20, 300 + i / 30 * 30, 872 + i % 30 * 20, 318 + i / 30 * 30};
        page.ClearRect(&speck);
        page.ClearRect(&letter);
    }
    const RECT last = {1572, 330, 1600, 348}; // one line runs to the panel's side
    for (int x = 1460; x <= last.left; x += 20)
        if (const RECT letter = {x, last.top, std::min(x + 12, int(last.right)), last.bottom}; true)
            page.ClearRect(&letter);
    const std::vector<RECT> found = DarkBoxes(&page, nullptr, 0).all();
    REQUIRE(found.size() == 1);
    CHECK(Contains(found[0], {860, 300, 1452, 348}));
    CHECK_FALSE(Overlap(found[0], Widened(photograph, -20)));
}

TEST_CASE("two figures that fill their box are print, two specks in it are none")
{
    for (const int height : {80, 20}) {
        CAPTURE(height);
        CImage page;
        page.Create({1200, 900}, {300, 300}, 1);
        const RECT box = {200, 200, 440, 340}, first = {250, 230, 310, 230 + height},
                   second = {325, 230, 385, 230 + height};
        page.SetRect(&box);
        page.ClearRect(&first);
        page.ClearRect(&second);
        for (const RECT &figure : {first, second}) // a nought
            if (const RECT inside = Widened(figure, -16); !Empty(inside))
                page.SetRect(&inside);
        CHECK(DarkBoxes(&page, nullptr, 0).empty() == (height == 20));
    }
}

TEST_CASE("a figure on a disc and a word in a high box are print, the white in a fat O and a square ring are none")
{
    struct Case {
        const char *what;
        SIZE size; // of the dark shape
        bool isDisc;
        std::vector<RECT> light;
        bool found;
    };
    std::vector<RECT> slices; // of an oval
    for (int y = -35; y < 35; ++y) {
        const int half = int(22 * std::sqrt(1 - y * y / 1225.0));
        slices.push_back({60 - half, 60 + y, 60 + half, 61 + y});
    }
    for (const Case &k :
         {Case{"seven", {120, 120}, true, {{40, 35, 80, 46}, {66, 46, 80, 85}}, true},
          {"small seven", {120, 120}, true, {{52, 46, 70, 52}, {64, 52, 70, 74}}, true},
          {"seventy-seven",
           {120, 120},
           true,
           {{34, 46, 56, 52}, {50, 52, 56, 74}, {64, 46, 86, 52}, {80, 52, 86, 74}},
           true},
          {"seven in a small square", {54, 54}, false, {{18, 15, 36, 21}, {30, 21, 36, 39}}, true},
          {"button", {120, 120}, true, {{50, 50, 70, 70}}, false},
          {"O", {120, 120}, true, slices, false},
          {"corner of a code",
           {119, 119},
           false,
           {{17, 17, 102, 34}, {17, 85, 102, 102}, {17, 34, 34, 85}, {85, 34, 102, 85}},
           false},
          {"word", {450, 190}, false, {{170, 80, 190, 110}, {200, 80, 220, 110}, {230, 80, 250, 110}}, true},
          {"word at the side", {450, 190}, false, {{20, 25, 40, 55}, {50, 25, 70, 55}, {80, 25, 100, 55}}, true},
          {"number in a bar", {110, 450}, false, {{25, 14, 42, 44}, {48, 14, 65, 44}, {71, 14, 88, 44}}, true},
          {"specks low in a bar",
           {110, 450},
           false,
           {{5, 114, 22, 144}, {28, 114, 45, 144}, {51, 114, 68, 144}},
           false},
          {"word on an arrow",
           {450, 190},
           false,
           {{170, 80, 190, 110}, {200, 80, 220, 110}, {230, 80, 250, 110}, {260, 80, 280, 110}, {40, 70, 58, 116}},
           true}}) {
        CAPTURE(k.what);
        CImage page;
        page.Create({1200, 900}, {300, 300}, 1);
        for (int y = 0; y < k.size.cy; ++y) {
            const int off = k.isDisc ? k.size.cx / 2 - int(std::sqrt(3600 - (y - 60) * (y - 60))) : 0;
            const RECT slice = {200 + off, 200 + y, 200 + k.size.cx - off, 201 + y};
            page.SetRect(&slice);
        }
        for (const RECT &r : k.light) {
            const RECT light = {r.left + 200, r.top + 200, r.right + 200, r.bottom + 200};
            page.ClearRect(&light);
        }
        CHECK(DarkBoxes(&page, nullptr, 0).empty() == !k.found);
    }
}

TEST_CASE("a page that is made black and white with other settings is searched anew")
{
    CImage grey, dark, white;
    grey.Create({1600, 600}, {300, 300}, 8);
    for (int y = 0; y < 600; ++y)
        for (int x = 0; x < 1600; ++x) {
            const bool isBar = x >= 200 && x < 1400 && y >= 200 && y < 300;
            const bool isPrint = x >= 240 && x < 1200 && x % 40 < 22 && y >= 235 && y < 270;
            grey.GetLineAddress(y)[x] = isBar && !isPrint ? 20 : 245;
        }
    REQUIRE(ImgConvert2BW(&grey, IMG_CONV_SET, 50, 128, IMG_RESENH_NO, &dark) == ZOV_OK);
    REQUIRE(ImgConvert2BW(&grey, IMG_CONV_SET, 50, 10, IMG_RESENH_NO, &white) == ZOV_OK);
    int32_t &threshold = ZovGetThreadSettings()->threshold;
    const int32_t before = std::exchange(threshold, 128);
    CHECK(dark_boxes_of(&dark, &grey, IMG_RESENH_NO)->all().size() == 1);
    threshold = 10;
    CHECK(dark_boxes_of(&white, &grey, IMG_RESENH_NO)->empty());
    threshold = before;
}

TEST_CASE("print on a middle tint comes out, be it black, or white beside a dark photograph")
{
    for (const bool isWhite : {false, true}) {
        CAPTURE(isWhite);
        CImage grey, page;
        grey.Create({1600, 600}, {300, 300}, 8);
        const auto is_print = [](int x, int y) { return x >= 240 && x < 1200 && x % 40 < 22 && y >= 235 && y < 270; };
        const RECT band = {200, 200, 1400, isWhite ? 500 : 305}, photograph = {700, 310, 1380, 480};
        for (int y = 0; y < 600; ++y)
            for (int x = 0; x < 1600; ++x) {
                const bool isDark = isWhite && Contains(photograph, {x, y, x + 1, y + 1});
                const int onBand = is_print(x, y) ? (isWhite ? 245 : 30) : isDark ? 10 : 120;
                grey.GetLineAddress(y)[x] = uint8_t(Contains(band, {x, y, x + 1, y + 1}) ? onBand : 245);
            }
        REQUIRE(ImgConvert2BW(&grey, IMG_CONV_SET, 50, 160, IMG_RESENH_NO, &page) == ZOV_OK);
        DarkBoxes(&page, &grey, IMG_RESENH_NO).turn(&page);
        int wrong = 0;
        for (int y = 0; y < 300; ++y)
            for (int x = 0; x < 1600; ++x)
                wrong += page.GetPixel(x, y) != is_print(x, y);
        CHECK(wrong < 500); // at the sides of the letters
    }
}

TEST_CASE("single letters on the dark head of a table are print, specks at any height are none")
{
    for (const bool even : {true, false}) {
        CAPTURE(even);
        CImage page;
        page.Create({2400, 900}, {300, 300}, 1);
        const RECT head = {200, 200, 1400, 270};
        page.SetRect(&head);
        for (int i = 0; i < 8; ++i) {
            const int x = 260 + 140 * i, y = 220 + (even ? 0 : i % 3 * 13);
            const RECT letter = {x, y, x + 18, y + (even ? 30 : 10)};
            page.ClearRect(&letter);
            if (const RECT dot = {x, y - 10, x + 8, y - 2}; i == 3)
                page.ClearRect(&dot);
            if (const RECT piece = {x + 70, 205, x + 73, 218}; i % 3 == 1) // of a white line between two cells
                page.ClearRect(&piece);
        }
        CHECK(DarkBoxes(&page, nullptr, 0).empty() == !even);
    }
}

TEST_CASE("a bar at the side of a page goes on in one at its foot")
{
    CImage page;
    page.Create({2400, 3000}, {300, 300}, 1);
    const RECT side = {0, 0, 200, 3000}, foot = {0, 2750, 2400, 3000};
    page.SetRect(&side);
    page.SetRect(&foot);
    for (int i = 0; i < 30; ++i) {
        const RECT letter = {500 + 32 * i, 2850, 520 + 32 * i, 2885};
        page.ClearRect(&letter);
    }
    const std::vector<RECT> found = DarkBoxes(&page, nullptr, 0).all();
    REQUIRE(found.size() == 1);
    CHECK(Contains(found[0], {500, 2850, 1448, 2885}));
    CHECK(found[0].top > 2700);
}

TEST_CASE("white print is found on a bar that changes from black to grey")
{
    CImage grey, page;
    grey.Create({2400, 1200}, {300, 300}, 8);
    for (int y = 0; y < 1200; ++y)
        for (int x = 0; x < 2400; ++x) {
            const bool isPrint = y >= 1130 && y < 1160 && x % 40 < 18 && (x / 400) % 2;
            grey.GetLineAddress(y)[x] = uint8_t(y < 1100 || isPrint ? 245 : x < 1200 ? 20 : 60 + x / 75);
        }
    REQUIRE(ImgConvert2BW(&grey, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &page) == ZOV_OK);
    const std::vector<RECT> found = DarkBoxes(&page, &grey, IMG_RESENH_NO).all();
    for (const RECT print : {RECT{400, 1130, 780, 1160}, RECT{1200, 1130, 1580, 1160}, RECT{2000, 1130, 2380, 1160}})
        CHECK(std::any_of(found.begin(), found.end(), [&](const RECT &box) { return Contains(box, print); }));
}

TEST_CASE("a few worn words are print on a panel, light at any height is none")
{
    for (const bool words : {true, false}) {
        CAPTURE(words);
        CImage grey, page;
        grey.Create({1200, 1200}, {200, 200}, 8);
        for (int y = 0; y < 1200; ++y)
            for (int x = 0; x < 1200; ++x)
                grey.GetLineAddress(y)[x] = uint8_t(x < 400 ? 245 : 60 + 40 * std::sin(x / 50.0));
        for (int i = 0; i < 10; ++i) // four letters, and as many that run together
            for (int y = 500 + i / 5 * 40; y < 512 + i / 5 * 40; ++y)
                for (const auto &[left, width] : {std::pair{0, 10}, {14, 10}, {28, 10}, {42, 10}, {64, 50}})
                    std::fill_n(grey.GetLineAddress(y + (words ? 0 : left * 7 % 120)) + 480 + i % 5 * 140 + left, width,
                                uint8_t(245));
        REQUIRE(ImgConvert2BW(&grey, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &page) == ZOV_OK);
        CHECK(DarkBoxes(&page, &grey, IMG_RESENH_NO).empty() == !words);
    }
}

TEST_CASE("a panel may cover more of a page than the paper, and its tint may come out as specks")
{
    for (const bool specks : {false, true}) {
        CAPTURE(specks);
        CImage grey, page;
        grey.Create({1600, 1200}, {300, 300}, 8);
        page.Create({1600, 1200}, {300, 300}, 1);
        const RECT panel = {100, 100, 1500, 1100};
        for (int y = 0; y < 1200; ++y)
            for (int x = 0; x < 1600; ++x) {
                const bool isPrint = x >= 200 && x < 1400 && x % 40 < 22 && y >= 200 && y < 1000 && y % 100 < 35;
                grey.GetLineAddress(y)[x] = !Contains(panel, {x, y, x + 1, y + 1}) || isPrint ? 245 : 134;
            }
        for (int i = 0; i < 60 && specks; ++i) {
            const int x = i < 13 ? 200 + 20 * i : 200 + i * 173 % 1200, y = i < 13 ? 300 : 400 + i * 97 % 600;
            const RECT speck = {x, y, x + 12, y + (i < 13 ? 16 : i % 2 ? 8 : 40)};
            page.SetRect(&speck);
        }
        const std::vector<RECT> found = DarkBoxes(&page, &grey, IMG_RESENH_NO).all();
        REQUIRE(found.size() == 1);
        CHECK(Contains(Widened(found[0], 2), panel));
    }
}

constexpr int STROKE = 14; // pixels: of titles whose letters are strokes of 60 lines, 40 pixels apart

// As a scanner makes photographs black and white: each pixel hands on what it lost or won to those that follow.
std::unique_ptr<CImage> in_dots(CImage &grey)
{
    auto page = std::make_unique<CImage>();
    page->Create(grey.Size(), grey.Resolution(), 1);
    std::vector<int> below(size_t(grey.Width()) + 2);
    for (int y = 0; y < grey.Height(); ++y) {
        std::vector<int> errors = std::exchange(below, std::vector<int>(below.size()));
        for (int x = 0; x < grey.Width(); ++x) {
            const int level = grey.GetLineAddress(y)[x] * 255 / 240 + errors[size_t(x) + 1] / 16;
            const RECT pixel = {x, y, x + 1, y + 1};
            if (level < 128)
                page->SetRect(&pixel);
            const int rest = std::clamp(level - (level < 128 ? 0 : 255), -128, 128);
            errors[size_t(x) + 2] += 7 * rest;
            below[size_t(x)] += 3 * rest;
            below[size_t(x) + 1] += 5 * rest;
            below[size_t(x) + 2] += rest;
        }
    }
    return page;
}

TEST_CASE("a white title on a photograph is found, the shades around it are none")
{
    for (const auto &[titled, fillsPage] : {std::pair{true, false}, {false, false}, {true, true}, {false, true}}) {
        CAPTURE(titled);
        CAPTURE(fillsPage);
        CImage grey, page;
        grey.Create({1600, 1200}, {300, 300}, 8);
        for (int y = 0; y < 1200; ++y)
            for (int x = 0; x < 1600; ++x) {
                const bool photograph = fillsPage || (x >= 200 && x < 1400 && y >= 200 && y < 1000);
                grey.GetLineAddress(y)[x] =
                    uint8_t(photograph ? 140 + 50 * std::sin(x / 60.0) * std::cos(y / 45.0) : 245);
            }
        const RECT title = {300, 300, 820, 360};
        for (int x = title.left; titled && x < title.right; x += 40)
            for (int y = title.top; y < title.bottom; ++y)
                std::fill_n(grey.GetLineAddress(y) + x, STROKE, uint8_t(250));
        REQUIRE(ImgConvert2BW(&grey, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &page) == ZOV_OK);
        const std::vector<RECT> found = DarkBoxes(&page, &grey, IMG_RESENH_NO).all();
        REQUIRE(found.size() == size_t(titled));
        const std::unique_ptr<CImage> dots = in_dots(grey);
        const std::vector<RECT> inDots = DarkBoxes(dots.get(), dots.get(), IMG_RESENH_NO).all();
        REQUIRE(inDots.size() == size_t(titled));
        for (const RECT &box : titled ? std::vector<RECT>{found[0], inDots[0]} : std::vector<RECT>())
            CHECK(Contains(box, {title.left, title.top, 780 + STROKE, title.bottom}));
    }
}

TEST_CASE("a black title is found on a photograph that fills the page, and nothing is without it")
{
    for (const bool titled : {true, false}) {
        CAPTURE(titled);
        CImage grey, page;
        grey.Create({1600, 1200}, {300, 300}, 8);
        const RECT title = {300, 300, 820, 360};
        for (int y = 0; y < 1200; ++y)
            for (int x = 0; x < 1600; ++x) {
                const bool isLetter = titled && Contains(title, {x, y, x, y}) && (x - title.left) % 40 < STROKE;
                grey.GetLineAddress(y)[x] = uint8_t(isLetter ? 10 : 190 + 60 * std::sin(x / 60.0) * std::cos(y / 45.0));
            }
        REQUIRE(ImgConvert2BW(&grey, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &page) == ZOV_OK);
        const DarkBoxes boxes(&page, &grey, IMG_RESENH_NO);
        REQUIRE(boxes.all().size() == size_t(titled));
        boxes.turn(&page);
        for (int x = title.left; titled && x < title.right; x += 40) {
            CAPTURE(x);
            CHECK(page.GetPixel(x + STROKE / 2, 330) == 1);
            CHECK(page.GetPixel(x + 32, 330) == 0);
        }
    }
}

TEST_CASE("a white title keeps its letters where the photograph behind it is bright")
{
    CImage grey, page;
    grey.Create({1600, 1200}, {300, 300}, 8);
    const RECT photograph = {100, 100, 1500, 1100}, title = {300, 300, 1164, 360};
    const int onStreak = 620; // a letter
    for (int y = 0; y < 1200; ++y)
        for (int x = 0; x < 1600; ++x) {
            const int shade = 60 + (x - photograph.left) / 7;
            const bool isStreak = std::abs(y - 330) < 60 && std::abs(x - onStreak - STROKE / 2 + (y - 330) / 2) < 6;
            const bool isLetter = Contains(title, {x, y, x, y}) && (x - title.left) % 32 < STROKE;
            grey.GetLineAddress(y)[x] = uint8_t(!Contains(photograph, {x, y, x, y}) || isLetter ? 245
                                                : isStreak                                      ? 240
                                                                                                : shade);
        }
    REQUIRE(ImgConvert2BW(&grey, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &page) == ZOV_OK);
    const DarkBoxes boxes(&page, &grey, IMG_RESENH_NO);
    REQUIRE(boxes.all().size() == 1);
    boxes.turn(&page);
    for (int x = title.left; x < title.right; x += 32) {
        CAPTURE(x);
        CHECK(page.GetPixel(x + STROKE / 2, 330) == 1);
        CHECK(page.GetPixel(x + 23, 330) == 0);
    }
}

TEST_CASE("the words of a table's dark head are found, although white lines part its cells and bold letters fill them")
{
    CImage page;
    page.Create({2400, 900}, {300, 300}, 1);
    const RECT head = {200, 200, 2000, 254};
    page.SetRect(&head);
    std::vector<int> letters = {203, 232, 261}; // these touch, and stand close to the side
    for (int x = 390; x < 1800; x += 200) {
        const RECT line = {x, 200, x + 8, 254};
        page.ClearRect(&line);
        letters.push_back(x + 11);
    }
    for (const int x : letters) // a bold H
        for (const RECT &stroke : {RECT{x, 206, x + 9, 239}, {x + 9, 218, x + 20, 226}, {x + 20, 206, x + 29, 239}})
            page.ClearRect(&stroke);
    const std::vector<RECT> found = DarkBoxes(&page, nullptr, 0).all();
    for (const int x : letters) {
        CAPTURE(x);
        CHECK(std::any_of(found.begin(), found.end(), [&](const RECT &box) {
            return Contains(box, {x, 206, x + 29, 239});
        }));
    }
}

TEST_CASE("white print is found in the black cells of a row, although a frame of thick lines joins them")
{
    CImage page;
    page.Create({2400, 900}, {300, 300}, 1);
    const RECT frame = {200, 208, 2000, 287}, labels[] = {{200, 208, 480, 287}, {960, 208, 1240, 287}};
    for (const RECT &side : Rim(Widened(frame, -9), frame))
        page.SetRect(&side);
    for (const RECT &label : labels)
        page.SetRect(&label);
    for (int i = 0; i < 40; ++i) { // in each cell ten letters: white, black, white, black
        const int x = 225 + i / 10 * 380 + i % 10 * 24;
        const RECT letter = {x, 232, x + 14, 262};
        i / 10 % 2 ? page.SetRect(&letter) : page.ClearRect(&letter);
    }
    const std::vector<RECT> found = DarkBoxes(&page, nullptr, 0).all();
    REQUIRE(found.size() == 2);
    for (const RECT &label : labels)
        CHECK(std::any_of(found.begin(), found.end(), [&](const RECT &box) {
            return Contains(Widened(label, 20), box) && Contains(Widened(box, 2), label);
        }));
}

TEST_CASE("white signs in the black cells of a row are no print: the words beside them would be a part of it")
{
    const PixPtr row(pixRead(QV_TEST_DATA "/signs_in_row.png"));
    REQUIRE(row);
    CHECK(DarkBoxes(image_of(row.get()).get(), nullptr, 0).all().empty());
}
