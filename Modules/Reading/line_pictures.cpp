// The library packs the picture of every text line as a PNG file, only to unpack it at once: 5 per cent of the time to
// read a page. The dynamic linker finds the function here first, which keeps the pixels as they are.
#include <dlfcn.h>
#include <leptonica/allheaders.h>

#include "engine_abi.h"
#include "own_calls.h"

extern "C" QV_EXPORT l_ok pixWriteMem(l_uint8 **bytes, size_t *size, PIX *picture, l_int32 format)
{
    if (format == IFF_PNG && reading::is_own_call())
        return pixWriteMemSpix(bytes, size, picture); // readers tell the format from the first bytes
    static const auto other = reinterpret_cast<decltype(&pixWriteMem)>(dlsym(RTLD_NEXT, "pixWriteMem"));
    return other ? other(bytes, size, picture, format) : 1;
}
