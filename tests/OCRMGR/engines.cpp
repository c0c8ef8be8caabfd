// Which engine a zone gets, and the walks over engines and filling methods.
#include "page.h"

#include "OCRMGR/manager_state.h"
#include "ocr.h"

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
        {{MODULE_CORE, MODULE_PAGE_ENGINE, MODULE_THIRD_ENGINE, MODULE_VOTE2, MODULE_VOTE3}, FM_OMNIFONT, CHR_ALL,
         MODE_CHOOSE, RM_PLUS3W},
        {{MODULE_PAGE_ENGINE, MODULE_THIRD_ENGINE}, FM_OMNIFONT, CHR_ALL, MODE_CHOOSE, RM_GLK},
        {{MODULE_CORE}, FM_OMNIFONT, CHR_ALL, 3, RM_NONE},
        {{MODULE_CORE}, FM_OMNIFONT, CHR_ALL, MODE_ASIAN, RM_ASN},
        {{}, FM_OMR, CHR_ALL, MODE_CHOOSE, RM_NONE},
        {{MODULE_HANDPRINT, MODULE_HANDPRINT2}, FM_ICR, CHR_DIGIT, MODE_CHOOSE, RM_HNR},
        {{MODULE_HANDPRINT, MODULE_HANDPRINT2}, FM_ICR, CHR_ALL, MODE_CHOOSE, RM_RER},
        {{MODULE_MATRIX}, FM_OCRB, CHR_ALL, MODE_CHOOSE, RM_MAT},
        {{MODULE_CORE}, FM_NO_OCR, CHR_ALL, MODE_CHOOSE, RM_NONE},
    };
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
    CImage::CheckHandle(page)->SetZoneRM(0, RM_BAR); // the host's choice stands, loaded or not
    CHECK(OcrGetZoneEngine(page, 0) == RM_BAR);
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
    char text[5] = "";
    REQUIRE(ZovSetRMSpecParams(RM_KEL, "speed=3") == ZOV_OK);
    REQUIRE(ZovGetRMSpecParams(RM_KEL, text, sizeof text) == ZOV_OK);
    CHECK(std::string(text) == "spee"); // ended inside the buffer
    REQUIRE(ZovSetRMSpecParams(RM_KEL, nullptr) == ZOV_OK);
}
