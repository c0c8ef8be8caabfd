// Several engines on one page: who reads what, and what comes of it when one of them is missing, fails or is stopped.
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <thread>

#include "OCRMGR/engines/engines.h"
#include "OCRMGR/engines/vote_routes.h"
#include "chr.h"
#include "ocr.h"
#include "page.h"

namespace {

const char32_t *const SENTENCE = U"The quick brown fox jumps over the lazy dog in 1642.";
const std::string READ = "The quick brown fox jumps over the lazy dog in 1642.";

Sheet small_sheet()
{
    Sheet sheet(1400, 500, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 12);
    sheet.write(SENTENCE);
    return sheet;
}

// Puts functions in the place of an engine's entries, for the length of a test.
template <class Module>
struct Access : Module {
    static auto &entries(Module &module) { return module.*(&Access::entries_); }
    static std::atomic<bool> &loaded(Module &module) { return module.*(&Access::loaded_); }
};

template <class Module>
class Fake {
public:
    explicit Fake(Module &module) : module_(module), before_(Access<Module>::entries(module)) {}
    ~Fake() { Access<Module>::entries(module_) = before_; }
    auto *operator->() { return &Access<Module>::entries(module_); }

private:
    Module &module_;
    std::remove_reference_t<decltype(Access<Module>::entries(std::declval<Module &>()))> before_;
};

LETTER letter(char code)
{
    LETTER made{};
    made.left = made.top = 10;
    made.width = made.height = 20;
    made.code = uint16_t(code);
    made.ends = LETTER_END_LINE;
    return made;
}

std::string without_blanks(std::string text)
{
    std::erase(text, ' ');
    return text;
}

std::string calls; // of fake engines

ZOVERR fail_midway(HIMG, HCHK, STATISTIC *, ENGINE_PROGRESS_FN, ENGINE_LETTER_FN deliver, uint8_t)
{
    const LETTER some = letter('x');
    deliver(&some);
    return ZOV_FAULT;
}

ZOVERR throw_up(HIMG, HCHK, STATISTIC *, ENGINE_PROGRESS_FN, ENGINE_LETTER_FN, uint8_t) { throw 1; }

ZOVERR read_for_ever(HIMG, HCHK, STATISTIC *, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN, uint8_t)
{
    PROGRESSMONITOR report{};
    while (progress(&report) == ZOV_OK)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return ZOV_STOPPED;
}

std::atomic<int> reportsLeft;
ZOVERR stop_later(PROGRESSMONITOR *) { return reportsLeft-- > 0 ? ZOV_OK : ZOVERR(4711); }

} // namespace

TEST_CASE("two and three engines vote on a page, and give the same letters every time")
{
    Page page(small_sheet());
    page.add_whole_page();
    for (int32_t route : {RM_PLUS2W, RM_PLUS3W}) {
        CAPTURE(route);
        std::vector<LETTER> first;
        for (int round = 0; round < 2; ++round) {
            CImage::CheckHandle(page)->SetZoneRM(0, route);
            REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
            CHECK(page.text() == READ);
            const std::vector<LETTER> letters = page.letters();
            if (round > 0)
                CHECK(std::equal(letters.begin(), letters.end(), first.begin(), first.end(),
                                 [](const LETTER &a, const LETTER &b) { return std::memcmp(&a, &b, sizeof a) == 0; }));
            first = letters;
            CHECK(first.front().spaces == 0);
            CHECK((CImage::CheckHandle(page)->Zone(0).reserved & 4) != 0);
        }
    }
}

TEST_CASE("an empty zone that several engines read takes nothing from the others")
{
    for (const int32_t route : {RM_PLUS2W, RM_PLUS3W}) {
        CAPTURE(route);
        Page page(small_sheet());
        page.add_zone({0, 0, 1400, 250});
        page.add_zone({0, 300, 1400, 500});
        CImage::CheckHandle(page)->SetZoneRM(1, route);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == READ);
    }
}

TEST_CASE("a zone of other print among those that several engines read takes nothing from them")
{
    Sheet sheet = small_sheet();
    sheet.move(100, 350);
    sheet.write(U"Part 1508");
    Page page(sheet);
    page.add_zone({0, 0, 1400, 250});
    page.add_zone({0, 250, 1400, 500});
    CImage &image = *CImage::CheckHandle(page);
    for (const int32_t route : {RM_PLUS2W, RM_PLUS3W}) {
        CAPTURE(route);
        image.SetZoneRM(0, route);
        image.SetZoneRM(1, route);
        image.SetZoneFM(1, FM_DOT24);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == READ + " Part 1508");
        CHECK(image.Zone(1).rm == route);
    }
}

TEST_CASE("each partner reads a page alone")
{
    Page page(small_sheet());
    page.add_whole_page();
    for (int32_t module : {RM_MTX, RM_GLK}) {
        CAPTURE(module);
        CImage::CheckHandle(page)->SetZoneRM(0, module);
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(without_blanks(page.text()) == without_blanks(READ)); // the third engine sees few of them
        CHECK((page.letters().front().origin >> LETTER_ORIGIN_ENGINE_SHIFT & LETTER_ORIGIN_ENGINE_MASK) ==
              uint32_t(module));
    }
    REQUIRE(TovanQuit() == ZOV_OK);
    CHECK(TovanRec(page, 0, nullptr) == ZOV_NOT_LOADED); // it starts with the next page
    LANG_ENA languages = {1, 0, 0, 0, 0, 1};             // Swedish letters have no shapes here
    REQUIRE(ZovSetLanguages(languages) == ZOV_OK);
    CImage::CheckHandle(page)->SetZoneRM(0, RM_MTX);
    CHECK(ZovRecognize(page, ".") == ZOV_OK); // the omnifont engine reads them
    CHECK(page.text() == READ);
    CImage::CheckHandle(page)->SetZoneRM(0, RM_PLUS2W);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == READ);
    languages[5] = 0;
    ZovSetLanguages(languages);
}

TEST_CASE("prices on a fax are no drawings, however little sure the engine is that a host names")
{
    Page page(QV_TEST_DATA "/fax_of_prices.png");
    page.add_whole_page();
    CImage::CheckHandle(page)->SetZoneRM(0, RM_MTX);
    REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text().starts_with("498.22 257.40 576.13 324.96"));
}

TEST_CASE("a partner that is missing, fails or comes to no end has no say")
{
    Page page(small_sheet());
    page.add_whole_page();
    const std::function<void(Fake<OGlimrok> &)> accidents[] = {
        [](auto &engine) { engine->GlimrokRec = fail_midway; },
        [](auto &engine) { engine->GlimrokRec = throw_up; },
        [](auto &engine) { engine->GlimrokRec = read_for_ever; },
        [](auto &) { manager().records[MODULE_THIRD_ENGINE].version = 0; },
        [](auto &) { manager().records[MODULE_PAGE_ENGINE].version = 0; },
    };
    for (const auto &accident : accidents) {
        const auto records = manager().records;
        Fake<OGlimrok> engine(third_module());
        accident(engine);
        CImage::CheckHandle(page)->SetZoneRM(0, RM_PLUS3W);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == READ);
        manager().records = records;
    }
}

TEST_CASE("a host's stop ends all engines at once")
{
    Page page(small_sheet());
    page.add_whole_page();
    Fake<OGlimrok> engine(third_module());
    engine->GlimrokRec = read_for_ever;
    CImage::CheckHandle(page)->SetZoneRM(0, RM_PLUS3W);
    for (int reports : {0, 20}) { // while the core reads, and while only the partner still does
        reportsLeft = reports;
        ZovSetCBProgMon(stop_later);
        CHECK(ZovRecognize(page, ".") == ZOVERR(4711));
        ZovSetCBProgMon(nullptr);
        CHECK(page.letters().empty());
    }
}

TEST_CASE("the page engine gets one filling method and one filter after the other")
{
    Page page(small_sheet());
    const struct {
        int32_t method, filter;
        char type;
    } zones[] = {{FM_DOT24, 5, '1'}, {FM_OMNIFONT, 5, '1'}, {FM_OMNIFONT, 3, '1'}, {FM_OMNIFONT, 9, 'g'}};
    CImage &image = *CImage::CheckHandle(page);
    for (int32_t i = 0; i < int32_t(std::size(zones)); ++i) {
        page.add_zone({i * 10, 0, i * 10 + 10, 10}, zones[i].filter, zones[i].type);
        image.SetZoneFM(i, zones[i].method);
        image.SetZoneRM(i, RM_MTX);
    }
    Fake<OTovan> engine(page_module());
    engine->mTovanRec = [](HIMG handle, STATISTIC *, ENGINE_PROGRESS_FN, ENGINE_LETTER_FN, uint8_t, int32_t filter) {
        calls += std::to_string(filter) + ":";
        for (int32_t i = 0; i < CImage::CheckHandle(handle)->ZoneCount(); ++i)
            calls += CImage::CheckHandle(handle)->Zone(i).type;
        calls += ' ';
        return ZOV_OK;
    };
    calls.clear();
    STATISTIC statistics{};
    CHECK(page_module().Recognize(page, &statistics, CollectLetters) == ZOV_OK);
    CHECK(calls == "3:ii1i 5:i1ii 5:1iii ");
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        CHECK(image.Zone(i).type == zones[i].type);
}

TEST_CASE("the wish for speed or accuracy decides who reads the print of needles")
{
    Page page(small_sheet());
    page.add_whole_page();
    CImage &image = *CImage::CheckHandle(page);
    image.SetZoneFM(0, FM_DOT9);
    image.SetZoneRM(0, RM_DOT);
    static uint8_t quality;
    static bool knowsLanguage;
    REQUIRE(dot_module().Use() == ZOV_OK);
    Fake<ODot> dots(dot_module());
    Fake<OTovan> shapes(page_module());
    dots->DotGetRecQuality = [](uint8_t *out) {
        *out = quality;
        return ZOV_OK;
    };
    shapes->mTovanRec = [](HIMG, STATISTIC *, ENGINE_PROGRESS_FN, ENGINE_LETTER_FN deliver, uint8_t needles, int32_t) {
        calls += needles ? 'T' : 't';
        const LETTER read = letter('t');
        return knowsLanguage ? deliver(&read) : ZOV_OK;
    };
    struct Recognition : ODot {
        static ENGINE_RECOGNIZE &of(ODot &module) { return module.*(&Recognition::recognize_); }
    };
    const ENGINE_RECOGNIZE own = Recognition::of(dot_module());
    Recognition::of(dot_module()) = [](HIMG, uint32_t *, ENGINE_LETTER_FN deliver) {
        calls += 'D';
        const LETTER read = letter('d');
        return deliver(&read);
    };
    const struct {
        uint32_t tradeoff;
        uint8_t quality;
        bool pageEngine;
        std::string calls;
        char delivered;
        bool knowsLanguage = true;
    } cases[] = {{2, 1, true, "T", 't'},         {2, 0, false, "D", 'd'},        {1, 1, true, "D", 'd'},
                 {1, 0, true, "DT", 't'},        {0, 1, true, "DT", 'd'},        {0, 1, false, "D", 'd'},
                 {2, 1, true, "TD", 'd', false}, {1, 0, true, "DT", 'd', false}, {0, 0, true, "DT", 'd', false}};
    for (const auto &c : cases) {
        CAPTURE(c.calls);
        const auto records = manager().records;
        if (!c.pageEngine)
            manager().records[MODULE_PAGE_ENGINE].version = 0;
        manager().tradeoff = c.tradeoff;
        quality = c.quality;
        knowsLanguage = c.knowsLanguage;
        calls.clear();
        std::vector<LETTER> delivered;
        static std::vector<LETTER> *target;
        target = &delivered;
        STATISTIC statistics{};
        CHECK(dot_module().Recognize(page, &statistics, [](const LETTER *read) {
            target->push_back(*read);
            return ZOV_OK;
        }) == ZOV_OK);
        CHECK(calls == c.calls);
        REQUIRE(delivered.size() == 1);
        CHECK(delivered.front().code == c.delivered);
        CHECK(image.Zone(0).rm == RM_DOT);
        CHECK(image.Zone(0).fm == FM_DOT9);
        manager().records = records;
    }
    manager().tradeoff = 0;
    Recognition::of(dot_module()) = own;
}

TEST_CASE("what a vote saw can be kept in files")
{
    namespace fs = std::filesystem;
    Page page(small_sheet());
    page.add_whole_page();
    CImage &image = *CImage::CheckHandle(page);
    image.SetPathName("/scans/scan01.tif", 0);
    char home[512] = "";
    ZovGetHomePath(home, sizeof home);
    const fs::path control = fs::path(home) / "dumpvote.ini", folder = fs::temp_directory_path() / "kept_votes";
    fs::remove_all(folder);
    fs::create_directories(folder);
    std::ofstream(control) << "[VoteSave]\nteeoutpath=" << folder.string() << "\nmorv=" << folder.string()
                           << "/\ncode page=unicode\n";
    image.SetZoneRM(0, RM_PLUS2W);
    const ZOVERR code = ZovRecognize(page, ".");
    fs::remove(control);
    REQUIRE(code == ZOV_OK);
    for (const char *name : {"scan01.tif", "scan01.zon", "scan01.tiz", "scan01.lcs"})
        CHECK(fs::exists(folder / name));
    std::ifstream text(folder / "scan01.lcs.txt", std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(text), {});
    CHECK(bytes.substr(0, 10) == std::string("\xFF\xFET\0h\0e\0 \0", 10));
    CHECK(std::distance(fs::directory_iterator(folder), {}) == 5);
    fs::remove_all(folder);
}

TEST_CASE("a zoning engine finds the zones where one is installed")
{
    Page page(small_sheet());
    CHECK(PirraRecognize2(page, page, page, nullptr, nullptr, 0, 0, nullptr) == ZOV_NOT_LOADED);
    ZovSetDecompMethod(2); // asks for one
    CHECK(ZovLocateZones(page, nullptr) == ZOV_OK);
    CHECK(manager().zoneOrigin == ORIGIN_DECOMP);
    ZovSetDecompMethod(0);
    OPirra &engine = zoning_module();
    static uint32_t flags;
    engine.entries.LocatePirraZones = [](HIMG image, uintptr_t, uintptr_t, uintptr_t, const RECT *, uint32_t wanted,
                                         ENGINE_PROGRESS_FN) {
        flags = wanted;
        ZONE zone{};
        zone.rect = {1, 2, 301, 402};
        zone.type = '1';
        CImage::CheckHandle(image)->InsertZone(0, &zone);
        return ZOV_OK;
    };
    engine.entries.RecognizePage = [](HIMG, HIMG, HIMG, uint32_t a, uint32_t b, HCHK, int32_t value, uint32_t,
                                      ENGINE_PROGRESS_FN) { return ZOVERR(a + b + uint32_t(value)); };
    Access<OPirra>::loaded(engine) = true;
    CHECK(ZovLocateZones(page, nullptr) == ZOV_OK);
    CHECK(manager().zoneOrigin == ORIGIN_ENGINE);
    CHECK(flags == PIRRA_COLUMNS);
    const CImage &image = *CImage::CheckHandle(page);
    REQUIRE(image.ZoneCount() == 1);
    CHECK(image.Zone(0).rect.bottom == 402);
    const uint32_t words[] = {1, 20};
    CHECK(PirraRecognize2(page, page, page, words, nullptr, 300, 0, nullptr) == ZOVERR(321));
    Access<OPirra>::loaded(engine) = false;
    engine.entries = {};
}
