// Functions on images that have no body yet. Each answers a failure, so that a caller never takes the missing work
// for a result; an entry leaves this file when its function arrives.

#include "img.h"
#include "imgapi.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

static constexpr ZOVERR Missing = ZOV_NOT_LOADED;

ZOVERR ImgInit(void) { return Missing; }
ZOVERR ImgQuit(void) { return Missing; }
ZOVERR ImgGetVer(int32_t *version) { return Missing; }
void ImgInitTls(struct IMG_TLS *tls) {}
ZOVERR ImgSetDefault(void) { return Missing; }
ZOVERR ImgGetAllSettings(char **text) { return Missing; }
ZOVERR ImgChangeSetting(char *line) { return Missing; }
ZOVERR ImgChangeAllSettings(char *text) { return Missing; }
ZOVERR ImgFreeSettingsBuffer(void) { return Missing; }
ZOVERR ImgSetImagesource(int32_t source) { return Missing; }
ZOVERR ImgGetImagesource(int32_t *source) { return Missing; }
ZOVERR ImgSetMemory(void *bits, const IMG_INFO *info) { return Missing; }
ZOVERR ImgGetMemory(void **bits, IMG_INFO *info) { return Missing; }
ZOVERR ImgSetBinMethode(int32_t mode) { return Missing; }
ZOVERR ImgGetBinMethode(int32_t *mode) { return Missing; }
ZOVERR ImgSetThresholding(int32_t mode) { return Missing; }
ZOVERR ImgGetThresholding(int32_t *mode) { return Missing; }
ZOVERR ImgSetBrightness(int32_t brightness) { return Missing; }
ZOVERR ImgGetBrightness(int32_t *brightness) { return Missing; }
ZOVERR ImgSetThreshold(int32_t threshold) { return Missing; }
ZOVERR ImgGetThreshold(int32_t *threshold) { return Missing; }
ZOVERR ImgSetResolEnhancement(int32_t mode) { return Missing; }
ZOVERR ImgGetResolEnhancement(int32_t *mode) { return Missing; }
ZOVERR ImgSetInvert(int32_t mode) { return Missing; }
ZOVERR ImgGetInvert(int32_t *mode) { return Missing; }
ZOVERR ImgSetDeskew(int32_t mode) { return Missing; }
ZOVERR ImgGetDeskew(int32_t *mode) { return Missing; }
ZOVERR ImgSetSlope(int32_t slope) { return Missing; }
ZOVERR ImgGetSlope(int32_t *slope) { return Missing; }
ZOVERR ImgSetRotation(int32_t rotation) { return Missing; }
ZOVERR ImgGetRotation(int32_t *rotation) { return Missing; }
ZOVERR ImgSetStretchMode(int32_t mode) { return Missing; }
ZOVERR ImgGetStretchMode(int32_t *mode) { return Missing; }
ZOVERR ImgSetLineOrder(int32_t order) { return Missing; }
ZOVERR ImgGetLineOrder(int32_t *order) { return Missing; }
ZOVERR ImgSetLinePadding(int32_t bytes) { return Missing; }
ZOVERR ImgGetLinePadding(int32_t *bytes) { return Missing; }
ZOVERR ImgSetRGBOrder(int32_t order) { return Missing; }
ZOVERR ImgGetRGBOrder(int32_t *order) { return Missing; }
ZOVERR ImgSetDespeckle(int32_t on) { return Missing; }
ZOVERR ImgGetDespeckle(int32_t *on) { return Missing; }
ZOVERR ImgSetReconstAngle(int32_t angle) { return Missing; }
ZOVERR ImgGetReconstAngle(int32_t *angle) { return Missing; }
ZOVERR ImgSetInterpolation(int32_t on) { return Missing; }
ZOVERR ImgGetInterpolation(int32_t *on) { return Missing; }
ZOVERR ImgSetDeskewPaddingValue(int32_t value) { return Missing; }
ZOVERR ImgGetDeskewPaddingValue(int32_t *value) { return Missing; }
ZOVERR ImgTransform(HIMG image, const RECT *rect, const SIZE *size, uint16_t bitsPerPixel, HIMG *out) { return Missing; }
ZOVERR ImgTransformPalette(HIMG image, const RECT *rect, const SIZE *size, HIMG *out) { return Missing; }
ZOVERR ImgTransformRegion(HIMG image, const RECT *rects, int32_t count, const SIZE *size, uint16_t bitsPerPixel, HIMG *out) { return Missing; }
int32_t GetDeskewFillValue(const CImage *image) { return 0; }
ZOVERR ImgDup(CImage *out, CImage *image, const RECT *rect) { return Missing; }
ZOVERR ImgDup_Old(CImage *out, CImage *image, const RECT *rect) { return Missing; }
ZOVERR Img3_2_Res(CImage *out, CImage *image, const RECT *rect) { return Missing; }
ZOVERR Img3_2_Res_Old(CImage *out, CImage *image, const RECT *rect) { return Missing; }
void ImgGetGrayWeights(uint32_t *red, uint32_t *green, uint32_t *blue) {}
int32_t CImage::DeskewZones(const POINT *slope, int32_t limit) { return 0; }
