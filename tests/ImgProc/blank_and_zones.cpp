// Blank pages, and pages from which only some zones are left.
#include <cmath>
#include <doctest/doctest.h>
#include <filesystem>
#include <functional>
#include <random>
#include <string>

#include "ImgProc/set_text.h"
#include "imf.h"
#include "img.h"
#include "imgapi.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace {

// Draws synthetic pages in memory, runs the page-cleaning calls on them and compares the answers
// with what was drawn. Black rectangles set through fill are the only ink, and punch stacks them
// into discs. The blank test feeds one table of drawings to ImgIsEmpty, then real scans check the
// opposite answer. The zone test walks a context through init, one call per line and quit; the
// last test counts the pixels left after filtering. With these constants a page is A4 at 300 dpi.
constexpr int DPI = 300, WIDTH = 2480, HEIGHT = 3508;

// Takes the rectangle by value so that callers can pass a braced list and SetRect still gets an
// address. Right and bottom are exclusive.
void fill(CImage &page, RECT area) { page.SetRect(&area); }

void punch(CImage &page, int x, int y, int radius)
{
    for (int dy = -radius; dy <= radius; ++dy) {
        // Half the chord at this row, rounded down; the root never sees a negative number since dy
        // stays within the radius. For radius 35 and dy 21 it is 28, so the row is 57 pixels wide.
        const int half = int(std::sqrt(radius * radius - dy * dy));
        fill(page, {x - half, y + dy, x + half + 1, y + dy + 1});
    }
}

} // namespace

TEST_CASE("paper without print is blank, and a word makes a page")
{
    // The fixed seed makes the drawings repeatable. Two cases draw from this one generator in
    // turn, so reordering them moves their marks.
    std::mt19937 random(1);
    const struct {
        const char *name;
        int32_t empty;
        std::function<void(CImage &)> draw;
    } cases[] = {
        {"white", 1, [](CImage &) {}},
        {"black edge of the scanner's lid", 1,
         [](CImage &p) {
             fill(p, {0, 0, 30, HEIGHT});
         }},
        {"black all around", 1,
         [](CImage &p) {
             fill(p, {0, 0, WIDTH, 40});
             fill(p, {0, HEIGHT - 25, WIDTH, HEIGHT});
             fill(p, {WIDTH - 20, 0, WIDTH, HEIGHT});
         }},
        {"a frayed shadow along one edge", 1,
         [&](CImage &p) {
             // The teeth start 2 to 5 white columns away from the solid band, so they are separate
             // pieces and not part of the black edge.
             fill(p, {0, 0, 32, HEIGHT});
             for (int y = 10; y < HEIGHT - 20; y += 40)
                 fill(p, {34 + int(random() % 4), y, 48, y + 14});
         }},
        {"dust", 1,
         [&](CImage &p) {
             for (int i = 0; i < 300; ++i) {
                 // The modulus keeps the whole 3 by 3 speck on the page.
                 const int x = int(random() % (WIDTH - 4)), y = int(random() % (HEIGHT - 4));
                 fill(p, {x, y, x + 3, y + 3});
             }
         }},
        {"black", 1, [](CImage &p) { p.SetRect(nullptr); }},
        {"two holes", 1,
         [](CImage &p) {
             // Filing holes: 71 pixels are 6 mm across, 945 pixels are 80 mm apart, and the
             // centres lie 12 mm from the edge. The same discs in mid-page, further down, count as
             // content.
             punch(p, 142, 1281, 35);
             punch(p, 142, 2226, 35);
         }},
        {"holes and a word", 0,
         [](CImage &p) {
             punch(p, 142, 1281, 35);
             punch(p, 142, 2226, 35);
             fill(p, {1200, 1500, 1212, 1530});
             fill(p, {1218, 1500, 1230, 1530});
         }},
        {"dots in the middle", 0,
         [](CImage &p) {
             punch(p, 1200, 1281, 35);
             punch(p, 1200, 2226, 35);
         }},
        {"two letters", 0,
         [](CImage &p) {
             fill(p, {1200, 1500, 1206, 1530});
             fill(p, {1212, 1500, 1224, 1530});
             fill(p, {1230, 1500, 1242, 1530});
         }},
        {"a blot", 0,
         [](CImage &p) {
             fill(p, {1200, 1500, 1300, 1600});
         }},
        {"a page number near the edge", 0,
         [](CImage &p) {
             // These digits end 30 pixels above the bottom, closer than the 40 rows of black that
             // another case allows as border, so cutting off a fixed margin would lose them.
             for (int i = 0; i < 3; ++i)
                 fill(p, {1200 + 30 * i, HEIGHT - 60, 1218 + 30 * i, HEIGHT - 30});
         }},
        {"a page number in a frame along the edges", 0,
         [](CImage &p) {
             for (const RECT &side : {RECT{0, 0, WIDTH, 5},
                                      {0, HEIGHT - 5, WIDTH, HEIGHT},
                                      {0, 0, 5, HEIGHT},
                                      {WIDTH - 5, 0, WIDTH, HEIGHT}})
                 fill(p, side);
             // The frame touches all four edges while the digits stand clear of it; dropping the
             // frame must not take them along.
             for (int i = 0; i < 3; ++i)
                 fill(p, {1200 + 30 * i, HEIGHT - 60, 1218 + 30 * i, HEIGHT - 30});
         }},
        {"half black", 0,
         [](CImage &p) {
             // A fully black page counts as blank, but one with a straight black half does not.
             fill(p, {0, 0, WIDTH, HEIGHT / 2});
         }},
    };
    for (const auto &example : cases) {
        CAPTURE(example.name);
        CImage page;
        REQUIRE(page.Create({WIDTH, HEIGHT}, {DPI, DPI}, 1));
        // Clears the page first, so that each drawing only has to add ink.
        page.ClearRect(nullptr);
        example.draw(page);
        // Neither valid answer, so the check also proves that the call wrote a result.
        int32_t empty = -1;
        CHECK(ImgIsEmpty(page.Handle(), &empty) == ZOV_OK);
        CHECK(empty == example.empty);
    }
    int32_t empty = 0;
    // Without an image the call reports an error and still sets the flag to 1, overwriting the 0
    // given here.
    CHECK(ImgIsEmpty(nullptr, &empty) == ZOV_IMG_HANDLE);
    CHECK(empty == 1);
}

TEST_CASE("scanned pages are not blank")
{
    for (const auto &entry : std::filesystem::directory_iterator(QV_PAGES)) {
        const std::string name = entry.path(), end = entry.path().extension();
        if (end != ".tif" && end != ".png")
            continue;
        HIMG page = nullptr;
        REQUIRE(ImfLoadPage(name.c_str(), 0, &page) == ZOV_OK);
        // Starts at the wrong answer, so an untouched flag fails the test.
        int32_t empty = 1;
        CHECK(ImgIsEmpty(page, &empty) == ZOV_OK);
        CAPTURE(name);
        CHECK(empty == 0);
        ImgFree(page);
    }
}

TEST_CASE("only the zones of one kind of print stay in the lines of a page")
{
    for (int depth : {1, 8, 24}) {
        CAPTURE(depth);
        CImage page;
        REQUIRE(page.Create({400, 100}, {300, 300}, uint16_t(depth)));
        // Only the first two zones have both the method and the type wanted. The other two cover
        // the whole page and differ in one of them, so letting either through would keep every
        // pixel. The second zone begins above the page and must be clipped to rows 0 to 19.
        const struct {
            RECT rect;
            int32_t method;
            char type;
        } zones[] = {{{100, 50, 300, 80}, 1, '1'},
                     {{20, -10, 60, 20}, 1, '1'},
                     {{0, 0, 400, 100}, 2, '1'},
                     {{0, 0, 400, 100}, 1, 'g'}};
        for (const auto &given : zones) {
            tagZONE zone{};
            zone.rect = given.rect;
            zone.fm = given.method;
            zone.type = uint8_t(given.type);
            page.InsertZone(page.ZoneCount(), &zone);
        }
        // Set bits are ink at depth 1, while in grey and colour 0 is ink.
        const uint8_t paper = depth == 1 ? 0 : 255, ink = depth == 1 ? 255 : 0;
        ImgClearContext *context = nullptr;
        REQUIRE(ImgClearInit(page.Handle(), 1, &context) == ZOV_OK);
        int wrong = 0;
        for (int y = 0; y < 100; ++y) {
            // Each line starts as solid ink, so whatever the call clears shows up as paper. It
            // takes 50, 400 or 1200 bytes, depending on depth.
            std::vector<uint8_t> line(size_t(400 * depth / 8), ink);
            // No row number is passed: the context counts the lines, so they must come from the
            // top without gaps.
            CHECK(ImgClearLine(context, line.data()) == ZOV_OK);
            for (int x = 0; x < 400; ++x) {
                const bool kept = (y >= 50 && y < 80 && x >= 100 && x < 300) || (y < 20 && x >= 20 && x < 60);
                // At depth 24 this looks at the first of the three bytes of a pixel.
                const bool isInk = depth == 1 ? pBittest(line.data(), x) != 0 : line[size_t(x * depth / 8)] == ink;
                wrong += isInk != kept;
            }
        }
        CHECK(wrong == 0);
        CHECK(ImgClearQuit(context) == ZOV_OK);
        CHECK(paper != ink);
        page.FreeZoneBuffer();
        // With no zones left there is nothing to keep, so init refuses and nulls the caller's
        // pointer.
        CHECK(ImgClearInit(page.Handle(), 1, &context) == ZOV_PARAMETER);
        CHECK(context == nullptr);
    }
}

TEST_CASE("dots all over a zone go, and what is thick stays")
{
    CImage page;
    REQUIRE(page.Create({600, 400}, {300, 300}, 1));
    page.ClearRect(nullptr);
    // Lays 66 rows of 99 single-pixel dots, 6534 in all, more than the upper limit below allows.
    for (int y = 4; y < 396; y += 6)
        for (int x = 4; x < 596; x += 6)
            fill(page, {x, y, x + 1, y + 1});
    fill(page, {200, 100, 260, 160});
    CHECK(ImgFiltRect(page.Handle(), nullptr) == ZOV_OK);
    uint32_t pixels[256] = {};
    const RECT all = page.Bounds();
    ImageHistogram(&page, &all, pixels);
    // The block has 3600 pixels. The lower limit lets it lose a ring one pixel wide and a few
    // more, the upper one leaves room for about 120 stray pixels.
    CHECK(pixels[1] > 58 * 58 - 10);
    CHECK(pixels[1] < 61 * 61);
}
