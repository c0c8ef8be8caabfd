// Agents that are not here yet, and the knowledge that they will share.
#include "vote.h"

CVoteAgent *CreateLinkAgent(void) { return nullptr; }
CVoteAgent *CreateRejectAgent(void) { return nullptr; }
CVoteAgent *CreateQuotesAgent(void) { return nullptr; }
CVoteAgent *CreateSpellAgent(void) { return nullptr; }

void FreeExperts(void) {}
void FreeExpertsAll(void) {}
