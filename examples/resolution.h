#pragma once

#include "zovapi.h"

// Recognition needs a true resolution. Photographs and many picture files claim 72 dpi, none, or one that is made up:
// such a page is taken as letter-sized, and its bitmap goes in again with the resolution that follows.
ZOVERR correct_resolution(HIMG *image);
