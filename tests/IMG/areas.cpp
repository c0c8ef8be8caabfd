// Areas of images: turned, mirrored, in other sizes and depths, cleared and inverted.
#include <doctest/doctest.h>
#include <functional>

#include "IMG/Kernels/spread.h"
#include "imgapi.h"
#include "pages.h"
#include "qvkit/kernels.h"
#include "scanned_pages.h"

namespace {

Bitmap by_leptonica(const Bitmap &bitmap, int depth, const std::function<Pix *(Pix *)> &change)
{
    if (depth == 24)
        return colours_from_pix(PixPtr(change(colours_to_pix(bitmap).get())).get());
    return from_pix(PixPtr(change(to_pix(bitmap, depth).get())).get());
}

Bitmap turned(CImage &page, const RECT *rect, int rotation)
{
    CImage out;
    REQUIRE(out.RotateImageArea(&page, rect, rotation));
    return bitmap_of(out);
}

} // namespace

TEST_CASE("turns and mirrorings are Leptonica's, bit for bit")
{
    struct {
        int rotation;
        std::function<Pix *(Pix *)> same;
    } turns[] = {
        {IMG_ROTATE_RIGHT, [](Pix *p) { return pixRotate90(p, 1); }},
        {IMG_ROTATE_LEFT, [](Pix *p) { return pixRotate90(p, -1); }},
        {IMG_ROTATE_DOWN, [](Pix *p) { return pixRotate180(nullptr, p); }},
        {IMG_ROTATE_NO | IMG_ROTATE_MIRROR, [](Pix *p) { return pixFlipLR(nullptr, p); }},
        {IMG_ROTATE_DOWN | IMG_ROTATE_MIRROR, [](Pix *p) { return pixFlipTB(nullptr, p); }},
        {IMG_ROTATE_RIGHT | IMG_ROTATE_MIRROR,
         [](Pix *p) { return pixFlipTB(nullptr, PixPtr(pixRotate90(p, 1)).get()); }},
        {IMG_ROTATE_LEFT | IMG_ROTATE_MIRROR,
         [](Pix *p) { return pixFlipTB(nullptr, PixPtr(pixRotate90(p, -1)).get()); }},
    };
    std::mt19937 random(5);
    for (int depth : {1, 4, 8, 24})
        for (auto &turn : turns)
            for (auto [width, height] : {std::pair{1, 1}, {9, 70}, {131, 66}, {64, 8}, {200, 37}}) {
                CAPTURE(depth);
                CAPTURE(turn.rotation);
                CAPTURE(width);
                Bitmap bitmap = noise_of(random, width, height, depth);
                CImage page;
                fill_page(page, bitmap, depth);
                Bitmap expected = by_leptonica(bitmap, depth, turn.same);
                Bitmap got = turned(page, nullptr, turn.rotation);
                REQUIRE(got.width == expected.width);
                REQUIRE(got.bits == expected.bits);

                // A part of the page turns as a copy of that part does.
                const RECT part = {width / 3, height / 4, width, height - height / 5};
                CImage copy;
                REQUIRE(copy.GetImageArea(&page, &part, nullptr, IMG_STRETCH_DELETE));
                REQUIRE(turned(page, &part, turn.rotation).bits == turned(copy, nullptr, turn.rotation).bits);
            }
}

TEST_CASE("scanned pages turn and shrink as in Leptonica")
{
    for (const Bitmap &bitmap : scanned_pages()) {
        CImage page, half;
        fill_page(page, bitmap);
        for (auto [rotation, direction] : {std::pair{IMG_ROTATE_RIGHT, 1}, {IMG_ROTATE_LEFT, -1}}) {
            PixPtr expected(pixRotate90(to_pix(bitmap).get(), direction));
            CHECK(turned(page, nullptr, rotation).bits == from_pix(expected.get()).bits);
        }
        const SIZE size = {bitmap.width / 2, bitmap.height / 2};
        const RECT even = {0, 0, size.cx * 2, size.cy * 2};
        REQUIRE(half.GetImageArea(&page, &even, &size, IMG_STRETCH_OR));
        PixPtr reduced(pixReduceRankBinary2(to_pix(bitmap).get(), 1, nullptr));
        pixSetPadBits(reduced.get(), 0);
        CHECK(pixels_of(half) == from_pix(reduced.get()).bits);
        REQUIRE(page.Compress());
        CHECK(page.IsCompressed());
        CHECK(pixels_of(page) == bitmap.bits);
    }
}

TEST_CASE("a page turns with its zones and remembers how")
{
    CImage page;
    REQUIRE(page.Create({1000, 600}, {300, 200}, 1));
    tagZONE zone{};
    zone.rect = {100, 50, 300, 150};
    REQUIRE(page.InsertZone(0, &zone));
    REQUIRE(ImageRotate(&page, IMG_ROTATE_RIGHT));
    CHECK(page.Width() == 600);
    CHECK(page.XRes() == 200);
    const RECT right = page.Zone(0).rect;
    CHECK(right.left == 450);
    CHECK(right.top == 100);
    CHECK(right.right == 550);
    CHECK(right.bottom == 300);
    int32_t rotation = 0;
    REQUIRE(ImageRotate(&page, IMG_ROTATE_DOWN));
    CHECK(ImgAskRotation(page.Handle(), &rotation) == ZOV_OK);
    CHECK(rotation == IMG_ROTATE_LEFT);
    REQUIRE(ImageRotate(&page, IMG_ROTATE_RIGHT));
    CHECK(page.GetRotation() == 0);
    CHECK(page.Zone(0).rect.left == 100);
    CHECK(page.Zone(0).rect.bottom == 150);
    BitmapLock lock(&page);
    CHECK(!ImageRotate(&page, IMG_ROTATE_LEFT));
    CHECK(GetImgErrorCode() == ZOV_IMG_LOCKED);
}

TEST_CASE("smaller 1-bit copies keep a pixel, any pixel or all pixels of a group")
{
    std::mt19937 random(7);
    for (int width : {96, 130, 202}) {
        Bitmap bitmap = noise(random, width, 64, 0.4);
        CImage page, half;
        fill_page(page, bitmap);
        const SIZE size = {width / 2, 32};
        for (auto [mode, rank] : {std::pair{IMG_STRETCH_OR, 1}, {IMG_STRETCH_AND, 4}}) {
            REQUIRE(half.GetImageArea(&page, nullptr, &size, mode));
            PixPtr expected(pixReduceRankBinary2(to_pix(bitmap).get(), rank, nullptr));
            CHECK(pixels_of(half) == from_pix(expected.get()).bits);
        }
        REQUIRE(half.GetImageArea(&page, nullptr, &size, IMG_STRETCH_DELETE));
        CHECK(half.GetPixel(3, 5) == page.GetPixel(7, 11));
        CHECK(half.XRes() == 150);
    }
}

TEST_CASE("lines are spread evenly over another height")
{
    struct {
        int from, to;
        std::vector<int> taken;
    } cases[] = {{10, 4, {1, 4, 6, 9}}, {3, 7, {0, 0, 1, 1, 1, 2, 2}}, {5, 5, {0, 1, 2, 3, 4}}};
    for (auto &c : cases) {
        CImage page, out;
        REQUIRE(page.Create({4, c.from}, {300, 300}, 8));
        for (int y = 0; y < c.from; ++y)
            *page.GetLineAddress(y) = uint8_t(y);
        const SIZE size = {4, c.to};
        REQUIRE(out.GetImageArea(&page, nullptr, &size, IMG_STRETCH_DELETE));
        for (int y = 0; y < c.to; ++y)
            CHECK(int(out.GetPixel(0, y)) == c.taken[y]);
    }
}

TEST_CASE("reduction to grey is the mean of the area")
{
    std::mt19937 random(9);
    const int width = 240, height = 180;
    for (int depth : {1, 8, 24})
        for (int factor : {2, 3, 5, 20}) {
            CAPTURE(depth);
            CAPTURE(factor);
            Bitmap bitmap = depth == 1 ? noise(random, width, height, 0.2) : noise_of(random, width, height, depth);
            CImage page, grey;
            fill_page(page, bitmap, depth);
            const SIZE size = {width / factor, height / factor};
            REQUIRE(grey.GetImageArea(&page, nullptr, &size, IMG_STRETCH_GRAY));
            REQUIRE(grey.BitsPerPixel() == (depth == 24 ? 24 : 8));
            const int channels = depth == 24 ? 3 : 1;
            int worst = 0;
            for (int y = 0; y < size.cy; ++y)
                for (int x = 0; x < size.cx * channels; ++x) {
                    int sum = 0;
                    for (int i = 0; i < factor; ++i)
                        for (int j = 0; j < factor; ++j) {
                            int column = x / channels * factor + j, line = y * factor + i;
                            sum += depth == 1 ? (bitmap.black(column, line) ? 0 : 255)
                                              : bitmap.line(line)[column * channels + x % channels];
                        }
                    worst = std::max(worst, std::abs(sum / (factor * factor) - grey.GetLineAddress(y)[x]));
                }
            CHECK(worst <= 2);
        }

    SUBCASE("a part of a 1-bit page, in cells of uneven width")
    {
        Bitmap bitmap = noise(random, 331, 200, 0.3);
        CImage page, grey;
        fill_page(page, bitmap);
        const RECT part = {13, 7, 329, 190};
        for (int across : {315, 158, 140, 105, 100, 79, 78, 61, 40, 11}) {
            CAPTURE(across);
            const SIZE size = {across, 50};
            REQUIRE(grey.GetImageArea(&page, &part, &size, IMG_STRETCH_GRAY));
            for (int row = 0, top = part.top; row < size.cy; ++row) {
                const int bottom = part.top + ((row + 1) * 183 + 49) / 50;
                Spread widths(316, across);
                for (int column = 0, left = part.left; column < across; ++column) {
                    const int right = left + widths.next(), area = (right - left) * (bottom - top);
                    int white = area;
                    for (int i = 0; i < area; ++i)
                        white -= bitmap.black(left + i % (right - left), top + i / (right - left));
                    REQUIRE(int(grey.GetPixel(column, row)) == 255 * white / area);
                    left = right;
                }
                top = bottom;
            }
        }
    }
    SUBCASE("at any factor, also in steps and in one direction only")
    {
        CImage page, grey;
        REQUIRE(page.Create({700, 900}, {300, 300}, 8));
        const RECT left = {0, 0, 350, 900};
        REQUIRE(page.SetRect(&left));
        for (SIZE size : {SIZE{333, 127}, {2, 3}, {700, 2}, {1400, 100}}) {
            CAPTURE(size.cx);
            REQUIRE(grey.GetImageArea(&page, nullptr, &size, IMG_STRETCH_GRAY));
            CHECK(grey.GetPixel(0, size.cy - 1) >= 253);
            CHECK(grey.GetPixel(size.cx - 1, 0) == 0);
        }
    }
    SUBCASE("large cells of a 1-bit page")
    {
        CImage page, grey;
        REQUIRE(page.Create({500, 500}, {300, 300}, 1));
        const RECT left = {0, 0, 250, 500};
        REQUIRE(page.SetRect(&left));
        const SIZE size = {2, 2};
        REQUIRE(grey.GetImageArea(&page, nullptr, &size, IMG_STRETCH_GRAY));
        CHECK(grey.GetPixel(0, 1) == 0);
        CHECK(grey.GetPixel(1, 0) == 255);
    }
}

TEST_CASE("areas change their depth")
{
    std::mt19937 random(11);
    Bitmap colours = noise_of(random, 61, 9, 24);
    CImage page, grey, back;
    fill_page(page, colours, 24);
    const RECT rect = {3, 1, 60, 8};
    REQUIRE(grey.ConvertImageArea(&page, 8, &rect));
    const uint8_t *pixel = colours.line(1) + 9;
    CHECK(grey.GetPixel(0, 0) == (77 * pixel[0] + 150 * pixel[1] + 29 * pixel[2]) >> 8);
    REQUIRE(grey.SetPalette(CImage::GreyRamp()));
    REQUIRE(back.ConvertImageArea(&grey, 24, nullptr));
    CHECK(back.GetLineAddress(6)[3 * 56 + 1] == grey.GetPixel(56, 6));

    Bitmap bits = noise(random, 61, 9, 0.5);
    fill_page(page, bits);
    for (int depth : {4, 8, 24}) {
        REQUIRE(back.ConvertImageArea(&page, uint16_t(depth), &rect));
        for (int x = 0; x < 57; ++x) {
            int white = depth == 24 ? back.GetLineAddress(2)[3 * x] : back.GetPixel(x, 2);
            REQUIRE((white == 0) == bits.black(x + 3, 3));
        }
    }
}

TEST_CASE("clearing and inverting touch the rectangle only")
{
    std::mt19937 random(13);
    for (int depth : {1, 4, 8}) {
        Bitmap bitmap = noise_of(random, 77, 20, depth);
        for (int bottomUp : {0, 1}) {
            CImage page;
            page.SetFormat(bottomUp ? IMG_FORMAT_BOTTOMUP : 0);
            const RECT rect = {13, 5, 70, 17};
            const int all = (1 << depth) - 1;
            struct {
                std::function<int32_t()> work;
                std::function<int(int)> inside;
            } works[] = {
                {[&] { return page.ClearRect(&rect); }, [](int) { return 0; }},
                {[&] { return page.SetRect(&rect); }, [=](int) { return all; }},
                {[&] { return page.InvertRect(&rect); }, [=](int v) { return all - v; }},
            };
            for (auto &work : works) {
                fill_page(page, bitmap, depth);
                std::vector<int> before;
                for (int i = 0; i < 77 * 20; ++i)
                    before.push_back(page.GetPixel(i % 77, i / 77));
                REQUIRE(work.work());
                CHECK(page.IsModified());
                for (int i = 0; i < 77 * 20; ++i) {
                    const int x = i % 77, y = i / 77;
                    const bool inside = x >= 13 && x < 70 && y >= 5 && y < 17;
                    REQUIRE(page.GetPixel(x, y) == (inside ? work.inside(before[i]) : before[i]));
                }
            }
        }
    }
    CImage page;
    REQUIRE(page.Create({8, 8}, {300, 300}, 8));
    REQUIRE(page.SetPalette(CImage::GreyRamp()));
    REQUIRE(page.InvertRect(nullptr)); // a palette page changes its colours instead
    CHECK(page.GetInversion());
    CHECK(page.GetPixel(0, 0) == 0);
    CHECK(page.GetPaletteAddress()[0] == 255);
}

TEST_CASE("a part of a page gets the opposite of its colours where the palette lacks them, too")
{
    CImage page;
    REQUIRE(page.Create({8, 8}, {300, 300}, 8));
    const uint8_t blueAndBlack[768] = {20, 30, 120};
    REQUIRE(page.SetPalette(blueAndBlack));
    const RECT part = {2, 2, 6, 6};
    const auto red_at = [&](int x, int y) { return page.GetPaletteAddress()[3 * page.GetPixel(x, y)]; };
    REQUIRE(page.InvertRect(&part));
    CHECK(red_at(0, 0) == 20);
    CHECK(red_at(3, 3) == 235);
    REQUIRE(page.InvertRect(&part));
    CHECK(red_at(3, 3) == 20);
}
