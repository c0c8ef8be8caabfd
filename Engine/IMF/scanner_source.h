// A page from the scanner: the driver's lines go straight through the thread's conversion into a new image.
#pragma once

#include "zovtypes.h"

// The scanner must be started. A failure of the driver answers 256, with its status and words as the last error.
ZOVERR load_from_scanner(HIMG *out);
