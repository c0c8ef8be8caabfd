#include "DECOMP/tuning.h"

#include <atomic>
#include <cstring>

#include "DECOMP/blocks/block_merges.h"
#include "DECOMP/flow.h"
#include "DECOMP/pipeline.h"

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

void WatchSteps(void (*watch)(const char *, const Context &)) { gWatch = watch; }

void StepDone(const char *step, const Context &c)
{
    if (const auto watch = gWatch.load())
        watch(step, c);
}

std::vector<const char *> StepNames()
{
    std::vector<const char *> names = {"TableNeighbourCuts"};
    for (const std::vector<const char *> &more : {PipelineStepNames(), SplitStepNames(), FlowStepNames()})
        names.insert(names.end(), more.begin(), more.end());
    return names;
}

} // namespace decomp
