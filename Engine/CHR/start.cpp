// Start and stop of the character module.
#include <atomic>

#include "CHR/context.h"
#include "Ground/guard.h"

using namespace chr;

namespace {

std::atomic<bool> started;

}

ZOVERR ChrInit()
{
    if (started.exchange(true))
        return ZOV_OK;
    ZOVERR result = guarded([] {
        reset_symbols();
        *ContextLock(nullptr) = Context();
        if (ZOVERR loaded = load_code_sets())
            return loaded;
        return ChrSetExportI(CODESET_ANSI);
    });
    started = !result;
    return result;
}

ZOVERR ChrQuit()
{
    drop_loaded_sets();
    started = false;
    return ZOV_OK;
}

int32_t ChrGetVer() { return 1200; }
