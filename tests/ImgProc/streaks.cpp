// Streaks on pages of text, beside the same pages without; lines that belong to the paper or the print stay.
#include <cmath>
#include <doctest/doctest.h>

#include "IMG/pages.h"
#include "ImgProc/page_for_reading.h"
#include "set_text.h"

namespace {

constexpr int WIDTH = 1600, HEIGHT = 2200;

// About half of the light comes through. Dust stirs while the sheet runs past.
void dim(Bitmap &page, const RECT &area, double stirs)
{
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            page.line(y)[x] = uint8_t(page.line(y)[x] * (0.5 + stirs * std::sin(y / 200.0)));
}

int64_t difference(const Bitmap &a, const Bitmap &b)
{
    int64_t sum = 0;
    for (size_t i = 0; i < a.bits.size(); ++i)
        sum += std::abs(a.bits[i] - b.bits[i]);
    return sum;
}

// The page as it comes out, when its print slopes by so much.
Bitmap cleared(const Bitmap &page, int depth, int perMille = 0)
{
    CImage image;
    fill_page(image, page, depth);
    std::vector<ScanLine> doubtful;
    REQUIRE(ClearStreaks(&image, doubtful) == ZOV_OK);
    REQUIRE(ClearLevelStreaks(&image, {perMille, 1000}, doubtful) == ZOV_OK);
    return bitmap_of(image);
}

std::vector<RECT> squares()
{
    std::vector<RECT> lines;
    for (int x = 20; x < WIDTH; x += 60)
        lines.push_back({x, 0, x + 2, HEIGHT});
    for (int y = 20; y < HEIGHT; y += 60)
        lines.push_back({0, y, WIDTH, y + 2});
    return lines;
}

} // namespace

TEST_CASE("streaks are taken out of scanned pages and the letters mended, lines of the paper and the print stay")
{
    const PixPtr text = set_text(WIDTH, HEIGHT);
    const Bitmap scanned = from_pix(scan(text.get(), 0).get());
    const Bitmap drawn = from_pix(PixPtr(pixConvert1To8(nullptr, text.get(), 255, 0)).get());
    constexpr int MARGIN = 60; // free of print
    const struct {
        std::string name;
        const Bitmap &page;
        std::vector<RECT> lines;
        int perMille;
        bool go;
    } cases[] = {
        {"through letters", scanned, {{700, 0, 702, HEIGHT}}, 0, true},
        {"two, one of them wide", scanned, {{400, 0, 401, HEIGHT}, {1000, 0, 1007, HEIGHT}}, 0, true},
        {"begins within the sheet", scanned, {{700, 930, 703, HEIGHT}}, 0, true},
        {"across a sheet that was turned", scanned, {{0, 1201, WIDTH, 1203}}, 0, true},
        {"beside the print, to both edges", scanned, {{MARGIN, 0, MARGIN + 2, HEIGHT}}, 0, true},
        {"beside the print, to one edge, when another cuts letters",
         scanned,
         {{700, 0, 702, HEIGHT}, {MARGIN, 0, MARGIN + 2, 900}},
         0,
         true},
        {"beside the print, which slopes", scanned, {{MARGIN, 300, MARGIN + 2, 1900}}, 9, true},
        {"a rule in the margin", scanned, {{MARGIN, 300, MARGIN + 2, 1900}}, 0, false},
        {"a rule of an old sheet, whose print slopes a little", scanned, {{MARGIN, 300, MARGIN + 2, 1900}}, 6, false},
        {"a rule that was cut off", scanned, {{MARGIN, 300, MARGIN + 2, HEIGHT}}, 0, false},
        {"lines of a score", scanned, {{MARGIN, 300, MARGIN + 2, 1900}, {700, 300, 702, 1900}}, 0, false},
        {"a drawn page's line to both edges", drawn, {{MARGIN, 0, MARGIN + 2, HEIGHT}}, 0, false},
        {"squared paper", scanned, squares(), 0, false},
    };
    for (const auto &c : cases) {
        CAPTURE(c.name);
        Bitmap page = c.page;
        for (const RECT &line : c.lines)
            dim(page, line, &c.page == &scanned ? 0.08 : 0);
        const Bitmap result = cleared(page, 8, c.perMille);
        if (c.go)
            CHECK(10 * difference(result, c.page) < difference(page, c.page));
        else
            CHECK(result.bits == page.bits);
    }
}

TEST_CASE("a black-and-white page loses its streak and keeps its letters")
{
    const PixPtr text = set_text(WIDTH, HEIGHT);
    const Bitmap clean = from_pix(text.get());
    Bitmap page = clean;
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 700; x < 703; ++x)
            page.set(x, y);
    const PixPtr result = to_pix(cleared(page, 1));
    CHECK(agreement(result.get(), text.get()) > 0.997);
}
