// What tells up from down on an English page may mislead on others: small figures read as well upside down, or stand as
// close below each other as in a line, and strokes of Korean letters hang like those of "p" and "g". Such pages stay as
// they are, also while the engine is set for English. An engine decides, so it takes the whole library.
#include "imgapi.h"
#include "page.h"

TEST_CASE("upright pages of small figures or Korean letters are not turned")
{
    start_library();
    ZovSetImgSource(IMG_SOURCE_FILE);
    for (const char *file : {QV_TEST_DATA "/small_figures.png", QV_TEST_DATA "/korean_strokes.png"}) {
        CAPTURE(file);
        HIMG page = nullptr;
        REQUIRE(ZovLoadImgFilePage(file, 0, &page) == ZOV_OK);
        REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
        int32_t rotation = 0;
        REQUIRE(ImgAskRotation(page, &rotation) == ZOV_OK);
        CHECK(rotation == IMG_ROTATE_NO);
        ZovFreeImg(page);
    }
}
