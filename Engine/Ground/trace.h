// For what is worth tracing but costs something to put together.
#pragma once

#include "zovcore.h"

// False when a trace line would go nowhere.
bool trace_is_on();
