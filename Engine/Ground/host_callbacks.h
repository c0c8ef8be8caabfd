// The host's callbacks that threads get which set none of their own: those that any thread set last.
#pragma once

#include <mutex>

#include "Platform/locks.h"
#include "zovcore.h"

struct HostCallbacks {
    platform::Mutex mutex; // guards the members
    LPCALLBACKFN callback = nullptr;
    LPCALLBACKFN2 callback2 = nullptr;
    void *context2 = nullptr;
};

HostCallbacks &host_callbacks();
