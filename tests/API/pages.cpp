// The functions for hosts on a real page, through all rooms.
#include <atomic>
#include <cstring>
#include <doctest/doctest.h>
#include <string>
#include <thread>
#include <vector>

#include "Ground/job_worker.h"
#include "decomp.h"
#include "img.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

const std::string PAGE = QV_TEST_DATA "/page.tif";

struct Library {
    Library()
    {
        ZOVERR code = ZovInit(0);
        REQUIRE((code == ZOV_OK || code == ZOV_INIT_WARNING));
        ZovSetImgSource(IMG_SOURCE_FILE);
    }
    ~Library()
    {
        ZovSetCBProgMon(nullptr);
        CHECK(ZovQuit() == ZOV_OK);
    }
};

std::string bits_of(HIMG image)
{
    CImage *page = CImage::CheckHandle(image);
    if (!page)
        return {};
    BitmapLock lock(page);
    return std::string(reinterpret_cast<char *>(lock.bits()), size_t(page->BytesPerLine()) * page->Height());
}

struct Page {
    HIMG image = nullptr;
    Page() { REQUIRE(ZovLoadImgFilePage(PAGE.c_str(), 0, &image) == ZOV_OK); }
    ~Page() { CHECK(ZovFreeImg(image) == ZOV_OK); }
    operator HIMG() const { return image; }
    std::string bits() const { return bits_of(image); }
};

std::string text_of(HIMG image)
{
    LETTER *letters = nullptr;
    int32_t count = 0;
    std::string text;
    if (ZovGetLetters(image, &letters, &count) != ZOV_OK)
        return text;
    for (int32_t i = 0; i < count; ++i) {
        if (letters[i].spaces)
            text += ' ';
        text += static_cast<char>(letters[i].code);
        if (letters[i].ends & LETTER_END_LINE)
            text += '\n';
    }
    ZovFreeLetters(image, letters);
    return text;
}

void recognise_lines(HIMG page, int32_t top, int32_t bottom)
{
    ZONE lines{};
    lines.rect = {0, top, 1000, bottom};
    lines.type = '1';
    CHECK(ZovInsertZone(page, &lines, 0) == ZOV_OK);
    CHECK(ZovRecognize(page, nullptr) == ZOV_OK);
}

std::string text_in_memory()
{
    void *text = nullptr;
    uint32_t length = 0;
    CHECK(ZovGetText(&text, &length) == ZOV_OK);
    return std::string(static_cast<char *>(text), length);
}

} // namespace

TEST_CASE("a page becomes letters and a document")
{
    Library library;
    Page page;
    REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
    REQUIRE(ZovLocateZones(page, nullptr) == ZOV_OK);
    int32_t zones = 0;
    REQUIRE(ZovGetZoneCount(page, &zones) == ZOV_OK);
    CHECK(zones > 0);
    std::string resultFile = "api_pages_test.atm";
    REQUIRE(ZovRecognize(page, resultFile.c_str()) == ZOV_OK);
    CHECK(text_of(page).find("The quick brown fox") != std::string::npos);

    STATISTIC statistic;
    REQUIRE(ZovGetStatistics(&statistic) == ZOV_OK);
    CHECK(statistic.letters > 100);
    CHECK(statistic.recognitionTime > 0);

    void *text = nullptr;
    uint32_t length = 0;
    REQUIRE(ZovSetTextFormat("Text - Standard") == ZOV_OK);
    REQUIRE(ZovConvert2Doc(resultFile.c_str(), ".") == ZOV_OK);
    REQUIRE(ZovGetText(&text, &length) == ZOV_OK);
    CHECK(std::string(static_cast<char *>(text), length).find("lazy dog") != std::string::npos);
    CHECK(ZovFreeText() == ZOV_OK);
    CHECK(ZovGetText(&text, &length) == ZOV_OK);
    CHECK((!text && !length));
    REQUIRE(ZovSetTextFormat("Open eBook 1.0") == ZOV_OK); // one file tells what the book holds, another is its text
    REQUIRE(ZovConvert2Doc(resultFile.c_str(), ".") == ZOV_OK);
    REQUIRE(ZovGetText(&text, &length) == ZOV_OK);
    CHECK(std::string(static_cast<char *>(text), length).find("lazy dog") != std::string::npos);
    ZovFreeText();
    ZovRemove(resultFile.c_str());
}

TEST_CASE("a page whose document cannot be written goes into another one, and only into one")
{
    Library library;
    Page page;
    REQUIRE(ZovRecognize(page, nullptr) == ZOV_OK);
    REQUIRE(ZovSetTextFormat("Text - Standard") == ZOV_OK);
    CHECK(ZovConvert2Doc(nullptr, "/no/such/folder/page.txt") == ZOV_FILE_NOT_FOUND);
    CHECK(ZovConvert2Doc(nullptr, "/sys/page.txt") == ZOV_FILE_ACCESS); // nobody may write there
    char about[64] = "";
    ZovGetLastError(nullptr, about, sizeof about);
    CHECK(std::string(about) == "/sys/page.txt");
    CHECK(ZovConvert2Doc(nullptr, ".") == ZOV_OK);
    CHECK(ZovConvert2Doc(nullptr, ".") == ZOV_TXT_UNAVAILABLE);
}

TEST_CASE("a thread writes the page that it has recognised and is still at work with, any other the last one")
{
    Library library;
    REQUIRE(ZovSetTextFormat("Text - Standard") == ZOV_OK);
    const auto other = [] { recognise_lines(Page(), 225, 450); };
    {
        Page page;
        recognise_lines(page, 0, 225);
        std::thread(other).join();
        CHECK(ZovConvert2Doc(nullptr, ".") == ZOV_OK);
        CHECK(text_in_memory().find("seven wizards") != std::string::npos);
        CHECK(ZovConvert2Doc(nullptr, ".") == ZOV_OK);
        CHECK(text_in_memory().find("next morning") != std::string::npos);
        CHECK(ZovConvert2Doc(nullptr, ".") == ZOV_TXT_UNAVAILABLE);
    }
    {
        Page page;
        recognise_lines(page, 0, 225);
        std::thread(recognise_lines, HIMG(page), 225, 450).join(); // the same page anew
        CHECK(ZovConvert2Doc(nullptr, ".") == ZOV_OK);
        CHECK(text_in_memory().find("next morning") != std::string::npos);
    }
    recognise_lines(Page(), 0, 225); // the host wants no document of it
    std::thread(other).join();
    CHECK(ZovConvert2Doc(nullptr, ".") == ZOV_OK);
    CHECK(text_in_memory().find("next morning") != std::string::npos);
    {
        HIMG empty = nullptr;
        REQUIRE(ZovCreateImg(500, 400, 300, 300, 1, &empty) == ZOV_OK);
        CHECK(ZovRecognize(empty, nullptr) == ZOV_OCR_NO_ZONES);
        Page page;
        std::thread(recognise_lines, HIMG(page), 225, 450).join();
        CHECK(ZovConvert2Doc(nullptr, ".") == ZOV_OK);
        CHECK(text_in_memory().find("next morning") == std::string::npos);
        ZovFreeImg(empty);
    }
}

TEST_CASE("a thread gets the text of its own document, whatever others convert and free, and then the last one")
{
    Library library;
    REQUIRE(ZovSetTextFormat("Text - Standard") == ZOV_OK);
    const auto convert = [](int32_t top, int32_t bottom) {
        recognise_lines(Page(), top, bottom);
        CHECK(ZovConvert2Doc(nullptr, ".") == ZOV_OK);
    };
    convert(0, 225);
    std::thread([&] {
        convert(225, 450);
        CHECK(text_in_memory().find("next morning") != std::string::npos);
        ZovFreeText();
        CHECK(text_in_memory() == "");
    }).join();
    std::thread(convert, 225, 450).join();
    for (int call = 0; call < 2; ++call) // a host may ask for the length first
        CHECK(text_in_memory().find("seven wizards") != std::string::npos);
    std::thread(convert, 225, 450).join();
    CHECK(text_in_memory().find("next morning") != std::string::npos);
    convert(0, 225);
    // A host whose calls come now from one thread, now from another.
    std::thread([&] {
        CHECK(text_in_memory().find("seven wizards") != std::string::npos);
        convert(225, 450);
    }).join();
    CHECK(text_in_memory().find("next morning") != std::string::npos);
}

TEST_CASE("preparing in the worker and in the calling thread give the same page")
{
    Library library;
    ZovSetImgRotation(IMG_ROTATE_RIGHT);
    ZovSetImgDeskew(IMG_DESKEW_SET);
    ZovSetImgSlope(20);
    std::string prepared[2];
    const int32_t timeouts[2] = {60000, -1};
    for (int i = 0; i < 2; ++i) {
        Page page;
        std::string before = page.bits();
        ZONE zone{};
        zone.rect = {10, 20, 110, 60};
        zone.type = '1';
        REQUIRE(ZovInsertZone(page, &zone, 0) == ZOV_OK);
        LETTER letter{};
        letter.code = 'x';
        REQUIRE(ZovPutLetters(page, &letter, 1) == ZOV_OK);

        ZovSetTimeOut(timeouts[i]);
        REQUIRE(ZovPreprocessImg(page) == ZOV_OK);
        prepared[i] = page.bits();
        CHECK(prepared[i] != before);
        CImage *image = CImage::CheckHandle(page);
        CHECK(std::string(image->GetPathName()) == PAGE);
        CHECK(image->GetRotation() == 1);
        CHECK(image->GetSlope() == 20);
        CHECK(image->ZoneCount() == 1);
        CHECK(text_of(page)[0] == 'x');
    }
    CHECK(prepared[0] == prepared[1]);
    ZovSetTimeOut(180000);
}

TEST_CASE("four pages at once come out as one alone")
{
    Library library;
    auto work = [](std::string &bits, int32_t &zones, ZOVERR &code) {
        HIMG image = nullptr;
        ZovSetImgRotation(IMG_ROTATE_NO);
        ZovSetImgDeskew(IMG_DESKEW_SET);
        ZovSetImgSlope(15);
        code = ZovLoadImgFilePage(PAGE.c_str(), 0, &image);
        if (code == ZOV_OK)
            code = ZovPreprocessImg(image);
        if (code == ZOV_OK)
            code = ZovLocateZones(image, nullptr);
        if (code == ZOV_OK)
            code = ZovGetZoneCount(image, &zones);
        bits = bits_of(image);
        ZovFreeImg(image);
    };
    std::string alone, together[4];
    int32_t zones = 0, zonesTogether[4] = {};
    ZOVERR code, codes[4] = {};
    work(alone, zones, code);
    REQUIRE(code == ZOV_OK);
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&, i] { work(together[i], zonesTogether[i], codes[i]); });
    for (std::thread &thread : threads)
        thread.join();
    for (int i = 0; i < 4; ++i) {
        CHECK(codes[i] == ZOV_OK);
        CHECK(zonesTogether[i] == zones);
        CHECK((together[i] == alone));
    }
}

TEST_CASE("a host stops the preparation, in its own thread")
{
    Library library;
    static std::atomic<int> calls;
    static std::thread::id host;
    calls = 0;
    host = std::this_thread::get_id();
    Page page;
    ZovSetCBProgMon([](PROGRESSMONITOR *record) -> ZOVERR {
        CHECK(std::this_thread::get_id() == host);
        CHECK(record->process == 2);
        return ++calls == 2 ? ZOV_FAULT : ZOV_OK;
    });
    CHECK(ZovPreprocessImg(page) == ZOV_STOPPED);
    CHECK(calls == 2);
    CHECK(page.bits().size() > 0);
    ZovSetCBProgMon(nullptr);
    CHECK(ZovPreprocessImg(page) == ZOV_OK);
}

TEST_CASE("a host hears of its pages, whatever other threads want to hear")
{
    Library library;
    static std::atomic<uint32_t> heard; // a bit for each part of the work
    ZovSetCBProgMon([](PROGRESSMONITOR *record) {
        heard |= 1u << record->process;
        return ZOV_OK;
    });
    const auto read_page = [] {
        heard = 0;
        const Page page;
        ZovPreprocessImg(page);
        ZovLocateZones(page, nullptr);
        ZovRecognize(page, ".");
    };
    std::thread(read_page).join(); // a thread that set nothing has what was set last
    CHECK((heard & 0x1D) == 0x1D);
    std::thread([] { ZovSetCBProgMon(nullptr); }).join();
    read_page();
    CHECK((heard & 0x1D) == 0x1D);
    ZovQuit();
    ZovInit(0);
    read_page();
    CHECK((heard & 0x1D) == 0x1D);
}

TEST_CASE("a preparation that takes too long leaves the page as it was")
{
    constexpr int TRIES = 50; // on a busy machine the work may be done before the clock is looked at
    int32_t pages = 0;
    Library library;
    for (int32_t timeout : {0, 1}) {
        ZovSetTimeOut(timeout);
        ZOVERR code = ZOV_OK;
        for (int i = 0; i < TRIES && code == ZOV_OK; ++i) {
            Page page;
            const RECT other = {pages, 0, pages + 1, 1}; // what was found out about a page is remembered
            ++pages;
            REQUIRE(ZovInvertImgArea(page, &other) == ZOV_OK);
            const std::string before = page.bits();
            code = ZovPreprocessImg(page);
            CHECK((code == ZOV_OK || page.bits() == before));
        }
        CHECK(code == ZOV_TIMEOUT);
    }
    Page page;
    ZovSetTimeOut(180000);
    for (int i = 0; i < 1000 && abandoned_jobs(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    CHECK(ZovPreprocessImg(page) == ZOV_OK);
}

TEST_CASE("a page in work cannot be freed, nor the library stopped")
{
    Library library;
    static HIMG shared;
    static ZOVERR freed, quit;
    const struct {
        const char *name;
        ZOVERR (*run)(HIMG);
    } calls[] = {{"preparing", [](HIMG image) { return ZovPreprocessImg(image); }},
                 {"zoning", [](HIMG image) { return ZovLocateZones(image, nullptr); }},
                 {"recognising", [](HIMG image) { return ZovRecognize(image, "."); }}};
    for (int32_t timeOut : {180000, -1}) {
        Page page;
        shared = page;
        ZovSetTimeOut(timeOut);
        for (const auto &call : calls) {
            CAPTURE(call.name);
            freed = quit = ZOV_OK;
            ZovSetCBProgMon([](PROGRESSMONITOR *) -> ZOVERR {
                freed = ZovFreeImg(shared);
                quit = ZovQuit();
                return ZOV_OK;
            });
            CHECK(call.run(page) == ZOV_OK);
            CHECK(freed == ZOV_IMG_LOCKED);
            CHECK(quit == ZOV_BUSY);
        }
        ZovSetCBProgMon(nullptr);
    }
}

TEST_CASE("other threads read, change and free a page while it is worked on")
{
    Library library;
    static const ZONE table = [] {
        ZONE zone{};
        zone.rect = {10, 10, 200, 100};
        zone.type = 't';
        return zone;
    }();
    constexpr ZOVERR (*others[])(HIMG) = {
        [](HIMG image) { return ZovRotateImg(image, IMG_ROTATE_DOWN); },
        [](HIMG image) { return ZovInsertZone(image, &table, 0); },
        [](HIMG image) {
            ZONE found;
            return ZovGetZoneInfo(image, &found, 0);
        },
        [](HIMG image) { return ZovDeleteAllZone(image); },
        [](HIMG image) { return ZovFreeRecognitionData(image); },
        [](HIMG image) { return text_of(image).empty() ? ZOV_OCR_NO_TEXT : ZOV_OK; },
        [](HIMG image) { return ZovWriteRDFile(image, "*result of another thread"); },
        [](HIMG image) { return ZovFreeImg(image); },
    };
    static std::atomic<HIMG> shared;
    std::atomic<bool> done{false};
    std::vector<std::thread> threads;
    for (size_t first : {0, 3})
        threads.emplace_back([&, first] {
            for (size_t i = first; !done; ++i) {
                others[i % std::size(others)](shared);
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
        });
    for (int round = 0; round < 6; ++round) {
        HIMG image = nullptr;
        REQUIRE(ZovLoadImgFilePage(PAGE.c_str(), 0, &image) == ZOV_OK);
        shared = image;
        for (const ZOVERR code : {ZovPreprocessImg(image), ZovLocateZones(image, nullptr), ZovRecognize(image, ".")})
            CHECK((code == ZOV_OK || code == ZOV_IMG_HANDLE || code == ZOV_IMG_NONE || code == ZOV_IMG_LOCKED ||
                   code == ZOV_OCR_NO_TEXT || code == ZOV_OCR_NO_ZONES || code == ZOV_OCR_STOPPED));
        ZovFreeImg(image);
    }
    done = true;
    for (std::thread &thread : threads)
        thread.join();
}

TEST_CASE("one recognition at a time")
{
    Library library;
    Page page;
    static HIMG shared;
    static ZOVERR second, quit;
    shared = page;
    second = quit = ZOV_OK;
    ZovSetCBProgMon([](PROGRESSMONITOR *record) {
        if (record->process >= 4) {
            second = ZovRecognize(shared, nullptr);
            quit = ZovQuit();
        }
        return ZOV_OK;
    });
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(second == ZOV_BUSY);
    CHECK(quit == ZOV_BUSY);
}

// The letters of such a page are read before the host asks for them.
TEST_CASE("a page whose zones are found beside a recognition has the letters that it has alone")
{
    Library library;
    static const auto keep_upper_half = [](HIMG image) {
        ZONE zone{};
        CHECK(ZovGetZoneInfo(image, &zone, 0) == ZOV_OK);
        zone.rect.bottom = (zone.rect.top + zone.rect.bottom) / 2;
        ZovDeleteAllZone(image);
        CHECK(ZovInsertZone(image, &zone, 0) == ZOV_OK);
    };
    constexpr void (*changes[])(HIMG) = {
        [](HIMG) {},
        [](HIMG image) { keep_upper_half(image); },
        [](HIMG image) { CHECK(ZovRotateImg(image, IMG_ROTATE_DOWN) == ZOV_OK); },
        [](HIMG image) { CHECK(CImage::CheckHandle(image)->InvertRect(nullptr)); },
    };
    const auto prepare = [](HIMG image) {
        ZovPreprocessImg(image);
        CHECK(ZovLocateZones(image, nullptr) == ZOV_OK);
    };
    std::string before;
    for (const auto change : changes) {
        std::string texts[2];
        for (const bool beside : {false, true}) {
            Page page;
            if (beside)
                std::thread([&] { prepare(page); }).join();
            else
                prepare(page);
            change(page);
            ZovRecognize(page, ".");
            texts[beside] = text_of(page);
        }
        CHECK(texts[0] == texts[1]);
        CHECK(texts[0] != before);
        before = texts[0];
    }
    Page unwanted;
    std::thread([&] { prepare(unwanted); }).join();
} // the page is freed, and the library stops, while its text is being read

TEST_CASE("images line by line, one reader and one writer")
{
    Library library;
    IMG_INFO info{40, 3, 200, 200, 5, 1};
    uint8_t lines[3][8] = {{1, 2, 3, 4, 5}, {6, 7, 8, 9, 10}, {11, 12, 13, 14, 15}};
    CHECK(ZovWriteImg(lines[0]) == ZOV_NULL_POINTER);
    REQUIRE(ZovStartWriteImg(&info) == ZOV_OK);
    REQUIRE(ZovStartWriteImg(&info) == ZOV_OK); // drops the first
    for (uint8_t *line : lines)
        REQUIRE(ZovWriteImg(line) == ZOV_OK);
    HIMG image = nullptr;
    REQUIRE(ZovStopWriteImg(&image) == ZOV_OK);
    CHECK(ZovStopWriteImg(&image) == ZOV_NULL_POINTER);

    uint16_t lineBytes = 0;
    uint8_t line[8] = {};
    CHECK(ZovReadImg(line) == ZOV_NULL_POINTER);
    REQUIRE(ZovStartReadImg(image, nullptr, IMG_ROTATE_NO, &lineBytes) == ZOV_OK);
    for (uint8_t *expected : lines) {
        REQUIRE(ZovReadImg(line) == ZOV_OK);
        CHECK(std::memcmp(line, expected, 5) == 0);
    }
    CHECK(ZovStopReadImg() == ZOV_OK);
    CHECK(ZovFreeImg(image) == ZOV_OK);
    CHECK(ZovFreeImg(image) == ZOV_IMG_HANDLE);
}

TEST_CASE("the library stops while another thread opens pages line by line")
{
    ZovInitPart(1);
    std::atomic<HIMG> page{nullptr};
    std::atomic<bool> over{false};
    std::thread reader([&] {
        for (uint16_t bytes; !over;)
            ZovStartReadImg(page, nullptr, IMG_ROTATE_NO, &bytes);
    });
    for (int i = 0; i < 50; ++i) {
        HIMG next = nullptr;
        CHECK(ZovCreateImg(50, 40, 300, 300, 8, &next) == ZOV_OK);
        page = next;
        std::this_thread::sleep_for(std::chrono::microseconds(50));
        CHECK(ZovQuit() == ZOV_OK);
        ZovInitPart(1);
    }
    over = true;
    reader.join();
    ZovQuit();
}

TEST_CASE("a missing pointer is told")
{
    Library library;
    HIMG image = nullptr;
    REQUIRE(ZovCreateImg(50, 40, 300, 300, 8, &image) == ZOV_OK);
    IMG_INFO info{};
    int32_t number = 0;
    uint32_t length = 0;
    void *bits = nullptr;
    tagZOVLINE *lines = nullptr;
    const ZOVERR answers[] = {
        ZovCreateImg(50, 40, 300, 300, 8, nullptr),
        ZovGetImgInfo(image, nullptr),
        ZovGetImgArea(image, nullptr, nullptr, nullptr, &bits),
        ZovGetImgArea(image, nullptr, nullptr, &info, nullptr),
        ZovRotateImgArea(image, nullptr, IMG_ROTATE_LEFT, &info, nullptr),
        ZovTransformImg(image, nullptr, nullptr, 1, nullptr),
        ZovTransformImgPalette(image, nullptr, nullptr, nullptr),
        ZovConvertImg2BW(image, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, nullptr),
        ZovDetectImgSkew(image, nullptr, &number),
        ZovStartWriteImg(nullptr),
        ZovConvertCodePage2Intern(nullptr, nullptr),
        ZovConvertIntern2CodePage('A', 4, nullptr, &length),
        ZovConvertCodePage2Unicode('A', nullptr),
        ZovConvertUnicode2CodePage(u'A', nullptr),
        OcrSpCheckWord(nullptr, nullptr),
        OcrGetSpFirstSuggWord(nullptr, nullptr, 0),
        OcrSpellZoneWord(nullptr, image, 0, 0, nullptr, 0, nullptr, nullptr),
        OcrInitSpLang(0, nullptr),
        DecompSearchLines(image, nullptr, &lines, nullptr, &lines, &number),
        ZovTransformCoordinates(image, 1, nullptr, 0),
        ZovRead(0, nullptr, 4, &length),
    };
    for (size_t call = 0; call < std::size(answers); ++call) {
        CAPTURE(call);
        CHECK(answers[call] == ZOV_NULL_POINTER);
    }
    CHECK(ZovPutImgArea(nullptr, &info, image, 0, 0, nullptr) == ZOV_PARAMETER);
    CHECK(ZovCheckCodePageI(nullptr, 10) == ZOV_PARAMETER);
    CHECK(DecompFindGriddedTables(image, nullptr, nullptr, 3, nullptr, 0) == ZOV_PARAMETER);
    ZovTraceSetModuleTag(nullptr);
    GetSegm(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    CHECK(ZovFreeImg(image) == ZOV_OK);
}

TEST_CASE("zones of a host")
{
    Library library;
    HIMG image = nullptr;
    REQUIRE(ZovCreateImg(500, 400, 300, 300, 1, &image) == ZOV_OK);
    ZONE zone{}, found{};
    zone.rect = {10, 10, 200, 100};
    zone.type = '1';
    zone.fm = FM_OMNIFONT;
    std::strcpy(zone.chk_sect, "names");
    CHECK(ZovAddZone(image, &zone, 1) == ZOV_PARAMETER); // nothing to copy yet
    REQUIRE(ZovAddZone(image, &zone, 0) == ZOV_OK);
    zone.rect = {10, 200, 200, 300};
    zone.fm = FM_BARCODE;
    REQUIRE(ZovAddZone(image, &zone, 1) == ZOV_OK); // only the rectangle is new
    REQUIRE(ZovGetZoneInfo(image, &found, 1) == ZOV_OK);
    CHECK(found.rect.top == 200);
    CHECK(found.fm == FM_OMNIFONT);
    CHECK(std::string(found.chk_sect) == "names");
    CHECK(ZovGetZoneInfo(image, &found, 2) == ZOV_OCR_ZONE_INDEX);

    uint8_t params[40], back[40] = {};
    std::memset(params, 7, sizeof params);
    CHECK(ZovSetEngineSpecZoneParams(image, 0, params, sizeof params) == ZOV_OK);
    CHECK(ZovGetEngineSpecZoneParams(image, 0, back, sizeof back) == ZOV_OK);
    CHECK(back[15] == 7);
    CHECK(back[16] == 0);
    CHECK(ZovDeleteAllZone(image) == ZOV_OK);
    CHECK(ZovFreeImg(image) == ZOV_OK);
}

TEST_CASE("a host that is asked about a full disk reads the dictionary that is being saved")
{
    Library library;
    static char16_t word[20];
    uint32_t flags = 0;
    REQUIRE(ZovOpenMaintenanceUD() == ZOV_OK);
    CHECK(ZovOpenMaintenanceUD() == ZOV_ALREADY_OPEN);
    CHECK(ZovAddItemUD(nullptr, u"Kx42", 0) == ZOV_OK);
    ZovSetErrorCallback([](int32_t) -> int32_t {
        uint32_t flags = 0;
        return ZovGetFirstItemUD(nullptr, word, sizeof word, &flags) != ZOV_OK;
    });
    CHECK(ZovSaveUD("/dev/full") == ZOV_FILE_DISK_FULL);
    ZovSetErrorCallback(nullptr);
    CHECK(std::u16string(word) == u"Kx42");
    CHECK(ZovCloseMaintenanceUD() == ZOV_OK);
    CHECK(ZovGetFirstItemUD(nullptr, word, sizeof word, &flags) == ZOV_SPELL_NO_USER_DICTIONARY);
}

TEST_CASE("words of the open dictionary are known before it is saved, and before a page is read")
{
    Library library;
    Page page;
    ZONE zone{};
    zone.rect = {10, 10, 200, 100};
    zone.type = '1';
    REQUIRE(ZovInsertZone(page, &zone, 0) == ZOV_OK);
    REQUIRE(ZovOpenMaintenanceUD() == ZOV_OK);
    const auto is_known = [&] {
        uint32_t verdict = CHK_NOT_FOUND;
        CHECK(ZovSpellZoneWord(page, 0, u"Kxanten", 14, &verdict) == ZOV_OK);
        return verdict >= CHK_FOUND;
    };
    CHECK_FALSE(is_known());
    CHECK(ZovAddItemUD(nullptr, u"Kxanten", 0) == ZOV_OK);
    CHECK(is_known());
    CHECK(ZovCloseMaintenanceUD() == ZOV_OK);
}

TEST_CASE("characters are set and given in Unicode or internal codes")
{
    Library library;
    uint16_t codes[16];
    char16_t text[16], symbol = 0;
    REQUIRE(ZovSetFilterPlus(u"Ä€") == ZOV_OK);
    CHECK(ZovGetFilterPlus(text, sizeof text) == ZOV_OK);
    CHECK(std::u16string(text).size() == 2);
    CHECK(std::u16string(text).find(u'Ä') != std::u16string::npos);
    CHECK(ZovGetNumbersPlusI(codes, sizeof codes) == ZOV_OK);
    CHECK(codes[0] != u'Ä');
    CHECK(ZovSetRejectionSymbolI(0x2041) == ZOV_OK);
    CHECK(ZovGetRejectionSymbol(&symbol) == ZOV_OK);
    CHECK(symbol == u'A');
    CHECK(ZovSetLanguages(nullptr) == ZOV_PARAMETER);

    uint32_t filter = 0, after = 0;
    ZovGetDefaultFilter(&filter);
    CHECK(ZovSetDefaultFilter(0) == ZOV_OK);
    ZovGetDefaultFilter(&after);
    CHECK(after == filter);
}
