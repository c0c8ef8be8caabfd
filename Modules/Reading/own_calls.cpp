#include "own_calls.h"

#include "engine_abi.h"
#include "zovcore.h"

namespace {

thread_local int ownCalls = 0;

// All modules over the library share one copy of it, which calls the functions of the module that was there first: the
// omnifont engine.
int &count_of_first_module()
{
    void *address = nullptr;
    const ZOVERR code = ZovGetAddr(ZOV_CORE_LIBRARY, "OwnLibraryCalls", &address);
    return code == ZOV_OK && address ? *reinterpret_cast<int *(*)()>(address)() : ownCalls;
}

} // namespace

extern "C" QV_EXPORT int *OwnLibraryCalls() { return &ownCalls; }

namespace reading {

OwnCalls::OwnCalls() : count_(count_of_first_module())
{
    ++count_;
    ++ownCalls;
}

OwnCalls::~OwnCalls()
{
    --count_;
    --ownCalls;
}

bool is_own_call() { return ownCalls > 0; }

} // namespace reading
