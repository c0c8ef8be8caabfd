// Which engine a zone gets, and the walks over engines and filling methods.
#include "OCRMGR/manager_state.h"
#include "ocr.h"
#include "page.h"

namespace {

// Says which modules are loaded, for the length of a test.
class Loaded {
public:
    Loaded(std::initializer_list<int> modules) : before_(manager().records)
    {
        for (ModuleInfoRecord &record : manager().records)
            record.version = 0;
        for (int module : modules)
            manager().records[size_t(module)].version = 1;
    }
    ~Loaded() { manager().records = before_; }

private:
    std::array<ModuleInfoRecord, MODULE_COUNT> before_;
};

} // namespace

TEST_CASE("the engine of a zone follows from its print, its characters and what is loaded")
{
    start_library();
    Sheet sheet(400, 300, 100);
    Page page(sheet);
    const struct {
        std::initializer_list<int> loaded;
        int32_t method, filter;
        uint32_t mode;
        int32_t engine;
    } cases[] = {
        {{MODULE_CORE}, FM_OMNIFONT, CHR_ALL, MODE_CHOOSE, RM_KEL},
        {{MODULE_CORE, MODULE_PAGE_ENGINE}, FM_OMNIFONT, CHR_ALL, MODE_CHOOSE, RM_KEL}, // nobody counts the votes
        {{MODULE_CORE, MODULE_PAGE_ENGINE, MODULE_VOTE2}, FM_OMNIFONT, CHR_ALL, MODE_CHOOSE, RM_PLUS2W},
        {{MODULE_CORE, MODULE_PAGE_ENGINE, MODULE_VOTE2}, FM_OMNIFONT, CHR_UPPER, MODE_CHOOSE, RM_KEL},
        {{MODULE_CORE, MODULE_PAGE_ENGINE, MODULE_THIRD_ENGINE, MODULE_VOTE2, MODULE_VOTE3},
         FM_OMNIFONT,
         CHR_ALL,
         MODE_CHOOSE,
         RM_PLUS3W},
        {{MODULE_PAGE_ENGINE, MODULE_THIRD_ENGINE}, FM_OMNIFONT, CHR_ALL, MODE_CHOOSE, RM_GLK},
        {{MODULE_CORE}, FM_OMNIFONT, CHR_ALL, 3, RM_NONE},
        {{MODULE_CORE}, FM_OMNIFONT, CHR_ALL, MODE_ASIAN, RM_ASN},
        {{}, FM_OMR, CHR_ALL, MODE_CHOOSE, RM_NONE},
        {{MODULE_HANDPRINT, MODULE_HANDPRINT2}, FM_ICR, CHR_DIGIT, MODE_CHOOSE, RM_HNR},
        {{MODULE_HANDPRINT, MODULE_HANDPRINT2}, FM_ICR, CHR_ALL, MODE_CHOOSE, RM_RER},
        {{MODULE_MATRIX}, FM_OCRB, CHR_ALL, MODE_CHOOSE, RM_MAT},
        {{MODULE_CORE}, FM_NO_OCR, CHR_ALL, MODE_CHOOSE, RM_NONE},
    };
    manager().votesByItself = true;
    for (const auto &c : cases) {
        CAPTURE(c.engine);
        Loaded loaded(c.loaded);
        manager().engineMode = c.mode;
        ZovDeleteAllZone(page);
        page.add_zone({0, 0, 100, 100}, c.filter);
        CImage::CheckHandle(page)->SetZoneFM(0, c.method);
        CHECK(OcrGetZoneEngine(page, 0) == c.engine);
        manager().engineMode = MODE_CHOOSE;
    }
    manager().votesByItself = false;
    CImage::CheckHandle(page)->SetZoneRM(0, RM_RER); // the host's choice stands, loaded or not
    CHECK(OcrGetZoneEngine(page, 0) == RM_RER);
    CHECK(OcrZonesMissEngine(page) == 1);
}

TEST_CASE("walks over engines and filling methods end")
{
    start_library();
    const int32_t engines[] = {RM_PLUS3W, RM_PLUS2W, RM_KEL, RM_GLK, RM_MTX, RM_NONE, RM_NONE};
    int32_t next = OcrGetFirstEngine(FM_OMNIFONT);
    for (int32_t engine : engines) {
        CHECK(next == engine);
        next = OcrGetNextEngine();
    }
    const int32_t methods[] = {FM_OMNIFONT, FM_DOT24, FM_OCRA, FM_OCRB, FM_NO_OCR, FM_NO_OCR};
    next = OcrGetFirstFM(RM_KEL);
    for (int32_t method : methods) {
        CHECK(next == method);
        next = OcrGetNextFM();
    }
}

TEST_CASE("settings of single engines")
{
    start_library();
    int32_t resident = 0;
    CHECK(OcrSetRMResident(15, 1) == ZOV_PARAMETER);
    CHECK(OcrGetRMResident(0, &resident) == ZOV_PARAMETER);
    REQUIRE(OcrSetRMResident(RM_BAR, 1) == ZOV_OK);
    REQUIRE(OcrGetRMResident(RM_BAR, &resident) == ZOV_OK);
    CHECK(resident == 1);
    uint32_t keep[20] = {};
    REQUIRE(OcrGetModmanKeepDll(keep, 0) == ZOV_OK);
    CHECK(keep[MODULE_BARCODE] == 1);
    CHECK(keep[MODULE_CORE] == 1);
    keep[MODULE_BARCODE] = keep[MODULE_CORE] = 0;
    REQUIRE(OcrSetModmanKeepDll(keep, 0) == ZOV_OK);
    REQUIRE(OcrGetModmanKeepDll(keep, 0) == ZOV_OK);
    CHECK(keep[MODULE_BARCODE] == 0);
    CHECK(keep[MODULE_CORE] == 1); // stays
    char text[5] = "";
    REQUIRE(ZovSetRMSpecParams(RM_KEL, "speed=3") == ZOV_OK);
    REQUIRE(ZovGetRMSpecParams(RM_KEL, text, sizeof text) == ZOV_OK);
    CHECK(std::string(text) == "spee"); // ended inside the buffer
    REQUIRE(ZovSetRMSpecParams(RM_KEL, nullptr) == ZOV_OK);
}

TEST_CASE("settings of engines that are not there are kept, and go back to what is usual")
{
    start_library();
    BAR_ENA types{}, usual{};
    REQUIRE(ZovGetBarTypes(usual) == ZOV_OK);
    for (int i = 0; i < ZOV_BAR_TYPES; ++i)
        CHECK(usual[i] == (i == 0 || i == 4 || i == 6 || i == 10 || i == 12));
    types[7] = 1;
    REQUIRE(ZovSetBarTypes(types) == ZOV_OK);
    const HNR_BOXDATA box{40, 30, 5};
    REQUIRE(ZovSetHnrParams(&box, 0) == ZOV_OK);
    REQUIRE(ZovSetOmrParams(1, 2, 3) == ZOV_OK);

    BAR_ENA got{};
    HNR_BOXDATA gotBox{};
    uint32_t spaces = 1, fill = 0, frame = 0;
    int32_t sensitivity = 0;
    REQUIRE(ZovGetBarTypes(got) == ZOV_OK);
    REQUIRE(ZovGetHnrParams(&gotBox, &spaces) == ZOV_OK);
    REQUIRE(ZovGetOmrParams(&fill, &frame, &sensitivity) == ZOV_OK);
    CHECK(got[7] == 1);
    CHECK(got[0] == 0);
    CHECK(gotBox.width == 30);
    CHECK(spaces == 0);
    CHECK(frame == 2);
    CHECK(sensitivity == 3);
    uint32_t level = 0;
    REQUIRE(OcrSetSuspect(1) == ZOV_OK);
    REQUIRE(OcrDefaultSettings() == ZOV_OK);
    REQUIRE(ZovGetBarTypes(got) == ZOV_OK);
    CHECK(got[0] == 1);
    REQUIRE(OcrGetSuspect(&level) == ZOV_OK);
    CHECK(level == 3);

    const char *name = "";
    REQUIRE(ZovGetBarTypeName(6, &name) == ZOV_OK);
    CHECK(std::string(name) == "CODE 39");
    REQUIRE(ZovGetBarTypeName(ZOV_BAR_TYPES, &name) == ZOV_OK);
    CHECK(name == nullptr);
    CHECK(ZovGetBarTypeName(ZOV_BAR_TYPES + 1, &name) == ZOV_PARAMETER);
}

TEST_CASE("lists of engines that vote")
{
    start_library();
    uint32_t list[4] = {}, count = 0;
    REQUIRE(ZovGetVote(1, list, &count) == ZOV_OK);
    REQUIRE(count == 2);
    CHECK(list[1] == RM_KEL);
    const uint32_t three[] = {RM_GLK, RM_KEL, RM_MTX};
    REQUIRE(ZovSetVote(15, three, 3) == ZOV_OK);
    REQUIRE(ZovGetVote(15, list, &count) == ZOV_OK);
    CHECK(count == 3);
    CHECK(list[0] == RM_GLK);
    CHECK(ZovSetVote(16, three, 3) == ZOV_PARAMETER);
    CHECK(ZovGetVote(16, list, &count) == ZOV_PARAMETER);
}
