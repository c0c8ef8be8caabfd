// The engine for 9-pin printers.
//
// Their letters are rows of dots that often do not touch. In the recognition image they are strokes already, so it is read
// as common print.
#include <atomic>
#include <cstdlib>
#include <mutex>

#include "answer_value.h"
#include "engine.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
DOT_ENTRIES(DECLARE)

namespace {

constexpr uint8_t GOOD = 1, POOR = 0;

std::atomic<ENGINE_PROGRESS_FN> progress{nullptr};
std::atomic<uint8_t> quality{POOR};

reading::Engine &engine()
{
    static reading::Engine &own = *new reading::Engine(
        [] {
            reading::Manner manner = reading::NETWORKS;
            manner.engine = RM_DOT;
            return manner;
        }(),
        reading::network_reader);
    return own;
}

} // namespace

ZOVERR DotInit()
{
    static std::once_flag once;
    std::call_once(once, [] { std::atexit([] { engine().stop(); }); });
    return engine().start();
}

ZOVERR DotQuit() { return engine().stop(); }
int32_t DotGetVer() { return 1200; }
ZOVERR DotSetHCHK(HCHK) { return ZOV_OK; } // the networks have words of their own

ZOVERR DotSetCallback(ENGINE_PROGRESS_FN callback)
{
    progress = callback;
    return ZOV_OK;
}

ZOVERR DotRecognize(HIMG handle, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    constexpr uint32_t MOST = 50; // of a hundred letters may be suspect: the page engine reads such print far worse
    quality = POOR;
    const ZOVERR code = engine().read(handle, counts, progress, deliver);
    if (counts[0] > 0 && 100 * counts[1] <= MOST * counts[0])
        quality = GOOD;
    return code;
}

ZOVERR DotGetRecQuality(uint8_t *out) { return answer_value(quality, out); }
