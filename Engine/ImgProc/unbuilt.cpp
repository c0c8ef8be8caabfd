// Functions of this room that have no body yet. Each answers a failure, so that a caller never takes the missing work
// for a result; an entry leaves this file when its function arrives.

#include "imgproc.h"

namespace {

constexpr ZOVERR MISSING = ZOV_NOT_LOADED;

} // namespace


ZOVERR OcrTypeDetection(CImage *, int32_t *) { return MISSING; }
ZOVERR DotTypeDetection(CImage *, int32_t *, int32_t *) { return MISSING; }
ZOVERR ImgAutoZonePosition(CImage *) { return MISSING; }
