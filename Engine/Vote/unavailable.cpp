// Agents that are not here yet.
#include "vote.h"

CVoteAgent *CreateLinkAgent(void) { return nullptr; }
CVoteAgent *CreateSpellAgent(void) { return nullptr; }
