// The engine for the test lines that show which way up a page lies. It is a library of its own, so that starting and
// stopping it leaves a recognition that runs at the same time alone.
//
// While the omnifont engine is loaded, the lines are read there: its models are in memory already, and every call has
// a state of its own. Otherwise this library loads models for itself.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>
#include <mutex>

#include "readers/languages.h"
#include "recognizer.h"
#include "zovcore.h"

#define LINE_TEST_ENTRY extern "C" QV_EXPORT ZOVERR

namespace {

std::unique_ptr<reading::Recognizer> own;
std::array<uint32_t, ZOV_LANGUAGES> languages = {1};

// Looked up for each line: the engine may come and go.
auto find_omnifont_engine()
{
    void *address = nullptr;
    ZovGetAddr(ZOV_CORE_LIBRARY, "CoreTestRecognize", &address);
    return reinterpret_cast<ZOVERR (*)(HIMG, uint16_t *, uint16_t *, ENGINE_LETTER_FN)>(address);
}

ZOVERR read_alone(HIMG image, uint16_t *letters, uint16_t *rejects, ENGINE_LETTER_FN deliver)
{
    static std::once_flag once;
    std::call_once(once, [] { std::atexit([] { own.reset(); }); });
    if (!own)
        own = std::make_unique<reading::Recognizer>(1, reading::NETWORKS,
                                                    reading::network_reader); // the lines come one by one
    own->set_languages(languages.data());
    uint32_t counts[3] = {};
    const ZOVERR code = own->recognize(image, counts, nullptr, deliver);
    *letters = uint16_t(std::min(counts[0], 0x7FFFu));
    *rejects = uint16_t(std::min(counts[2], 0x7FFFu));
    return code;
}

} // namespace

LINE_TEST_ENTRY CoreInit(ENGINE_RESOLVER, uint16_t)
{
    return find_omnifont_engine() || reading::has_model("eng") ? ZOV_OK : ZOV_MODULE_LOAD;
}

LINE_TEST_ENTRY CoreQuit()
{
    own.reset();
    return ZOV_OK;
}

LINE_TEST_ENTRY CoreSetLanguage(const uint32_t *enabled)
{
    std::copy_n(enabled, languages.size(), languages.begin());
    return ZOV_OK;
}

LINE_TEST_ENTRY CoreSetMethode(uint32_t, uint32_t, int32_t) { return ZOV_OK; }
LINE_TEST_ENTRY CoreSetDot24(uint32_t) { return ZOV_OK; }

LINE_TEST_ENTRY CoreTestRecognize(HIMG image, uint16_t *letters, uint16_t *rejects, ENGINE_LETTER_FN deliver)
{
    try {
        const auto omnifont = find_omnifont_engine();
        if (omnifont && omnifont(image, letters, rejects, deliver) == ZOV_OK)
            return ZOV_OK;
        return read_alone(image, letters, rejects, deliver);
    } catch (...) {
        return ZOV_FAULT;
    }
}
