// Agents that are not here yet.
#include "vote.h"

CVoteAgent *CreateSpellAgent(void) { return nullptr; }
