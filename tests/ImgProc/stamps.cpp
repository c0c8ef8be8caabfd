// Coloured stamps over black print, and other colours beside it.
#include <algorithm>
#include <cmath>
#include <doctest/doctest.h>

#include "IMG/pages.h"
#include "even_tints.h"
#include "set_text.h"

namespace {

constexpr int WIDTH = 1600, HEIGHT = 2200;

// Rings around each other, up to an inch from their middle, in a blue as dark as print.
bool is_inked(int x, int y, int x0, int y0)
{
    const double away = std::hypot(x - x0, y - y0);
    return away < 300 && std::fmod(away, 50) > 40;
}

template <class Inked>
Bitmap in_colours(const Bitmap &grey, Inked inked)
{
    constexpr int INK[] = {50, 70, 190};
    Bitmap page(grey.width, grey.height, 24);
    for (int y = 0; y < grey.height; ++y)
        for (int x = 0; x < grey.width; ++x)
            for (int c = 0; c < 3; ++c)
                page.line(y)[3 * x + c] = uint8_t(grey.line(y)[x] * (inked(x, y) ? INK[c] : 255) / 255);
    return page;
}

} // namespace

TEST_CASE("letters below a coloured stamp are read without it; coloured letters and stamps on free paper stay")
{
    const PixPtr text = set_text(WIDTH, HEIGHT);
    const Bitmap grey = from_pix(scan(text.get(), 0).get());
    const PixPtr none(pixCreate(WIDTH, HEIGHT, 1));
    const Bitmap blank = from_pix(scan(none.get(), 0).get());
    const auto even_of = [](const Bitmap &page) {
        CImage image;
        fill_page(image, page, 24);
        return without_dots(&image);
    };

    const auto stamp = [](int x, int y) { return is_inked(x, y, 800, 900); };
    const std::shared_ptr<CImage> even = even_of(in_colours(grey, stamp));
    REQUIRE(even);
    const Bitmap cleared = bitmap_of(*even);
    int wrong = 0, all = 0;
    for (int y = 600; y < 1200; ++y)
        for (int x = 500; x < 1100; ++x)
            if (stamp(x, y)) {
                ++all;
                wrong += (cleared.line(y)[x] < 128) != (grey.line(y)[x] < 128);
            }
    CHECK(5 * wrong < all); // it stays in the white between paragraphs

    CHECK(!even_of(in_colours(blank, stamp)));
    int line = 1000; // between two of the text
    while (std::count_if(grey.line(line), grey.line(line) + WIDTH, [](uint8_t level) { return level < 128; }))
        ++line;
    CHECK(!even_of(in_colours(grey, [=](int, int y) { return y > line; })));
}
