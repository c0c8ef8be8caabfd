#include "tuning.h"

#include <atomic>
#include <cstring>

namespace decomp {

namespace {
std::atomic<const char *> g_leftOut;
}

void LeaveOutStep(const char *name) { g_leftOut = name; }

bool StepRuns(const char *name)
{
    const char *leftOut = g_leftOut;
    return !leftOut || std::strcmp(leftOut, name) != 0;
}

} // namespace decomp
