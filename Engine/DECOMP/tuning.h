// Leaves out one step in all decompositions of the process, to measure what it is worth.
#pragma once

#include <vector>

namespace decomp {

void LeaveOutStep(const char *name); // the name must stay; null runs everything again
bool StepRuns(const char *name);
std::vector<const char *> StepNames();

} // namespace decomp
