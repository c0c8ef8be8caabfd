// Functions of this room that have no body yet. Each answers a failure, so that a caller never takes the missing work
// for a result; an entry leaves this file when its function arrives.

#include "imgproc.h"

namespace {

constexpr ZOVERR Missing = ZOV_NOT_LOADED;

template <class Item>
void none(Item **items, int32_t *count)
{
    *items = nullptr;
    *count = 0;
}

} // namespace

int32_t ImageInvert(CImage *, const RECT *) { return 0; }
int32_t ImageAutoInvert(CImage *, const RECT *) { return 0; }
int32_t IsAreaInverted(CImage *, const RECT *) { return 0; }
ZOVERR ImageAutoInvertZones(HIMG) { return Missing; }
void ImgInitBitCount(void) {}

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

ZOVERR ImgSearchLine(CImage *, const RECT *, int32_t, tagZOVLINE **lines, int32_t *count, int32_t, int32_t, int32_t,
                     int32_t)
{
    none(lines, count);
    return Missing;
}
ZOVERR ImgSearchLine2(CImage *, const RECT *, int32_t, tagZOVLINE **lines, int32_t *count, int32_t, int32_t, int32_t,
                      int32_t, int32_t)
{
    none(lines, count);
    return Missing;
}
void SearchLined(CImage *) {}
void iranykodokt(CImage *, const RECT *, tagZOVLINE **lines, int32_t *count) { none(lines, count); }
void vonalt(CImage *, int32_t, int32_t, tagZOVLINE **lines, int32_t *count) { none(lines, count); }
ZOVERR ImgSearchRect(CImage *, const tagZOVLINE *, int32_t, const tagZOVLINE *, int32_t, tagZOVBOX **boxes,
                     int32_t *count, int32_t, int32_t)
{
    none(boxes, count);
    return Missing;
}
int32_t ImgReadLine(CImage *, int32_t, int32_t, int32_t, int32_t, uint8_t **pixels, int32_t *count)
{
    none(pixels, count);
    return 0;
}
void ReadCurve(const uint8_t *, int32_t, int32_t, int32_t, const int8_t *, int32_t, uint8_t *) {}
void R2(LINE1 **lines, int32_t *count) { none(lines, count); }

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
