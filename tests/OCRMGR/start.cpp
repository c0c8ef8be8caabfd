// Starting and stopping the manager alone. Runs last: the tests before it use the whole library.
#include "ocr.h"
#include "page.h"

TEST_CASE("levels of the start" * doctest::test_suite("zz"))
{
    start_library();
    REQUIRE(ZovSetUserDictionary("former.usr", "") == ZOV_OK);
    REQUIRE(ZovQuit() == ZOV_OK);
    CHECK(OcrQuit(4) == ZOV_NOT_INIT);
    ModuleInfoRecord *records = nullptr;
    uint32_t count = 0;
    REQUIRE(OcrInit(ZovGetAddr, 0, 1) == ZOV_OK);
    REQUIRE(OcrGetModInfo(&records, &count) == ZOV_OK);
    REQUIRE(count == MODULE_COUNT);
    CHECK(records[MODULE_OCRMGR].version == 1200);
    CHECK(records[MODULE_DECOMP].version > 0);
    CHECK(records[MODULE_SPELL].version == 0);
    CHECK(records[MODULE_CORE].version == 0);
    CHECK(OcrTestRecognize(nullptr, nullptr, nullptr, nullptr) == ZOV_NOT_LOADED);
    HIMG image = nullptr;
    REQUIRE(ZovCreateImg(100, 100, 300, 300, 1, &image) == ZOV_OK);
    CHECK(OcrRecognize(image, ".", nullptr, 0) == ZOV_NOT_LOADED);
    CHECK(ZovFreeImg(image) == ZOV_OK);
    CHECK(OcrGetFirstTextFormat(nullptr, 0) == ZOV_NOT_LOADED);
    CHECK(OcrQuit(1) == ZOV_OK);
    CHECK(OcrQuit(1) == ZOV_NOT_INIT);
    REQUIRE(OcrSetRMResident(RM_SEA, 1) == ZOV_OK); // loads it

    const ZOVERR again = ZovInit(0);
    CHECK((again == ZOV_OK || again == ZOV_INIT_WARNING));
    CHECK((ZovGetLastError(nullptr, nullptr, 0) != ZOV_OK) == (again == ZOV_INIT_WARNING));
    REQUIRE(OcrGetModInfo(&records, &count) == ZOV_OK);
    CHECK(records[MODULE_CORE].version > 0);
    CHECK(records[MODULE_BARCODE2D].version > 0);
    char dictionary[20] = "";
    CHECK(ZovGetUserDictionary(dictionary, sizeof dictionary, nullptr, 0) == ZOV_OK);
    CHECK(std::string(dictionary) == "");
    CHECK(OcrGetOcrCapability(FM_OMNIFONT, 0) == 1);
    CHECK(OcrGetOcrCapability(FM_ICR, 0) == 0);
}
