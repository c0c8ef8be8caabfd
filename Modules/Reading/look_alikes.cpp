// For every engine the library reads a table of characters that its older kind of recognition mixed up. The models of
// today never look into it, yet it takes 55 of the 66 milliseconds that an engine needs to start, in each thread
// again, and there is no switch for it. The library calls its function through the dynamic linker, which finds the one
// here first. Should a later version have no such function, all that is lost is the time.
#include "look_alikes.h"

#include <dlfcn.h>

#include "engine_abi.h"
#include "zovcore.h"

namespace {

thread_local bool unwanted = false;

// All modules over the library share one copy of it, which calls the function of the module that was there first: the
// omnifont engine.
bool &flag_of_first_module()
{
    void *address = nullptr;
    const ZOVERR code = ZovGetAddr(ZOV_CORE_LIBRARY, "LookAlikesUnwanted", &address);
    return code == ZOV_OK && address ? *reinterpret_cast<bool *(*)()>(address)() : unwanted;
}

} // namespace

extern "C" QV_EXPORT bool *LookAlikesUnwanted() { return &unwanted; }

namespace reading {

NoLookAlikes::NoLookAlikes() { flag_of_first_module() = unwanted = true; }
NoLookAlikes::~NoLookAlikes() { flag_of_first_module() = unwanted = false; }

} // namespace reading

namespace tesseract {

class UNICHARSET;

class QV_EXPORT UnicharAmbigs {
public:
    void LoadUniversal(const UNICHARSET &encoder, UNICHARSET *characters);
};

// Whoever else uses the library in this process gets its table.
void UnicharAmbigs::LoadUniversal(const UNICHARSET &encoder, UNICHARSET *characters)
{
    if (unwanted)
        return;
    using Function = void (*)(UnicharAmbigs *, const UNICHARSET &, UNICHARSET *);
    constexpr const char *NAME = "_ZN9tesseract13UnicharAmbigs13LoadUniversalERKNS_10UNICHARSETEPS1_";
    if (const auto own = reinterpret_cast<Function>(dlsym(RTLD_NEXT, NAME)))
        own(this, encoder, characters);
}

} // namespace tesseract
