// For every engine the library reads a table of characters that its older kind of recognition mixed up. The models of
// today never look into it, yet it takes 55 of the 66 milliseconds that an engine needs to start, in each thread
// again, and there is no switch for it. The library calls its function through the dynamic linker, which finds the one
// here first. Should a later version have no such function, all that is lost is the time.
#include <dlfcn.h>

#include "engine_abi.h"
#include "own_calls.h"

namespace tesseract {

class UNICHARSET;

class QV_EXPORT UnicharAmbigs {
public:
    void LoadUniversal(const UNICHARSET &encoder, UNICHARSET *characters);
};

void UnicharAmbigs::LoadUniversal(const UNICHARSET &encoder, UNICHARSET *characters)
{
    if (reading::is_own_call())
        return;
    using Function = void (*)(UnicharAmbigs *, const UNICHARSET &, UNICHARSET *);
    constexpr const char *NAME = "_ZN9tesseract13UnicharAmbigs13LoadUniversalERKNS_10UNICHARSETEPS1_";
    if (const auto own = reinterpret_cast<Function>(dlsym(RTLD_NEXT, NAME)))
        own(this, encoder, characters);
}

} // namespace tesseract
