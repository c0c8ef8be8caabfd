// Small figures may read as well upside down, or stand as close below each other as in a line: an upright page of them
// stays as it is. An engine decides, so it takes the whole library.
#include "imgapi.h"
#include "page.h"

TEST_CASE("an upright table of small figures is not turned")
{
    start_library();
    ZovSetImgSource(IMG_SOURCE_FILE);
    HIMG page = nullptr;
    REQUIRE(ZovLoadImgFilePage(QV_TEST_DATA "/small_figures.png", 0, &page) == ZOV_OK);
    REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
    int32_t rotation = 0;
    REQUIRE(ImgAskRotation(page, &rotation) == ZOV_OK);
    CHECK(rotation == IMG_ROTATE_NO);
    ZovFreeImg(page);
}
