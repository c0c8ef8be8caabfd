// Components of a reduced bitmap against an image library; holes against drawn shapes.
#include "DECOMP/ink/components.h"

#include <cstring>
#include <doctest/doctest.h>
#include <leptonica/allheaders.h>
#include <random>

using namespace decomp;

namespace {

// Turns rows of text into a bitmap, with # as ink. The width comes from the first row, so there
// must be at least one row and none may be longer than the first.
ReducedBitmap drawn(std::initializer_list<const char *> rows)
{
    ReducedBitmap bitmap(int(std::strlen(*rows.begin())), int(rows.size()));
    int y = 0;
    for (const char *text : rows) {
        for (int x = 0; text[x]; ++x)
            if (text[x] == '#')
                bitmap.row(y)[x / 8] |= uint8_t(0x80 >> x % 8);
        ++y;
    }
    return bitmap;
}

} // namespace

TEST_CASE("component boxes agree with the image library")
{
    // The fixed seed gives the same picture on every run. A width of 333 is no multiple of 8, so
    // the last byte of each row is only partly used.
    std::mt19937 random(5);
    ReducedBitmap bitmap(333, 120);
    PIX *pix = pixCreate(333, 120, 1);
    for (int i = 0; i < 12000; ++i) {
        const int x = int(random() % 333), y = int(random() % 120);
        bitmap.row(y)[x / 8] |= uint8_t(0x80 >> x % 8);
        pixSetPixel(pix, x, y, 1);
    }
    const std::vector<Component> ours = FindComponents(bitmap);
    // The 8 lets pixels connect diagonally as well. Boxes are compared by index, so FindComponents
    // has to deliver them in the library's order too.
    BOXA *theirs = pixConnCompBB(pix, 8);
    REQUIRE(int(ours.size()) == boxaGetCount(theirs));
    int ink = 0;
    for (int i = 0; i < boxaGetCount(theirs); ++i) {
        l_int32 x, y, w, h;
        boxaGetBoxGeometry(theirs, i, &x, &y, &w, &h);
        CHECK(SameRect(ours[size_t(i)].box, {x, y, x + w, y + h}));
        ink += ours[size_t(i)].ink;
    }
    // Each ink pixel belongs to exactly one component, so the sums must match.
    CHECK(ink == CountInk(bitmap, bitmap.rect()));
    CHECK(FindComponentBoxes(bitmap).size() == ours.size());
    boxaDestroy(&theirs);
    pixDestroy(&pix);
}

TEST_CASE("holes hold what lies inside them")
{
    const ReducedBitmap bitmap =
        drawn({"###########  ", "#    #    #  ", "# ## #    # #", "#    #    #  ", "####### ###  ", "      # #    "});
    const std::vector<Component> found = FindComponents(bitmap);
    // The frame, the two pixels inside it and the single one at the right edge.
    REQUIRE(found.size() == 3);
    const std::vector<Hole> holes = FindHoles(found[0], bitmap);
    REQUIRE(holes.size() == 1); // the right one is open below
    // The hole is 4 wide and 3 high; its area of 12 includes the 2 pixels of ink inside.
    CHECK(holes[0].area == 12);
    CHECK(holes[0].ink == 2);
    CHECK(SameRect(holes[0].box, {1, 1, 5, 4}));
    ReducedBitmap left = bitmap;
    Erase(left, found[0].runs);
    // Erasing the frame by its runs spares what it encloses: 2 pixels inside and 1 outside remain.
    CHECK(CountInk(left, left.rect()) == 3);
}
