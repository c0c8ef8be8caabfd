#include "DECOMP/tuning.h"

#include <atomic>
#include <cstring>

#include "DECOMP/blocks/block_merges.h"
#include "DECOMP/flow.h"
#include "DECOMP/pipeline.h"

namespace decomp {

namespace {
std::atomic<const char *> gLeftOut;
}

void LeaveOutStep(const char *name) { gLeftOut = name; }

bool StepRuns(const char *name)
{
    const char *leftOut = gLeftOut;
    return !leftOut || std::strcmp(leftOut, name) != 0;
}

std::vector<const char *> StepNames()
{
    std::vector<const char *> names = {"TableNeighbourCuts"};
    for (const std::vector<const char *> &more : {PipelineStepNames(), SplitStepNames(), FlowStepNames()})
        names.insert(names.end(), more.begin(), more.end());
    return names;
}

} // namespace decomp
