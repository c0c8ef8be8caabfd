// Black and white for photographed pages.
#include <doctest/doctest.h>
#include <memory>

#include "img.h"
#include "imgapi.h"
#include "imgproc.h"
#include "qvkit/kernels.h"
#include "zovcore.h"

namespace {

// Builds grey pages with uneven light, grey bridges or a hard shadow, turns them into black and
// white and compares the result with the formula that drew them. Img3DCut and ImgConvert2BWX are
// put through all three tests, ImgCutLine through the first only. Most checks count wrong pixels
// through is_black; the bridge test counts connected pieces with ImageSegmentation instead.
constexpr int WIDTH = 400, HEIGHT = 200;

// Paper that darkens to the right, with upright strokes on it.
std::unique_ptr<CImage> shaded_page(int ink)
{
    auto page = std::make_unique<CImage>();
    REQUIRE(page->Create({WIDTH, HEIGHT}, {300, 300}, 8));
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x) {
            // Paper falls from 230 at the left to 97 at the right. With ink at 50 percent the
            // leftmost strokes are 115, lighter than the paper at the right, so no single
            // threshold can separate the two.
            const int paper = 230 - x / 3;
            const bool stroke = y % 40 >= 10 && y % 40 < 30 && x % 12 < 4;
            page->GetLineAddress(y)[x] = uint8_t(stroke ? paper * ink / 100 : paper);
        }
    return page;
}

bool is_black(CImage &page, int x, int y) { return Bittest(page.GetLineAddress(y), 0, x, 0) != 0; }

} // namespace

TEST_CASE("strokes come out of uneven light, and even paper stays white")
{
    const auto page = shaded_page(50);
    CELLTHR *cells = nullptr;
    // The plus turns each lambda into a plain function pointer, which gives the list one common
    // type.
    for (auto convert : {+[](CImage *in, CImage *out) { return Img3DCut(in, IMG_RESENH_NO, out); },
                         +[](CImage *in, CImage *out) { return ImgConvert2BWX(in, 75, IMG_RESENH_NO, out, nullptr); },
                         +[](CImage *in, CImage *out) { return ImgCutLine(in, out); }}) {
        CImage bin;
        REQUIRE(convert(page.get(), &bin) == ZOV_OK);
        int wrong = 0;
        for (int y = 0; y < HEIGHT; ++y)
            for (int x = 0; x < WIDTH; ++x)
                wrong += is_black(bin, x, y) != (y % 40 >= 10 && y % 40 < 30 && x % 12 < 4);
        CHECK(wrong == 0);
    }
    CImage twice;
    REQUIRE(ImgConvert2BWX(page.get(), 75, IMG_RESENH_YES, &twice, &cells) == ZOV_OK);
    // Enhancement doubles the pixels in each direction and the resolution with them, so the print
    // keeps its size.
    CHECK(twice.Width() == 2 * WIDTH);
    CHECK(twice.XRes() == 600);
    REQUIRE(cells != nullptr);
    // Cells are 32 pixels wide, 13 to a row here, so index 12 is the right end of the top row. Its
    // threshold must be lower because the paper is darker there.
    CHECK(cells[0].threshold > cells[(WIDTH + 31) / 32 - 1].threshold);
    // The cell array belongs to the caller.
    ZovMemFree(cells);

    // The black and white result is no valid grey input. The failing call must also null cells,
    // which still held the array just freed.
    CHECK(ImgConvert2BWX(&twice, 75, IMG_RESENH_NO, &twice, &cells) == ZOV_IMG_DEPTH);
    CHECK(cells == nullptr);
}

TEST_CASE("letters joined by a grey bridge come apart, also a single pair among others")
{
    constexpr int BRIDGE = 150, PAIRS = 8;
    // Moving the blocks down by two rows checks that the outcome does not hang on one vertical
    // position.
    for (const auto &[joined, top] : {std::pair(PAIRS, 90), std::pair(1, 90), std::pair(1, 92)}) {
        CAPTURE(joined);
        CAPTURE(top);
        CImage page, bin;
        REQUIRE(page.Create({WIDTH, HEIGHT}, {300, 300}, 8));
        page.SetRect(nullptr);
        for (int i = 0; i < PAIRS; ++i) // pairs of blocks, and between them a low bridge
            for (int y = 0; y < 30; ++y)
                for (int x = 0; x < 40; ++x) {
                    const bool ink = x < 18 || x >= 22;
                    // The bridge fills the 4 columns between two blocks, but only 4 of their 30
                    // rows. With one joined pair it is the fifth.
                    const bool bridge = !ink && y >= 13 && y < 17 && (joined == PAIRS || i == PAIRS / 2);
                    if (ink || bridge)
                        page.GetLineAddress(top + y)[10 + i * 48 + x] = uint8_t(ink ? 30 : BRIDGE);
                }
        int letters = 0;
        // Called once for each connected piece; the running count is never zero, and it has to be
        // reset before the next segmentation.
        const auto count = [](const RECT *, int32_t, int32_t, void *user) -> int32_t {
            return ++*static_cast<int *>(user);
        };
        REQUIRE(ImgConvert2BWX(&page, 75, IMG_RESENH_NO, &bin, nullptr) == ZOV_OK);
        ImageSegmentation(&bin, nullptr, count, &letters);
        // Here the bridge turns black and makes one piece of two: 8 pieces with all pairs joined,
        // 15 with one. Img3DCut below must find all 16.
        CHECK(letters == 2 * PAIRS - joined);
        for (const int32_t enhancement : {IMG_RESENH_NO, IMG_RESENH_YES}) {
            letters = 0;
            REQUIRE(Img3DCut(&page, enhancement, &bin) == ZOV_OK);
            ImageSegmentation(&bin, nullptr, count, &letters);
            CHECK(letters == 2 * PAIRS);
        }
    }
}

TEST_CASE("a shadow is paper up to its edge, with print and without; a dark bar stays black")
{
    constexpr int SIDE = 700, SHADOW = 250;
    // Much larger than a 32 pixel cell, so some cells hold nothing but ink and offer no paper to
    // compare with.
    const RECT bar = {420, 560, 660, 660};
    const auto is_ink = [&](int x, int y) {
        const bool stroke = x >= 60 && x < 500 && y >= 60 && y < 460 && y % 50 < 30 && x % 14 < 4;
        return stroke || (x >= bar.left && x < bar.right && y >= bar.top && y < bar.bottom);
    };
    CImage page, bin;
    REQUIRE(page.Create({SIDE, SIDE}, {300, 300}, 8));
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x) {
            // The shadow's edge slants from x 250 at the top to about 75 at the bottom, passing
            // through the print and then through bare paper. Shadowed paper is 90 beside lit paper
            // of up to 230, yet it must come out white; ink is a quarter of the local light, 22 in
            // the shadow.
            const int light = x + y / 4 < SHADOW ? 90 : 230 - y / 10;
            page.GetLineAddress(y)[x] = uint8_t(is_ink(x, y) ? light / 4 : light);
        }
    for (auto convert :
         {+[](CImage *in, CImage *out) { return Img3DCut(in, IMG_RESENH_NO, out); },
          +[](CImage *in, CImage *out) { return ImgConvert2BWX(in, 75, IMG_RESENH_NO, out, nullptr); }}) {
        REQUIRE(convert(&page, &bin) == ZOV_OK);
        int wrong = 0;
        for (int y = 0; y < SIDE; ++y)
            for (int x = 0; x < SIDE; ++x)
                wrong += is_black(bin, x, y) != is_ink(x, y);
        // Allows less than one wrong pixel per row on average, out of 490000.
        CHECK(wrong < SIDE); // along the edge a few
    }
}
