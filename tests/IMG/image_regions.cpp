// Components and outlines of images: real pages, and what the image forms add to the kernels.
#include <doctest/doctest.h>
#include <set>
#include <tuple>

#include "imgapi.h"
#include "pages.h"
#include "qvkit/kernels.h"
#include "scanned_pages.h"

namespace {

using Boxes = std::multiset<std::tuple<int, int, int, int>>;

int32_t collect(const RECT *box, int32_t, int32_t, void *user)
{
    static_cast<Boxes *>(user)->insert({box->left, box->top, box->right, box->bottom});
    return 1;
}

int32_t stop(const RECT *, int32_t, int32_t, void *calls) { return ++*static_cast<int *>(calls) < 1; }

} // namespace

TEST_CASE("components of scanned pages are Leptonica's")
{
    for (const Bitmap &page : scanned_pages()) {
        CImage image;
        fill_page(image, page);
        Boxes ours, peer;
        REQUIRE(ImageSegmentation(&image, nullptr, collect, &ours) == 1);
        Boxa *boxes = pixConnCompBB(to_pix(page).get(), 8);
        for (int i = 0; i < boxaGetCount(boxes); i++) {
            l_int32 x, y, w, h;
            boxaGetBoxGeometry(boxes, i, &x, &y, &w, &h);
            peer.insert({x, y, x + w, y + h});
        }
        boxaDestroy(&boxes);
        CHECK(ours == peer);
        CHECK(image.GetLockCounter() == 0);
    }
}

TEST_CASE("outlines of an image")
{
    const Bitmap bitmap({"........", ".X...XX.", ".....XX.", "........"});
    CImage image;
    fill_page(image, bitmap);
    uint8_t codes[16];
    const POINT dot{1, 1}, block{5, 1}, white{3, 1};
    CHECK(ImageContur(&image, &dot, codes, 4, nullptr) == -1);
    CHECK(ImageContur(&image, &dot, codes, 5, nullptr) == 4);
    CHECK(std::vector<int>(codes, codes + 5) == std::vector{1, 2, 3, 0, 255});
    CHECK(ImageContur(&image, &white, codes, 16, nullptr) == 0);

    RECT box{};
    const RECT bounds{0, 0, 6, 4};
    CHECK(ImageSegment1(&image, &block, &box, nullptr) == 1);
    CHECK(std::vector{box.left, box.top, box.right, box.bottom} == std::vector{5, 1, 7, 3});
    CHECK(ImageSegment1(&image, &block, &box, &bounds) == 1);
    CHECK(box.right == 6);
    const POINT inside{6, 2};
    CHECK(ImageSegment1l(&image, &inside, &box, nullptr) == 5);
    CHECK(ImageSegment1(&image, &inside, &box, nullptr) == 0); // no outline passes there

    // The last line in memory is the first of the page.
    image.SetFormat(IMG_FORMAT_BOTTOMUP);
    const POINT turned{1, 2};
    CHECK(ImageSegment1l(&image, &turned, &box, nullptr) == 1);
    CHECK(std::vector{box.top, box.bottom} == std::vector{2, 3});

    CImage grey;
    Bitmap values(4, 3, 8);
    values.bits = {7, 7, 1, 7, 1, 1, 7, 7, 1, 1, 1, 1};
    fill_page(grey, values, 8);
    const POINT first{0, 0};
    CHECK(ImageConturC(&grey, 7, &first, codes, 16, nullptr) == 14);
    CHECK(ImageConturC(&grey, 7, &first, codes, 14, nullptr) == -14);
}

TEST_CASE("what cannot be searched is refused")
{
    CImage page, grey, empty;
    fill_page(page, Bitmap({"X.X", "..."}));
    fill_page(grey, Bitmap(3, 2, 8), 8);
    const RECT outside{0, 0, 4, 2}, whole{0, 0, 3, 2};
    struct {
        CImage *image;
        const RECT *rect;
        ZOVERR code;
    } cases[] = {
        {&grey, nullptr, ZOV_IMG_DEPTH}, {&page, &outside, ZOV_IMG_RECT}, {&empty, nullptr, ZOV_IMG_NO_BITMAP}};
    for (const auto &c : cases) {
        Boxes boxes;
        uint8_t codes[9];
        const POINT point{0, 0};
        CHECK(ImageSegmentation(c.image, c.rect, collect, &boxes) == 0);
        CHECK(GetImgErrorCode() == c.code);
        CHECK(ImageSegmentation0(c.image, c.rect, collect, &boxes) == 0);
        CHECK(ImageSegmentationStep(c.image, c.rect, collect, 1, 0, &boxes) == 0);
        CHECK(ImageContur(c.image, &point, codes, 9, c.rect) == 0);
        CHECK(ImageSegmentContour(
                  c.image, c.rect, 1, [](Contour *, void *) { return 0; }, nullptr) == 0);
        CHECK(boxes.empty());
    }
    int calls = 0;
    CHECK(ImageSegmentation(&page, &whole, stop, &calls) == 0);
    CHECK(calls == 1);
}
