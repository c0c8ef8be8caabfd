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
