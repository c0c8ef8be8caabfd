// How exported functions end: each traces what it hands out and its answer.
#pragma once

#include "answer_value.h"
#include "zovcore.h"

// After a call that filled `*value`.
template <class Value>
ZOVERR answer_with(ZOVERR code, const char *format, const Value *value)
{
    if (value)
        ZovTrace(TRACE_LINE, format, *value);
    return TraceReturn(code);
}
