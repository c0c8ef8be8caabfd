#include <atomic>
#include <cstring>

#include "DECOMP/page/page.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {
std::atomic<const char *> gLeftOut;
std::atomic<void (*)(const char *, const Context &)> gWatch;
} // namespace

void LeaveOutStep(const char *name) { gLeftOut = name; }

bool StepRuns(const char *name)
{
    const char *leftOut = gLeftOut;
    return !leftOut || std::strcmp(leftOut, name) != 0;
}

void RunSteps(Context &c, std::span<const Step> steps)
{
    for (const Step &step : steps) {
        stop_point();
        if (step.when(c))
            RunStep(step.name, c, step.run);
    }
}

void WatchSteps(void (*watch)(const char *, const Context &)) { gWatch = watch; }

void StepDone(const char *step, const Context &c)
{
    if (const auto watch = gWatch.load())
        watch(step, c);
}

} // namespace decomp
