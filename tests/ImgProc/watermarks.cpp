// What is pale and wide beneath the print, and what only looks like it.
#include <algorithm>
#include <cmath>
#include <doctest/doctest.h>

#include "IMG/pages.h"
#include "even_tints.h"
#include "set_text.h"

namespace {

constexpr int WIDTH = 1600, HEIGHT = 2200;
constexpr RECT PANEL = {300, 1000, 1300, 1500};

bool is_in_panel(int x, int y) { return x >= PANEL.left && x < PANEL.right && y >= PANEL.top && y < PANEL.bottom; }

// A large slanted cross, as wide as the strokes of "COPY".
bool is_in_cross(int x, int y)
{
    return std::abs(x - 800) < 600 && std::min(std::abs(x - 800 - (y - 1100)), std::abs(x - 800 + (y - 1100))) < 60;
}

bool is_in_stripes(int x, int y) { return (x + y) % 160 < 80; }

template <class Darkened>
void darken(Bitmap &page, int percent, Darkened darkened)
{
    for (int y = 0; y < page.height; ++y)
        for (int x = 0; x < page.width; ++x)
            if (darkened(x, y))
                page.line(y)[x] = uint8_t(page.line(y)[x] * percent / 100);
}

std::shared_ptr<CImage> even_page(const Bitmap &page)
{
    CImage image;
    fill_page(image, page, 8);
    return without_overprint(&image);
}

} // namespace

TEST_CASE("a watermark beneath the print becomes paper, and panels stay")
{
    const PixPtr text = set_text(WIDTH, HEIGHT);
    Bitmap plain = from_pix(scan(text.get(), 0).get());
    darken(plain, 92, is_in_panel);
    for (const auto &mark : {is_in_cross, is_in_stripes}) {
        Bitmap page = plain;
        darken(page, 80, mark);
        const std::shared_ptr<CImage> even = even_page(page);
        REQUIRE(even);
        const Bitmap cleared = bitmap_of(*even);
        int marked = 0, wrong = 0;
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                if (mark(x, y)) {
                    ++marked;
                    wrong += std::abs(cleared.line(y)[x] - plain.line(y)[x]) > 20; // 47 levels before
                }
        CHECK(20 * wrong < marked);
    }
}

TEST_CASE("panels that hold their print, and what nothing is printed on, are no watermarks")
{
    const PixPtr text = set_text(WIDTH, HEIGHT), none(pixCreate(WIDTH, HEIGHT, 1));
    const Bitmap printed = from_pix(scan(text.get(), 0).get()), blank = from_pix(scan(none.get(), 0).get());
    CHECK(!even_page(printed));
    Bitmap panel = printed;
    darken(panel, 80, [](int, int y) { return y > 1000; });
    CHECK(!even_page(panel));
    Bitmap bars = printed; // of headings, on a page that hangs askew
    darken(bars, 88, [](int x, int y) { return (y + x / 30) % 300 < 60 && x > 200 && x < 1400; });
    CHECK(!even_page(bars));
    Bitmap dim = printed; // a photographed letter with a grey emblem, in the light of a lamp
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            dim.line(y)[x] = uint8_t(dim.line(y)[x] * (78 + 22 * (x + y) / (WIDTH + HEIGHT)) / 100);
    darken(dim, 86, [](int x, int y) { return x > 1300 && x < 1500 && y > 20 && y < 200; });
    CHECK(!even_page(dim));
    Bitmap drawing = blank;
    darken(drawing, 80, is_in_cross);
    CHECK(!even_page(drawing));
}

// A camera that sharpens draws a lighter rim around them, which would pass for the paper of this page. Light print has a darker one.
TEST_CASE("print with halos stands on even paper, and light print stays")
{
    constexpr int PAPER = 200, RIM = 230, WIDE = 4; // levels, pixels
    const auto is_light = [](int y) { return y >= HEIGHT / 2; };
    const PixPtr text = set_text(WIDTH, HEIGHT);
    const Bitmap printed = from_pix(scan(text.get(), 0).get());
    Bitmap page = printed;
    for (int y = WIDE; y < HEIGHT - WIDE; ++y)
        for (int x = WIDE; x < WIDTH - WIDE; ++x) {
            const auto is_ink = [&](int dx, int dy) { return printed.line(y + dy)[x + dx] < 100; };
            const bool isRim = is_ink(WIDE, 0) || is_ink(-WIDE, 0) || is_ink(0, WIDE) || is_ink(0, -WIDE);
            page.line(y)[x] = std::min<uint8_t>(printed.line(y)[x], isRim ? RIM : PAPER);
            if (is_light(y))
                page.line(y)[x] = uint8_t(std::min(255, 2 * PAPER - page.line(y)[x]));
        }
    const std::shared_ptr<CImage> even = even_page(page);
    REQUIRE(even);
    const Bitmap cleared = bitmap_of(*even);
    int wrong = 0;
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x)
            wrong += std::abs(cleared.line(y)[x] - std::min<int>(page.line(y)[x], is_light(y) ? 255 : PAPER)) > 3;
    CHECK(100 * wrong < WIDTH * HEIGHT);
}

// White print on the panel is read with the stripes beneath it.
TEST_CASE("stripes go from a page with large photographs, and stay where it has a large dark panel")
{
    constexpr int TOP = HEIGHT / 2, SHADES = 12;
    const PixPtr text = set_text(WIDTH, HEIGHT);
    Bitmap panel = from_pix(scan(text.get(), 0).get());
    darken(panel, 80, is_in_stripes);
    Bitmap photograph = panel;
    darken(panel, 30, [](int, int y) { return y > TOP; });
    for (int i = 0; i < SHADES; ++i)
        darken(photograph, 10 + 4 * i, [=](int x, int y) { return y > TOP && x * SHADES / WIDTH == i; });
    CHECK(even_page(photograph));
    CHECK(!even_page(panel));
}
