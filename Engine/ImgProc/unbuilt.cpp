// Functions of this room that have no body yet. Each answers a failure, so that a caller never takes the missing work
// for a result; an entry leaves this file when its function arrives.

#include "imgproc.h"

namespace {

constexpr ZOVERR MISSING = ZOV_NOT_LOADED;

} // namespace

ZOVERR ImgConvert2BWX(CImage *, uint16_t, int32_t, CImage *, CELLTHR **) { return MISSING; }
ZOVERR ImgCutLine(CImage *, CImage *) { return MISSING; }
ZOVERR Img3DCut(CImage *, int32_t, CImage *) { return MISSING; }

ZOVERR ImgIsEmpty(HIMG, int32_t *empty)
{
    *empty = 1;
    return MISSING;
}
ZOVERR OcrTypeDetection(CImage *, int32_t *) { return MISSING; }
ZOVERR DotTypeDetection(CImage *, int32_t *, int32_t *) { return MISSING; }
ZOVERR ImgAutoZonePosition(CImage *) { return MISSING; }
