// Stamps over black print, in a colour and as greys, and other shades beside it.
#include <algorithm>
#include <cmath>
#include <doctest/doctest.h>

#include "IMG/pages.h"
#include "even_tints.h"
#include "set_text.h"
#include "stamps_over_print.h"

namespace {

constexpr int WIDTH = 1600, HEIGHT = 2200;

// Rings around each other, up to an inch from their middle.
bool is_inked(int x, int y, int x0, int y0)
{
    const double away = std::hypot(x - x0, y - y0);
    return away < 300 && std::fmod(away, 50) > 40;
}

// As a scanner with so many bits gives it: a blue as dark as print, or a grey half as dark.
template <class Inked>
Bitmap with_ink(const Bitmap &grey, int bits, Inked inked)
{
    constexpr int BLUE[] = {50, 70, 190}, GREY = 110;
    const int colours = bits / 8;
    Bitmap page(grey.width, grey.height, bits);
    for (int y = 0; y < grey.height; ++y)
        for (int x = 0; x < grey.width; ++x)
            for (int c = 0; c < colours; ++c)
                page.line(y)[colours * x + c] = uint8_t(grey.line(y)[x] *
                                                        (!inked(x, y)   ? 255
                                                         : colours == 3 ? BLUE[c]
                                                                        : GREY) /
                                                        255);
    return page;
}

} // namespace

TEST_CASE("letters below a stamp are read without it; letters of its shade stay, and on free paper all that is level")
{
    const PixPtr text = set_text(WIDTH, HEIGHT);
    const Bitmap grey = from_pix(scan(text.get(), 0).get());
    const PixPtr none(pixCreate(WIDTH, HEIGHT, 1));
    const Bitmap blank = from_pix(scan(none.get(), 0).get());
    const auto stamp = [](int x, int y) { return is_inked(x, y, 800, 900); };
    int line = 1000; // between two of the text
    while (std::count_if(grey.line(line), grey.line(line) + WIDTH, [](uint8_t level) { return level < 128; }))
        ++line;

    Bitmap paler = grey; // from there on, letters have the stamp's own shade
    for (uint8_t *level = paler.line(line); level < paler.line(HEIGHT - 1) + WIDTH; ++level)
        *level = uint8_t(std::min(255, *level / 2 + 110));

    const auto with_free_top = [&](auto isLetter) {
        Bitmap page = grey;
        for (int y = 0; y < 400; ++y)
            for (int x = 0; x < WIDTH; ++x)
                page.line(y)[x] = uint8_t(grey.line(y % 100)[x] - (isLetter(x, y) ? 147 : 0));
        return page;
    };
    // In dark grey: noise makes some pixels of a letter as black as print, and others paler.
    const Bitmap heading =
        with_free_top([](int x, int y) { return y >= 200 && y < 270 && x >= 200 && x < 700 && x % 35 < 14; });
    const Bitmap free = with_free_top([](int, int) { return false; });
    const auto lines_at = [](double slope, int white) { // of a stamp, between whose letters it is
        return [=](int x, int y) {
            const double down = y - 200 - slope * (x - 600);
            return std::abs(x - 600) < 250 && std::abs(down) < 100 && std::fmod(down + 100, 50) < 25 && x % 30 >= white;
        };
    };

    for (const int bits : {24, 8}) {
        CAPTURE(bits);
        const auto even_of = [bits](const Bitmap &page, auto inked) {
            CImage image;
            fill_page(image, with_ink(page, bits, inked), bits);
            return without_overprint(&image);
        };
        const std::shared_ptr<CImage> even = even_of(grey, stamp);
        REQUIRE(even);
        const Bitmap cleared = bitmap_of(*even);
        int wrong = 0, all = 0;
        for (int y = 600; y < 1200; ++y)
            for (int x = 500; x < 1100; ++x)
                if (stamp(x, y)) {
                    ++all;
                    wrong += (cleared.line(y)[x] < 128) != (grey.line(y)[x] < 128);
                }
        CHECK(20 * wrong < all);

        CImage page; // the stamp's ink is whole where print lay over it, and the print is not in it
        fill_page(page, with_ink(grey, bits, stamp), bits);
        const auto stamps = stamps_over_print(&page);
        REQUIRE((stamps && stamps->size() == 1));
        CImage inkGrey;
        REQUIRE(inkGrey.ConvertImageArea(ink_of_stamp(stamps->front(), &page).get(), 8, nullptr));
        const Bitmap ink = bitmap_of(inkGrey);
        const RECT &place = stamps->front().place;
        int wrongInk = 0;
        for (int y = 0; y < ink.height; ++y)
            for (int x = 0; x < ink.width; ++x)
                wrongInk += (ink.line(y)[x] < 200) != stamp(place.left + x, place.top + y);
        CHECK(8 * wrongInk < all);

        CHECK(!even_of(blank, stamp));
        CHECK(!even_of(grey, [=](int, int y) { return y > line; }));
        CHECK(!even_of(heading, [](int, int) { return false; }));
        CHECK(even_of(free, lines_at(0.2, 10)));
        CHECK(!even_of(free, lines_at(0, 10)));
        CHECK(!even_of(free, lines_at(0.2, 0))); // as in charts
        CHECK((bits == 24 || !even_of(paler, [](int x, int y) { return is_inked(x, y, 800, 1200); })));
    }
}

TEST_CASE("the soft edges of enlarged letters are no stamp, nor is small print that is thin and grey by then")
{
    const PixPtr text = set_text(1400, 800), black(pixConvert1To8(nullptr, text.get(), 245, 20)),
                 small(pixScale(black.get(), 0.5f, 0.5f)), page(pixCopy(nullptr, black.get()));
    pixRasterop(page.get(), 0, 400, 1400, 400, PIX_SET, nullptr, 0, 0);
    pixRasterop(page.get(), 100, 420, 700, 370, PIX_SRC, small.get(), 0, 0);
    const PixPtr narrow = set_text(1000, 800), thin(pixConvert1To8(nullptr, narrow.get(), 245, 10)),
                 coarse(pixScale(thin.get(), 0.6f, 0.6f)); // hardly softer than a common scan
    const struct {
        const PixPtr &sheet;
        float size;
    } sheets[] = {{black, 4}, {page, 4}, {coarse, 2}};
    for (const auto &[sheet, size] : sheets) {
        const PixPtr soft(pixBlockconv(sheet.get(), 1, 1)), large(pixScale(soft.get(), size, size));
        CImage image;
        fill_page(image, from_pix(large.get()), 8);
        CHECK(!without_overprint(&image));
    }
}

// A letter is black in one part and grey in another; elsewhere on the page few are.
TEST_CASE("letters that are softer in a part of the page than in others are no stamp")
{
    Bitmap page(WIDTH, HEIGHT, 8);
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x) {
            const bool isPrint = y > 200 && y < 2000 && x > 100 && x < 1500 && x % 20 < 11 && y % 50 < 30;
            const bool isSoft = (x > 600 && x < 1000 && y > 700 && y < 1100) || (x / 20 % 7 == 0 && y / 50 % 2);
            page.line(y)[x] = !isPrint ? 240 : isSoft && x % 20 < 5 ? 120 : 20;
        }
    CImage image;
    fill_page(image, page, 8);
    CHECK(!stamps_over_print(&image));
}
