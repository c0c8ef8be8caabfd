// Functions of this room that have no body yet. Each answers a failure, so that a caller never takes the missing work
// for a result; an entry leaves this file when its function arrives.

#include "imgproc.h"

namespace {

constexpr ZOVERR Missing = ZOV_NOT_LOADED;

} // namespace

ZOVERR ImgConvert2BWX(CImage *, uint16_t, int32_t, CImage *, CELLTHR **) { return Missing; }
ZOVERR ImgCutLine(CImage *, CImage *) { return Missing; }
ZOVERR Img3DCut(CImage *, int32_t, CImage *) { return Missing; }

ZOVERR ImgTransformPoints(POINT *, int32_t, HIMG, int32_t) { return Missing; }
int32_t PointRotateA(const SIZE *, POINT *, double) { return 0; }
uint32_t ImgSetFpuControl(void) { return 0; }
void ImgTestEngineFree(void) {}
int32_t ImageDeskew(CImage *, const POINT *, int32_t) { return 0; }
int32_t ImageDeskew2(CImage *, int32_t, const POINT *, const POINT *, int32_t) { return 0; }
int32_t ImageRotateA(CImage *, double) { return 0; }
int32_t DeskewPoint(POINT *, const CImage *, const POINT *, int32_t) { return 0; }
int32_t DeskewRect(RECT *, const CImage *, const POINT *, int32_t) { return 0; }
int32_t ImageSkewDetect(CImage *, int32_t, POINT *) { return 0; }
int32_t ImageOrientDetect(CImage *, int32_t, int32_t *rotation)
{
    *rotation = IMG_ROTATE_NO;
    return 0;
}

ZOVERR ImgIsEmpty(HIMG, int32_t *empty)
{
    *empty = 1;
    return Missing;
}
ZOVERR OcrTypeDetection(CImage *, int32_t *) { return Missing; }
ZOVERR DotTypeDetection(CImage *, int32_t *, int32_t *) { return Missing; }
ZOVERR ImgAutoZonePosition(CImage *) { return Missing; }
int32_t TextSegmentation(CImage *, const RECT *, tagZONE **zones, uint16_t *count)
{
    *zones = nullptr;
    *count = 0;
    return 0;
}
