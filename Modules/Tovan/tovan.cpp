// The page engine: reads machine print letter by letter, by its shapes.
//
// It errs in other places than the omnifont engine, so the two can vote. Both see the same ink and measure it alike.
// Only English shapes are there: with another language on, it delivers nothing and answers 0.
//
// The shapes load with the first page that wants them.
#include <algorithm>
#include <filesystem>
#include <memory>
#include <mutex>
#include <thread>

#include "chr.h"
#include "engine_abi.h"
#include "languages.h"
#include "recognizer.h"
#include "zovcore.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
TOVAN_ENTRIES(DECLARE)

namespace {

constexpr int ENGLISH = 0;

std::mutex mutex;                                // of the next two
std::shared_ptr<reading::Recognizer> recognizer; // a call holds its own, so that none is pulled from under it
bool started = false;

std::shared_ptr<reading::Recognizer> current()
{
    std::lock_guard lock(mutex);
    if (started && !recognizer) {
        const int threads = std::clamp(int(std::thread::hardware_concurrency()), 1, 8);
        recognizer = std::make_shared<reading::Recognizer>(threads, reading::Models::SHAPES);
    }
    return recognizer;
}

bool knows_languages()
{
    LANG_ENA languages{};
    ChrGetLanguages(languages);
    languages[ENGLISH] = 0;
    return std::all_of(std::begin(languages), std::end(languages), [](uint32_t on) { return !on; });
}

} // namespace

ZOVERR mTovanInit()
{
    static std::once_flag once;
    std::call_once(once, [] { reading::stop_at_exit([] { mTovanQuit(); }); });
    if (!reading::has_shapes("eng"))
        return ZOV_MODULE_LOAD;
    std::lock_guard lock(mutex);
    started = true;
    return ZOV_OK;
}

ZOVERR mTovanQuit()
{
    std::shared_ptr<reading::Recognizer> last;
    std::lock_guard lock(mutex);
    last.swap(recognizer);
    started = false;
    return ZOV_OK;
}

// Print of needles is closed by whoever knows its pitch; the filter is that of the zones themselves.
ZOVERR mTovanRec(HIMG image, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver, uint8_t,
                 int32_t)
{
    if (!statistics || !deliver)
        return ZOV_NULL_POINTER;
    try {
        const auto engine = current();
        if (!engine)
            return ZOV_NOT_INIT;
        if (!knows_languages())
            return ZOV_OK;
        const uint32_t start = ZovGetTimeMSec();
        ENGINE_COUNTS counts{};
        const ZOVERR code = engine->recognize(image, counts, progress, deliver);
        statistics->recognitionTime += ZovGetTimeMSec() - start;
        statistics->letters += counts[0];
        statistics->suspects += counts[1];
        statistics->rejects += counts[2];
        return code;
    } catch (const reading::NoModel &) {
        return ZOV_MODULE_NOT_FOUND;
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    } catch (...) {
        return ZOV_FAULT;
    }
}
