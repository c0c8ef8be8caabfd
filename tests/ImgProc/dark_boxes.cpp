// Dark boxes with white print on them, and dark areas that only have white in them.
#include "ImgProc/black_white/dark_boxes.h"

#include <doctest/doctest.h>
#include <random>

TEST_CASE("white print on black stands in lines, the light in a photograph does not")
{
    struct Case {
        const char *what;
        bool inLines;
    };
    for (const Case &k : {Case{"print", true}, Case{"photograph", false}}) {
        CAPTURE(k.what);
        CImage page;
        page.Create({1600, 1200}, {300, 300}, 1);
        const RECT dark = {200, 200, 1400, 900};
        page.SetRect(&dark);
        std::mt19937 any(1);
        for (int i = 0; i < 240; ++i) {
            const int x = k.inLines ? 260 + i % 40 * 27 : 260 + int(any() % 1060);
            const int y = k.inLines ? 260 + i / 40 * 100 : 260 + int(any() % 560);
            const RECT light = {x, y, x + 18, y + 30};
            page.ClearRect(&light);
        }
        CHECK(DarkBoxes(&page, nullptr, 0).empty() == !k.inLines);
    }
}
