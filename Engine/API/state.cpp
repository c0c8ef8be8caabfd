#include "API/state.h"

#include "Platform/forks.h"

// Never destroyed: an abandoned call may still be running when the process ends.
ApiState &api_state()
{
    static ApiState &state = *new ApiState;
    return state;
}

// What other threads of its parent were doing keeps no forked child from working.
static const bool clearsChildren = [] {
    platform::in_every_child([] { api_state().busy = false; });
    return true;
}();

// The locks themselves are always there.
ZOVERR ZovCreateLocks(void)
{
    ZovInstallSETranslator();
    return ZOV_OK;
}

ZOVERR ZovDeleteLocks(void) { return ZOV_OK; }
