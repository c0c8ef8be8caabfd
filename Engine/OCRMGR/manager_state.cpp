#include "OCRMGR/manager_state.h"

// Never destroyed: threads that were let go may still read it when the process ends.
ManagerState &manager()
{
    static ManagerState &state = *new ManagerState;
    return state;
}
