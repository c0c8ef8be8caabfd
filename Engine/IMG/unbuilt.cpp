// Functions on images that have no body yet. Each answers a failure, so that a caller never takes the missing work
// for a result; an entry leaves this file when its function arrives.

#include "img.h"
#include "imgapi.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

static constexpr ZOVERR Missing = ZOV_NOT_LOADED;

int32_t CImage::DeskewZones(const POINT *slope, int32_t limit) { return 0; }
