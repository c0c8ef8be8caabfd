#include "ImgProc/turning/line_engine.h"

#include <algorithm>
#include <mutex>
#include <string>

#include "Ground/entry_table.h"
#include "Platform/locks.h"
#include "chr.h"
#include "engine_abi.h"
#include "imgproc.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

// Letters that look the same upside down say little.
constexpr uint16_t NEUTRAL_LETTERS[] = {0x2028, 0x2029, 0x205B, 0x205D, 0x207B, 0x207D, 0x2E21, 0x2E3F, 0x203E, 0x201E,
                                        0x2023, 0x6F25, 0x2026, 0x2040, 0x205C, 0x205E, 0x205F, 0x207C, 0x207E, 0x2082,
                                        0x2024, 0x202B, 0x202F, 0x202A, 0x2D2D, 0x2A2E, 0x2A2C, 0x202C, 0x202D, 0x482D,
                                        0x4D2D, 0x202E, 0x2060, 0x2A69, 0x206C, 0x2078, 0x2049, 0x2031};

struct Engine {
    platform::Mutex mutex;
    HDYNMODULE module = nullptr;
    ZOVERR (*test)(HIMG, uint16_t *letters, uint16_t *rejects, ENGINE_LETTER_FN) = nullptr;
    ZOVERR (*init)(ENGINE_RESOLVER, uint16_t) = nullptr;
    ZOVERR (*quit)() = nullptr;
    ZOVERR (*setLanguage)(const uint32_t *) = nullptr;
    ZOVERR (*setMethod)(uint32_t, uint32_t, int32_t) = nullptr;
    ZOVERR (*setDot24)(uint32_t) = nullptr;
    Reading *reading = nullptr; // of the call that runs

    bool start()
    {
        if (test)
            return true;
        char home[4096];
        if (ZovGetHomePath(home, sizeof(home)) != ZOV_OK ||
            ZovLoadModule((std::string(home) + ENGINE_LINE_TEST_LIBRARY).c_str(), &module) != ZOV_OK) {
            ZovTrace(TRACE_LINE, "%s cannot be loaded\n", ENGINE_LINE_TEST_LIBRARY);
            module = nullptr;
            return false;
        }
        const bool complete = bind_entries(module, {{"CoreInit", &init},
                                                    {"CoreQuit", &quit},
                                                    {"CoreSetLanguage", &setLanguage},
                                                    {"CoreSetMethode", &setMethod},
                                                    {"CoreSetDot24", &setDot24},
                                                    {"CoreTestRecognize", &test}}) == ZOV_OK;
        if (!complete || init(ZovGetAddr, 0) != ZOV_OK) {
            ZovTrace(TRACE_LINE, "%s cannot be used\n", ENGINE_LINE_TEST_LIBRARY);
            test = nullptr;
            stop();
            return false;
        }
        return true;
    }

    void prepare() const
    {
        LANG_ENA languages{};
        ChrGetLanguages(languages);
        setLanguage(languages);
        setMethod(2, 0, -2);
        setDot24(0);
        ChrSetZoneCharset(LINE_TEST_CHARSET);
    }

    void stop()
    {
        if (test)
            quit();
        if (module)
            ZovFreeModule(module);
        test = nullptr;
        module = nullptr;
    }
};

Engine &engine()
{
    static auto &only = *new Engine; // outlives the library's static objects
    return only;
}

ZOVERR count_letter(const LETTER *letter)
{
    constexpr int REJECTED = 200, NEUTRAL = 50;
    const uint16_t code = letter->code;
    Reading &reading = *engine().reading;
    reading.doubt += code == CHR_REJECTED ? REJECTED : letter->doubt & LETTER_DOUBT_MASK;
    if (std::find(std::begin(NEUTRAL_LETTERS), std::end(NEUTRAL_LETTERS), code) != std::end(NEUTRAL_LETTERS))
        reading.doubt += NEUTRAL;
    return ZOV_OK;
}

} // namespace

bool read_line(CImage &line, Reading &reading)
{
    Engine &reader = engine();
    const std::lock_guard lock(reader.mutex);
    if (!reader.start())
        return false;
    reader.prepare();
    line.AttachBin(nullptr, 0, BINMODE_OWN);
    reading = Reading();
    reader.reading = &reading;
    uint16_t letters = 0, rejects = 0;
    const ZOVERR code = reader.test(line.Handle(), &letters, &rejects, count_letter);
    reader.reading = nullptr;
    reading.letters = letters;
    return code == ZOV_OK;
}

void ImgTestEngineFree()
{
    const std::lock_guard lock(engine().mutex);
    engine().stop();
}
