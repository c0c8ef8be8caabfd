// Reduced bitmaps against the same operations of an image library.
#include "DECOMP/page/reduced.h"

#include <doctest/doctest.h>
#include <leptonica/allheaders.h>
#include <random>

#include "DECOMP/page/block_ops.h"

using namespace decomp;

namespace {

struct Page {
    int width, height, bytesPerLine;
    std::vector<uint8_t> bits;
};

// Blobs of ink, so that edges of words and rows matter.
Page random_page(int width, int height, unsigned seed)
{
    Page page{width, height, (width + 31) / 32 * 4, {}};
    page.bits.resize(size_t(page.bytesPerLine) * size_t(height));
    std::mt19937 random(seed);
    for (int blob = 0; blob < 200; ++blob) {
        const int x0 = int(random() % unsigned(width)), y0 = int(random() % unsigned(height));
        const int x1 = std::min(width, x0 + 1 + int(random() % 9)), y1 = std::min(height, y0 + 1 + int(random() % 9));
        for (int y = y0; y < y1; ++y)
            for (int x = x0; x < x1; ++x)
                page.bits[size_t(y) * size_t(page.bytesPerLine) + size_t(x / 8)] |= uint8_t(0x80 >> x % 8);
    }
    return page;
}

PIX *pix_of(const uint8_t *bits, int width, int height, int bytesPerLine)
{
    PIX *pix = pixCreate(width, height, 1);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (bits[y * bytesPerLine + x / 8] >> (7 - x % 8) & 1)
                pixSetPixel(pix, x, y, 1);
    return pix;
}

bool same(const ReducedBitmap &ours, PIX *theirs)
{
    PIX *pix = pix_of(ours.row(0), ours.width(), ours.height(), ours.bytes_per_line());
    l_int32 equal = 0;
    pixEqual(pix, theirs, &equal);
    pixDestroy(&pix);
    return equal;
}

} // namespace

TEST_CASE("reduction, dilation and counts agree with the image library")
{
    for (const auto &[width, height] : {std::pair{640, 400}, {517, 203}, {1030, 98}}) {
        CAPTURE(width);
        const Page page = random_page(width, height, unsigned(width));
        const ReducedBitmap reduced = ReducePage(page.bits.data(), page.bytesPerLine, width, height, 4);

        // The library cuts the page to whole reduced pixels in two steps of 2; cut it before.
        PIX *whole = pix_of(page.bits.data(), width / 4 * 4, height / 4 * 4, page.bytesPerLine);
        PIX *theirs = pixReduceRankBinaryCascade(whole, 1, 1, 0, 0);
        CHECK(same(reduced, theirs));

        SEL *cross = selCreateFromString(" x xXx x ", 3, 3, nullptr);
        PIX *wide = pixDilate(nullptr, theirs, cross);
        CHECK(same(DilateCross(reduced), wide));

        std::mt19937 random(7);
        for (int i = 0; i < 50; ++i) {
            const int x = int(random() % unsigned(reduced.width())), y = int(random() % unsigned(reduced.height()));
            const int w = 1 + int(random() % 150), h = 1 + int(random() % 8);
            ::BOX *box = boxCreate(x, y, w, h);
            l_int32 count = 0;
            pixCountPixelsInRect(theirs, box, &count, nullptr);
            boxDestroy(&box);
            CHECK(CountInk(reduced, {x, y, x + w, y + h}) == count);
            CHECK(AnyInk(reduced, {x, y, x + w, y + h}) == (count > 0));
        }
        selDestroy(&cross);
        pixDestroy(&wide);
        pixDestroy(&theirs);
        pixDestroy(&whole);
    }
}

TEST_CASE("clearing a rectangle leaves the pixels around it")
{
    const Page page = random_page(700, 60, 3);
    const ReducedBitmap before = ReducePage(page.bits.data(), page.bytesPerLine, 700, 60, 2);
    ReducedBitmap after = before;
    const RECT cleared = {13, 4, 130, 21};
    ClearRect(after, cleared);
    CHECK(CountInk(after, cleared) == 0);
    CHECK(CountInk(after, after.rect()) == CountInk(before, before.rect()) - CountInk(before, cleared));
}
