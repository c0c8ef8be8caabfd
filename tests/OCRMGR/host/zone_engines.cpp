// A host beside an engine for single zones that may fail. The library lies in a folder of its own here, with the omnifont
// engine and that one; lines.png has a line of print and white paper below it.
#define DOCTEST_CONFIG_IMPLEMENT_WITH_MAIN
#include <cstdio>
#include <dlfcn.h>
#include <doctest/doctest.h>
#include <fcntl.h>
#include <fstream>
#include <string>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

#include "ocr.h"
#include "zovapi.h"

namespace {

constexpr char LINE[] = "The quick brown fox jumps over the lazy dog in 1642.";

struct Reading {
    ZOVERR code;
    std::string text, handprint;
};

void add_zone(HIMG image, RECT rect, int32_t method)
{
    ZONE zone{};
    zone.rect = rect;
    zone.fm = method;
    zone.type = '1';
    int32_t count = 0;
    ZovGetZoneCount(image, &count);
    REQUIRE(ZovInsertZone(image, &zone, count) == ZOV_OK);
}

// The line as common print, and a zone below it that is filled as `method` says.
Reading read_form(int32_t method)
{
    HIMG image = nullptr;
    REQUIRE(ZovLoadImgFilePage(LINES, 0, &image) == ZOV_OK);
    add_zone(image, {0, 0, 900, 200}, FM_OMNIFONT);
    add_zone(image, {100, 210, 300, 250}, method);
    Reading reading{ZovRecognize(image, "."), "", ""};
    LETTER *letters = nullptr;
    int32_t count = 0;
    ZovGetLetters(image, &letters, &count);
    for (int32_t i = 0; i < count; ++i) {
        std::string &text = letters[i].zone == 0 ? reading.text : reading.handprint;
        if (!text.empty() && (letters[i].spaces || letters[i - 1].ends & LETTER_END_LINE))
            text += ' ';
        text += char(letters[i].code);
    }
    ZovFreeLetters(image, letters);
    ZovFreeImg(image);
    return reading;
}

} // namespace

TEST_CASE("a language that is chosen while another thread loads dictionaries gets its own")
{
    constexpr size_t WOLOF = 110;
    char home[1024] = "";
    REQUIRE(ZovGetHomePath(home, sizeof home) == ZOV_OK);
    const std::string affixes = std::string(home) + "wo.aff", words = std::string(home) + "wo.dic";
    std::ofstream(affixes) << "SET UTF-8\n";
    std::ofstream(words + ".new") << "1\njamm\n";
    std::remove(words.c_str());
    REQUIRE(mkfifo(words.c_str(), 0600) == 0); // who opens it waits for the other one
    const ZOVERR started = ZovInit(0);
    REQUIRE((started == ZOV_OK || started == ZOV_INIT_WARNING));
    const LANG_ENA english = {1};
    LANG_ENA wolof{};
    wolof[WOLOF] = 1;
    REQUIRE(ZovSetLanguages(wolof) == ZOV_OK);
    std::thread loading([] { OcrSpellSetupHCHK(0); });
    const int other = open(words.c_str(), O_WRONLY);
    CHECK(ZovSetLanguages(english) == ZOV_OK);
    std::rename((words + ".new").c_str(), words.c_str());
    close(other);
    loading.join();
    uint32_t found = 0;
    OcrSpellSetupHCHK(0);
    CHECK(OcrSpCheckWord(u"receive", &found) == ZOV_OK);
    CHECK(found == 1);
    ZovQuit();
    std::remove(words.c_str());
    std::remove(affixes.c_str());
}

TEST_CASE("an engine that is missing, fails, throws or hangs costs its own zones only")
{
    const ZOVERR started = ZovInit(0);
    REQUIRE((started == ZOV_OK || started == ZOV_INIT_WARNING));
    REQUIRE(ZovSetImgSource(IMG_SOURCE_FILE) == ZOV_OK);
    ICR2PLUS parameters{};
    uint32_t accuracy = 0;
    uint8_t behaviour = 9;
    REQUIRE(ZovGetIcr2Params(&parameters, &accuracy, &behaviour) == ZOV_OK);
    CHECK(accuracy == 2); // the engine's own
    CHECK(parameters.lineSpace == 40);

    const struct {
        const char *what;
        int32_t method;
        uint8_t behaviour;
        ZOVERR code;
        const char *handprint;
    } cases[] = {
        {"reads", FM_ICR, 0, ZOV_OK, "1"},         {"is missing", FM_OMR, 0, ZOV_OCR_STOPPED, ""},
        {"fails", FM_ICR, 1, ZOV_OCR_STOPPED, ""}, {"throws", FM_ICR, 2, ZOV_OCR_STOPPED, ""},
        {"reads again", FM_ICR, 0, ZOV_OK, "1"},   {"hangs", FM_ICR, 3, ZOV_OCR_STOPPED, ""},
    };
    for (const auto &c : cases) {
        CAPTURE(c.what);
        REQUIRE(ZovSetIcr2Params(&parameters, 1, c.behaviour) == ZOV_OK);
        ZovSetTimeOut(c.behaviour == 3 ? 4000 : 120000);
        const Reading reading = read_form(c.method);
        CHECK(reading.code == c.code);
        CHECK(reading.text == LINE);
        CHECK(reading.handprint == c.handprint);
    }

    void *engine = dlopen(ENGINE, RTLD_NOW | RTLD_NOLOAD);
    REQUIRE(engine);
    reinterpret_cast<void (*)()>(dlsym(engine, "LetGo"))();
    ZovSetIcr2Params(&parameters, 2, 0);
    CHECK(read_form(FM_ICR).handprint == "2");
    ZovQuit();
}
