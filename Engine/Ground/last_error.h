// The last failure, as ZovGetLastError tells it.
#pragma once

#include "Platform/locks.h"
#include "zovcore.h"

struct LastError {
    platform::Mutex mutex; // keeps code, detail and text of one failure together
    ZOVERR code = ZOV_OK;
    int32_t detail = 0;
    char text[510] = "";
};

// The calling thread's own last one, whatever others have recorded since: for answers that depend on it.
ZOVERR own_last_error(int32_t &detail);
