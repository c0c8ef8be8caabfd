// An exported call between its two trace lines; `leave` also gets the status.
#pragma once

#include "API/guard.h"
#include "zovcore.h"

template <class Work, class... Arguments>
ZOVERR traced(const Work &work, const char *enter, const char *leave, Arguments... arguments)
{
    ZovTrace(TRACE_ENTER, enter, arguments...);
    const ZOVERR code = guarded(work);
    ZovTrace(TRACE_LEAVE, leave, arguments..., unsigned(code));
    return code;
}
