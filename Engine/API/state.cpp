#include "API/state.h"

// Never destroyed: an abandoned call may still be running when the process ends.
ApiState &api_state()
{
    static ApiState &state = *new ApiState;
    return state;
}

// The locks themselves are always there.
ZOVERR ZovCreateLocks(void)
{
    ZovInstallSETranslator();
    return ZOV_OK;
}

ZOVERR ZovDeleteLocks(void) { return ZOV_OK; }
