/* The interface for hosts. */
#ifndef ZOVAPI_H
#define ZOVAPI_H

#include "zovtypes.h"

ZOVAPI int32_t ZovGetVersion(void);

#endif
