// The exported decomposition functions.
#include "decomp.h"

#include <atomic>

namespace {

std::atomic<LPCALLBACKFN> g_callback;
std::atomic<bool> g_nonGridded{true};

} // namespace

ZOVERR DecompInit()
{
    g_callback = nullptr;
    g_nonGridded = true;
    return ZOV_OK;
}

ZOVERR DecompQuit() { return ZOV_OK; }

ZOVERR DecompGetVer(int32_t *version)
{
    if (!version)
        return ZOV_NULL_POINTER;
    *version = 1200;
    return ZOV_OK;
}

ZOVERR DecompSetCallback(LPCALLBACKFN callback)
{
    g_callback = callback;
    return ZOV_OK;
}

ZOVERR DecompEnableNonGriddedTableDetection(int32_t on)
{
    g_nonGridded = on != 0;
    return ZOV_OK;
}
