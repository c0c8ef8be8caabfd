// The page engine: reads machine print letter by letter, by its shapes.
//
// It errs in other places than the omnifont engine, so the two can vote. Both see the same ink and measure it alike.
// Only English shapes are there: with another language on, it delivers nothing and answers 0.
#include <algorithm>

#include "chr.h"
#include "engine.h"
#include "open_engine.h"
#include "readers/languages.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
TOVAN_ENTRIES(DECLARE)
extern "C" QV_EXPORT TOVAN_HASTE_FN mTovanHaste;

namespace {

thread_local bool hasty = false;

reading::Engine &engine()
{
    static reading::Engine &own = *new reading::Engine(reading::SHAPES, reading::shape_reader); // outlives late calls
    return own;
}

bool knows_languages()
{
    LANG_ENA languages{};
    ChrGetLanguages(languages);
    languages[LANG_ENGLISH] = 0;
    return std::all_of(std::begin(languages), std::end(languages), [](uint32_t on) { return !on; });
}

} // namespace

ZOVERR mTovanInit()
{
    static std::once_flag once;
    std::call_once(once, [] { reading::stop_at_exit([] { engine().stop(); }); });
    return reading::has_shapes("eng") ? engine().start() : ZOV_MODULE_LOAD;
}

ZOVERR mTovanQuit() { return engine().stop(); }

// Needles or not, and whatever the filter: the zones tell their characters themselves.
ZOVERR mTovanRec(HIMG image, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver, uint8_t,
                 int32_t)
{
    return knows_languages() ? engine().read(image, statistics, progress, deliver, hasty) : ZOV_OK;
}

void mTovanHaste(int32_t on) { hasty = on; }
