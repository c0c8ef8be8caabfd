// What the file layer asks of streams: fm.h has the table of their handles.
#pragma once

#include "fmtypes.h"

// The bytes of a stream in memory; 5 for any other.
ZOVERR memory_of_handle(uint32_t handle, void **data, uint32_t *size);
ZOVERR move_into_element(const char *element, const char *file);
