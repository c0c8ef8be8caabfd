// Tables from stacks of horizontal rules.
#include "steps.h"

namespace decomp {

void TablesFromRuleStacks(Context &) {}
int RuleAbove(const Context &, int) { return -1; }
int RuleBelow(const Context &, int) { return -1; }
void RuleBandEnds(const Context &, int, int, int &, int &) {}

} // namespace decomp
