// The places of processor-fault handling. The library lives in someone else's process and installs no handlers: its
// guarded calls catch C++ exceptions, and bounds are checked instead.
#include "Ground/faults.h"
#include "qvkit/params.h"
#include "zovapi.h"

namespace {
INT_THRESHOLD leaveToDebugger("_JIT", 0, nullptr, "bool");
} // namespace

ZOVERR ZovExceptionInit(void) { return ZOV_OK; }

ZOVERR ZovExceptionQuit(void) { return ZOV_OK; }

uint16_t ZovGetExceptionRegisters(uint32_t registers[7])
{
    for (int i = 0; registers && i < 7; ++i)
        registers[i] = 0;
    return 0;
}

void ZovInstallSETranslator(void) {}

void ZovTranslateSE(uint32_t code, void *)
{
    if (!leaveToDebugger)
        throw static_cast<int>(code);
    faultLeftToDebugger = true;
}
