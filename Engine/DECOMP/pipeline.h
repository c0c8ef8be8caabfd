// From raw blocks to the blocks of the page: the steps of the pipeline in their order.
#pragma once

#include "DECOMP/context.h"

namespace decomp {

// Runs the pipeline over the block table; `smears` is how often the page was smeared to get the raw blocks. True when
// everything was merged into one block because too many were left.
bool RunBlockPipeline(Context &, int smears);

std::vector<const char *> PipelineStepNames();

} // namespace decomp
