// Text scores above 0, pictures below.
#include <doctest/doctest.h>
#include <random>

#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/segmentation.h"
#include "drawn_page.h"

TEST_CASE("the score tells text from pictures")
{
    DrawnPage page(2480, 1800);
    const RECT text = {200, 200, 1100, 1000}, solid = {1300, 200, 2200, 1000}, shades = {200, 1100, 1100, 1700};
    page.text(text);
    page.fill(solid);
    std::mt19937 random(1); // grains as a dithered photograph has them
    for (int y = shades.top; y < shades.bottom; y += 3)
        for (int x = shades.left; x < shades.right; x += 3)
            if (int(random() % 900) < x - shades.left)
                page.fill({x, y, x + 2, y + 2});
    const PageContext c(page);
    CHECK(decomp::LookOf(c, text).surely_text());
    CHECK(decomp::LookOf(c, solid).likely_picture());
    CHECK(decomp::LookOf(c, shades).likely_picture());
    const decomp::Look narrow = decomp::LookOf(c, {200, 200, 400, 1000});
    CHECK((!narrow.likely_text() && !narrow.likely_picture()));
}
