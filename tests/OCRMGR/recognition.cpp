// What a host can count on while a page is read, and when an engine misbehaves.
#include <atomic>
#include <chrono>
#include <filesystem>
#include <malloc.h>
#include <thread>
#include <utility>

#include "Ground/job_worker.h"
#include "OCRMGR/engines/engines.h"
#include "chr.h"
#include "ocr.h"
#include "page.h"

namespace {

const char32_t *const SENTENCE = U"The quick brown fox jumps over the lazy dog in 1642.";

Sheet small_sheet(const char32_t *text = SENTENCE)
{
    Sheet sheet(1400, 500, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 12);
    sheet.write(text);
    return sheet;
}

// Puts a function in the place of the omnifont engine's recognition.
class FakeEngine {
public:
    explicit FakeEngine(ENGINE_RECOGNIZE fake) : fake_(fake)
    {
        start_library();
        OCore &core = core_module();
        REQUIRE(core.Use() == ZOV_OK);
        former_ = core.*entry();
        core.*entry() = fake;
    }
    ~FakeEngine()
    {
        OCore &core = core_module();
        if (core.*entry() == fake_) // not loaded afresh since
            core.*entry() = former_;
    }

private:
    struct Access : OCore {
        static ENGINE_RECOGNIZE OModule::*entry() { return &Access::recognize_; }
    };
    static ENGINE_RECOGNIZE OModule::*entry() { return Access::entry(); }
    ENGINE_RECOGNIZE fake_, former_;
};

std::atomic<bool> release{false};
std::atomic<int> hanging{0};

ZOVERR hang(HIMG, uint32_t *, ENGINE_LETTER_FN collect)
{
    ++hanging;
    while (!release)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    LETTER late{};
    late.width = late.height = 1;
    collect(&late);
    --hanging;
    return ZOV_OK;
}

std::thread::id hostThread;
int reports, foreignThreads;
ZOVERR answer;

ZOVERR watch(PROGRESSMONITOR *)
{
    ++reports;
    foreignThreads += std::this_thread::get_id() != hostThread;
    return answer;
}

// Counts reports for the length of a test.
struct Watch {
    explicit Watch(ZOVERR wanted)
    {
        hostThread = std::this_thread::get_id();
        reports = foreignThreads = 0;
        answer = wanted;
        ZovSetCBProgMon(watch);
    }
    ~Watch() { ZovSetCBProgMon(nullptr); }
};

} // namespace

TEST_CASE("a host's stop comes back with its own code and leaves no trace")
{
    Page page(small_sheet());
    page.add_whole_page();
    const std::string file = (std::filesystem::temp_directory_path() / "stopped_page.atm").string();
    std::filesystem::remove(file);
    for (int32_t timeout : {180000, -1}) {
        CAPTURE(timeout);
        ZovSetTimeOut(timeout);
        {
            Watch stop(ZOVERR(4711));
            CHECK(ZovRecognize(page, file.c_str()) == ZOVERR(4711));
            CHECK(reports == 1);
            CHECK(foreignThreads == 0);
        }
        CHECK(!std::filesystem::exists(file));
        CHECK(page.letters().empty());
        Watch go(ZOV_OK);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(reports > 1);
        CHECK(foreignThreads == 0);
        CHECK(page.text() == "The quick brown fox jumps over the lazy dog in 1642.");
    }
    ZovSetTimeOut(180000);
}

TEST_CASE("a host that has enough keeps the letters read so far")
{
    FakeEngine engine([](HIMG, uint32_t *, ENGINE_LETTER_FN collect) -> ZOVERR {
        LETTER letter{};
        letter.width = letter.height = 5;
        letter.code = 0x2041;
        collect(&letter);
        PROGRESSMONITOR half{5, 50, 0, 0, 0, nullptr};
        return OcrProgress(&half);
    });
    Page page(small_sheet());
    page.add_whole_page();
    Watch enough(ZOV_ABORTED);
    CHECK(ZovRecognize(page, ".") == ZOV_ABORTED);
    CHECK(page.text() == "A");
}

TEST_CASE("a host can stop a page while its language is found out")
{
    Page page(small_sheet());
    page.add_whole_page();
    LANG_ENA both = {1}, english = {1};
    both[LANG_SWEDISH] = 1;
    ZovSetLanguages(both);
    static int firstPercent;
    firstPercent = -1;
    ZovSetCBProgMon([](PROGRESSMONITOR *report) {
        if (report->process == 5 && firstPercent < 0)
            firstPercent = int(report->percent);
        return report->process == 5 ? ZOV_STOPPED : ZOV_OK;
    });
    CHECK(ZovRecognize(page, ".") == ZOV_STOPPED);
    CHECK(firstPercent == 0);
    ZovSetCBProgMon(nullptr);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "The quick brown fox jumps over the lazy dog in 1642.");
    ZovSetLanguages(english);
}

TEST_CASE("the time limit holds for a host that wants to hear nothing any more")
{
    FakeEngine engine([](HIMG, uint32_t *, ENGINE_LETTER_FN) -> ZOVERR {
        PROGRESSMONITOR report{5, 0, 0, 0, 0, nullptr};
        for (; report.percent < 100; ++report.percent) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            if (const ZOVERR code = OcrProgress(&report))
                return code;
        }
        return ZOV_OK;
    });
    {
        const Watch before(ZOV_OK);
    }
    Page page(small_sheet());
    page.add_whole_page();
    ZovSetTimeOut(200);
    CHECK(ZovRecognize(page, ".") == ZOV_TIMEOUT);
    ZovSetTimeOut(180000);
}

TEST_CASE("an engine that never returns is given up on time, twice, and the image may go")
{
    release = false;
    {
        FakeEngine engine(hang);
        ZovSetTimeOut(200);
        for (int i = 1; i <= 2; ++i) {
            Page page(small_sheet());
            page.add_whole_page();
            const auto start = std::chrono::steady_clock::now();
            CHECK(ZovRecognize(page, ".") == ZOV_TIMEOUT);
            CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(10));
            CHECK(hanging == i);
            CHECK(page.letters().empty());
        } // freed while the engine still holds its copy
    }
    ZovSetTimeOut(180000);
    Page page(small_sheet());
    page.add_whole_page();
    REQUIRE(OcrSetRMResident(RM_KEL, 0) == ZOV_OK);
    CHECK(ZovRecognize(page, ".") == ZOV_OK); // beside the two that hang
    CHECK(core_module().loaded());            // for their sake
    REQUIRE(OcrSetRMResident(RM_KEL, 1) == ZOV_OK);
    release = true;
    while (hanging > 0 || abandoned_jobs() > 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    CHECK(page.text() == "The quick brown fox jumps over the lazy dog in 1642.");
}

TEST_CASE("an engine that throws costs its page only")
{
    Page page(small_sheet());
    page.add_whole_page();
    {
        FakeEngine engine([](HIMG, uint32_t *, ENGINE_LETTER_FN) -> ZOVERR { throw 1; });
        CHECK(ZovRecognize(page, ".") == ZOV_FAULT);
    }
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "The quick brown fox jumps over the lazy dog in 1642.");
}

TEST_CASE("zones are read as the host set them, and come back so")
{
    Sheet sheet(1400, 600, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 12);
    sheet.write(U"Room 1508");
    sheet.move(100, 300);
    sheet.write(U"2046 15 8");
    sheet.move(100, 500);
    sheet.write(U"not for you");
    Page page(sheet);
    page.add_zone({0, 0, 1400, 200});
    page.add_zone({0, 200, 1400, 400}, CHR_DIGIT);
    page.add_zone({0, 400, 1400, 600}, 0, 'g');
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == "Room 1508 2046 15 8");
    for (const LETTER &letter : page.letters())
        CHECK((letter.marks & LETTER_MARK_OUTSIDE_SET) == 0);
    const char types[] = {'1', '1', 'g'};
    const int32_t filters[] = {0, CHR_DIGIT, 0};
    for (int32_t i = 0; i < 3; ++i) {
        ZONE zone{};
        REQUIRE(ZovGetZoneInfo(page, &zone, i) == ZOV_OK);
        CHECK(zone.type == types[i]);
        CHECK(zone.filter == filters[i]);
        CHECK(zone.fm == 0);
        CHECK(zone.rm == 0);
    }
}

TEST_CASE("a zone whose engine is missing stays empty, and the page says so")
{
    Page page(small_sheet());
    page.add_whole_page();
    page.add_whole_page();
    CImage::CheckHandle(page)->SetZoneRM(1, RM_RER);
    CHECK(ZovRecognize(page, ".") == ZOV_OCR_STOPPED);
    CHECK(page.text() == "The quick brown fox jumps over the lazy dog in 1642.");
    CImage::CheckHandle(page)->SetZoneRM(1, RM_ASN); // only writes documents
    CHECK(ZovRecognize(page, ".") == ZOV_OCR_STOPPED);
    CHECK(page.text() == "The quick brown fox jumps over the lazy dog in 1642.");
    ModuleInfoRecord &asian = manager().records[MODULE_ASIAN];
    const ModuleInfoRecord loaded = std::exchange(asian, {});
    OcrSetOmniFontEngineMode(MODE_ASIAN);
    CHECK(ZovRecognize(page, ".") == ZOV_OCR_STOPPED);
    OcrSetOmniFontEngineMode(MODE_CHOOSE);
    asian = loaded;
}

TEST_CASE("pages that cannot be read")
{
    Sheet blank(600, 400, 200);
    Page empty(blank);
    empty.add_whole_page();
    CHECK(ZovRecognize(empty, ".") == ZOV_OCR_NO_TEXT);
    Sheet coarse(600, 400, 72);
    Page page(coarse);
    CHECK(ZovRecognize(page, ".") == ZOV_IMG_RESOLUTION);
    CHECK(ZovLocateZones(page, nullptr) == ZOV_IMG_RESOLUTION);
    CHECK(ZovRecognize(nullptr, ".") == ZOV_IMG_NONE);
}

TEST_CASE("page after page takes no more memory")
{
    // Enough zones for every thread of the engine to take part from the start.
    constexpr int ZONES = 16, HEIGHT = 60;
    Sheet sheet(1000, ZONES * HEIGHT, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 11);
    for (int i = 0; i < ZONES; ++i) {
        sheet.move(50, i * HEIGHT + 40);
        sheet.write(U"Twelve dozen quizzes");
    }
    const auto readPages = [&](int count) {
        for (int i = 0; i < count; ++i) {
            Page page(sheet);
            for (int zone = 0; zone < ZONES; ++zone)
                page.add_zone({0, zone * HEIGHT, 1000, (zone + 1) * HEIGHT});
            REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        }
        const struct mallinfo2 memory = mallinfo2(); // none under a sanitizer
        return memory.uordblks + memory.hblkhd;
    };
    const size_t before = readPages(8), after = readPages(8);
    CHECK(after <= before + before / 200);
}

TEST_CASE("the host's word check hears of the words, in its own thread")
{
    static std::u16string heard;
    static int strangers;
    heard.clear();
    strangers = 0;
    hostThread = std::this_thread::get_id();
    Page page(small_sheet(U"zorblax quimpf"));
    page.add_whole_page();
    ZONE zone{};
    REQUIRE(ZovGetZoneInfo(page, &zone, 0) == ZOV_OK);
    zone.chk_fn = [](int32_t, const char16_t *word, uint32_t *verdict, void *) -> uint32_t {
        heard += word;
        heard += u' ';
        strangers += std::this_thread::get_id() != hostThread;
        *verdict = CHK_FOUND;
        return 0;
    };
    REQUIRE(ZovUpdateZone(page, &zone, 0) == ZOV_OK);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(heard.find(u"quimpf") != heard.npos);
    CHECK(strangers == 0);
    ZONE after{};
    REQUIRE(ZovGetZoneInfo(page, &after, 0) == ZOV_OK);
    CHECK((after.chk_fn == zone.chk_fn));
}

TEST_CASE("zones that share a filter share a character set")
{
    Sheet sheet(400, 300, 100);
    Page page(sheet);
    for (int32_t filter : {5, 3, 5})
        page.add_zone({0, 0, 100, 100}, filter);
    REQUIRE(OcrSetUpSpell(page, nullptr) == ZOV_OK);
    const CImage *image = CImage::CheckHandle(page);
    CHECK(image->Zone(0).charsetMask == 2);
    CHECK(image->Zone(1).charsetMask == 1);
    CHECK(image->Zone(2).charsetMask == 2);
    CHECK((image->Zone(0).reserved & 7) == 3);
    uint32_t sets = 0, filter = 0;
    CHECK(ChrIsChrenabledInSet(U2I(u'a'), &sets) == ZOV_OK); // 5 admits it, 3 does not
    CHECK((sets & 3) == 2);
    CHECK(OcrGetEnabledchrs(&filter) == ZOV_OK);
    CHECK(filter == CHR_ALL); // others may be asking for it
}

TEST_CASE("the line test engine reads beside the omnifont engine and stops alone")
{
    Page page(small_sheet());
    page.add_whole_page();
    HDYNMODULE module = nullptr;
    ENGINE_QUIT quit = nullptr;
    ZOVERR (*init)(ENGINE_RESOLVER, uint16_t) = nullptr;
    ZOVERR (*test)(HIMG, uint16_t *, uint16_t *, ENGINE_LETTER_FN) = nullptr;
    REQUIRE(ZovLoadInternalModule(ENGINE_LINE_TEST_LIBRARY, &module) == ZOV_OK);
    REQUIRE(ZovBindEntry(module, "CoreInit", init) == ZOV_OK);
    REQUIRE(ZovBindEntry(module, "CoreTestRecognize", test) == ZOV_OK);
    void *address = nullptr;
    REQUIRE(ZovGetModuleprocaddr(module, "CoreQuit", &address) == ZOV_OK);
    quit = reinterpret_cast<ENGINE_QUIT>(address);
    REQUIRE(init(ZovGetAddr, 0) == ZOV_OK);
    static int sure;
    sure = 0;
    uint16_t letters = 0, rejects = 0;
    CHECK(test(page, &letters, &rejects, [](const LETTER *letter) {
              sure += letter->doubt < LETTER_DOUBT_SUSPECT;
              return ZOV_OK;
          }) == ZOV_OK);
    CHECK(letters == 42);
    CHECK(sure > 38);
    CHECK(quit() == ZOV_OK);
    ZovFreeModule(module);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
}

TEST_CASE("words are looked up in the dictionaries of recognition")
{
    Page page(small_sheet());
    page.add_whole_page();
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    uint32_t found = 0;
    REQUIRE(OcrSpCheckWord(u"receive", &found) == ZOV_OK);
    CHECK(found == 1);
    REQUIRE(OcrSpCheckWord(u"recieve", &found) == ZOV_OK);
    CHECK(found == 0);
    REQUIRE(ZovSetSpellLanguage(-1) == ZOV_OK); // no dictionaries
    REQUIRE(OcrSpellSetupHCHK(0) == ZOV_OK);
    REQUIRE(OcrSpCheckWord(u"receive", &found) == ZOV_OK);
    CHECK(found == 0);
    REQUIRE(OcrDefaultSettings() == ZOV_OK);
    REQUIRE(OcrSpellSetupHCHK(0) == ZOV_OK);
    char16_t better[32] = u"";
    REQUIRE(OcrGetSpFirstSuggWord(u"recieve", better, 32) == ZOV_OK);
    REQUIRE(OcrSpCheckWord(better, &found) == ZOV_OK);
    CHECK(found == 1);
}
