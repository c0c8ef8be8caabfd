// Version of the interface: 12.00.
#include "zovapi.h"

int32_t ZovGetVersion(void) { return 1200; }
