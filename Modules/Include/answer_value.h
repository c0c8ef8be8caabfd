/* How a function hands out one value, for the library and its modules. */
#ifndef ANSWER_VALUE_H
#define ANSWER_VALUE_H

#include "zovtypes.h"

#ifdef __cplusplus
/* 65 when the caller gives no room for it. */
template <class Value, class Room>
ZOVERR answer_value(const Value &value, Room *room)
{
    if (!room)
        return ZOV_NULL_POINTER;
    *room = value;
    return ZOV_OK;
}
#endif
#endif
