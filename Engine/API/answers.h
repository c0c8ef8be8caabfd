// How exported functions end: each traces what it hands out and its answer.
#pragma once

#include "zovcore.h"

// After a call that filled `*value`.
template <class Value>
ZOVERR answer_with(ZOVERR code, const char *format, const Value *value)
{
    if (value)
        ZovTrace(TRACE_LINE, format, *value);
    return TraceReturn(code);
}

// Stores a value for the caller; 65 when there is no room for it.
template <class Value>
ZOVERR answer_value(Value value, Value *room, const char *format)
{
    if (!room)
        return TraceReturn(ZOV_NULL_POINTER);
    *room = value;
    return answer_with(ZOV_OK, format, room);
}
