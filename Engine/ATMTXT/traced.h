// An exported call between its two trace lines; `leave` also gets the status.
#pragma once

#include "Ground/guard.h"
#include "zovcore.h"

template <class Work, class... Arguments>
ZOVERR traced(const Work &work, const char *enter, const char *leave, Arguments... arguments)
{
    ZovTrace(TRACE_ENTER, enter, arguments...);
    const ZOVERR code = guarded(work);
    ZovTrace(TRACE_LEAVE, leave, arguments..., unsigned(code));
    return code;
}

// A call that leaves one line, written when its status is known.
template <class Work, class... Arguments>
ZOVERR traced_call(const Work &work, const char *format, Arguments... arguments)
{
    const ZOVERR code = guarded(work);
    ZovTrace(TRACE_LINE, format, arguments..., unsigned(code));
    return code;
}
