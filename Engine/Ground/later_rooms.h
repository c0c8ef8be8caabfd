// Functions of rooms further down the road, found by name when they are called.
#pragma once

#include "zovcore.h"

// Null while the library has no such function to offer.
template <class Function>
Function *later_room(const char *name)
{
    void *address = nullptr;
    return ZovGetAddr(ZOV_ROOM_API, name, &address) == ZOV_OK ? reinterpret_cast<Function *>(address) : nullptr;
}
