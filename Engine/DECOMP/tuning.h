// Leaves out one step in all decompositions of the process, to measure what it is worth. Null runs everything again.
#pragma once

namespace decomp {

void LeaveOutStep(const char *name); // the name must stay
bool StepRuns(const char *name);

} // namespace decomp
