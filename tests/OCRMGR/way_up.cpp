// What tells up from down on an English page may mislead on others: small figures read as well upside down, or stand as
// close below each other as in a line, and strokes of Korean letters hang like those of "p" and "g". Such pages stay as
// they are, also while the engine is set for English, and those that no engine reads are put upright by the shapes of their
// letters. An engine decides, so it takes the whole library.
#include "imgapi.h"
#include "page.h"

TEST_CASE("small figures, Korean, Arabic and Georgian letters come out upright")
{
    start_library();
    ZovSetImgSource(IMG_SOURCE_FILE);
    const std::pair<const char *, int32_t> pages[] = {{QV_TEST_DATA "/small_figures.png", IMG_ROTATE_NO},
                                                      {QV_TEST_DATA "/korean_strokes.png", IMG_ROTATE_NO},
                                                      {QV_TEST_DATA "/arabic_letters.png", IMG_ROTATE_NO},
                                                      {QV_TEST_DATA "/georgian_on_its_head.png", IMG_ROTATE_DOWN}};
    for (const auto &[file, turn] : pages) {
        CAPTURE(file);
        HIMG page = nullptr;
        REQUIRE(ZovLoadImgFilePage(file, 0, &page) == ZOV_OK);
        REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
        int32_t rotation = 0;
        REQUIRE(ImgAskRotation(page, &rotation) == ZOV_OK);
        CHECK(rotation == turn);
        ZovFreeImg(page);
    }
}
