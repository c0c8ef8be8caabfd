// The ring of a cup over text, and what else is round.
#include <cmath>
#include <doctest/doctest.h>

#include "IMG/pages.h"
#include "ImgProc/page_for_reading.h"
#include "set_text.h"

namespace {

// A ring as dark as its rim's part of the light tells, 1.5 inches from its middle.
Bitmap with_ring(Bitmap page, int x0, int y0, double light)
{
    constexpr double RADIUS = 450, RIM = 18;
    for (int y = 0; y < page.height; ++y)
        for (int x = 0; x < page.width; ++x) {
            const double away = (std::hypot(x - x0, y - y0) - RADIUS) / RIM;
            page.line(y)[x] = uint8_t(page.line(y)[x] * (1 - (1 - light) * std::exp(-away * away)));
        }
    return page;
}

int differing(const Bitmap &a, const Bitmap &b)
{
    int count = 0;
    for (size_t i = 0; i < a.bits.size(); ++i)
        count += std::abs(a.bits[i] - b.bits[i]) > 48;
    return count;
}

} // namespace

TEST_CASE("the ring of a cup goes out of the text, and stays on paper without")
{
    const PixPtr text = set_text(1600, 2200);
    const Bitmap clean = from_pix(scan(text.get(), 0).get());
    const PixPtr none(pixCreate(1600, 2200, 1));
    const Bitmap blank = from_pix(scan(none.get(), 0).get());
    const struct {
        const Bitmap &page;
        int x, y;
        bool goes;
        int apart = 0; // from a second ring
    } cases[] = {
        {clean, 800, 900, true}, {clean, 200, 1300, true}, {clean, 700, 900, true, 200}, {blank, 800, 900, false}};
    for (const auto &c : cases) {
        CAPTURE(c.x);
        Bitmap stained = with_ring(c.page, c.x, c.y, 0.55);
        if (c.apart)
            stained = with_ring(stained, c.x + c.apart, c.y + c.apart, 0.55);
        CImage image;
        fill_page(image, stained, 8);
        REQUIRE(ClearRings(&image) == ZOV_OK);
        const Bitmap result = bitmap_of(image);
        if (c.goes)
            CHECK(50 * differing(result, c.page) < differing(stained, c.page));
        else
            CHECK(result.bits == stained.bits);
    }
}
