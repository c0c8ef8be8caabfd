// The page engine as the program sees it at its start.
#include "engine_abi.h"
#include "late_module.h"
#include "readers/languages.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
TOVAN_ENTRIES(DECLARE)
extern "C" QV_EXPORT TOVAN_HASTE_FN mTovanHaste;

namespace {

thread_local int32_t haste = 0;

constinit LateModule engine("TovanEngine.so");

} // namespace

#define OWN(entry) engine.find(entry, #entry)

ZOVERR mTovanInit() { return reading::has_shapes("eng") ? ZOV_OK : ZOV_MODULE_LOAD; }

ZOVERR mTovanQuit() { return engine.is_loaded() ? OWN(mTovanQuit)() : ZOV_OK; }

ZOVERR mTovanRec(HIMG image, STATISTIC *statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver,
                 uint8_t needles, int32_t filter)
{
    const auto start = OWN(mTovanInit);
    if (const ZOVERR code = start ? start() : ZOV_MODULE_LOAD)
        return code;
    OWN(mTovanHaste)(haste);
    return OWN(mTovanRec)(image, statistics, progress, deliver, needles, filter);
}

void mTovanHaste(int32_t on) { haste = on; }
