// The image settings of the calling thread, one by one.
//
// Most are the host's own settings and go through the Zov functions; a few that only images need are kept with the
// image error word.

#include "API/thread_settings.h"
#include "img.h"
#include "imgapi.h"
#include "zovapi.h"

void ImgInitTls(IMG_TLS *tls)
{
    const LPCALLBACKFN callback = tls->callback; // the host's progress reports go on
    const int32_t lastPercent = tls->lastPercent;
    *tls = {};
    tls->callback = callback;
    tls->lastPercent = lastPercent;
}

ZOVERR ImgSetDefault(void)
{
    const ThreadSettingsBlock defaults;
    ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    settings.source = IMG_SOURCE_SCANNER;
    settings.memoryBits = defaults.memoryBits;
    settings.memoryInfo = defaults.memoryInfo;
    settings.binarization = defaults.binarization;
    settings.conversion = defaults.conversion;
    settings.threshold = defaults.threshold;
    settings.brightness = defaults.brightness;
    settings.resolutionEnhancement = defaults.resolutionEnhancement;
    settings.invert = defaults.invert;
    settings.deskew = defaults.deskew;
    settings.rotation = defaults.rotation;
    settings.slope = defaults.slope;
    settings.stretchMode = defaults.stretchMode;
    settings.lineOrder = defaults.lineOrder;
    settings.padding = defaults.padding;
    settings.rgbOrder = defaults.rgbOrder;
    settings.despeckle = defaults.despeckle;
    ImgInitTls(&settings.image);
    return ZOV_OK;
}

ZOVERR ImgSetImagesource(int32_t source) { return ZovSetImgSource(source); }
ZOVERR ImgGetImagesource(int32_t *source) { return ZovGetImgSource(source); }
ZOVERR ImgSetMemory(void *bits, const IMG_INFO *info) { return ZovSetImgMemory(static_cast<uint8_t *>(bits), info); }
ZOVERR ImgGetMemory(void **bits, IMG_INFO *info)
{
    uint8_t *address = nullptr;
    ZOVERR code = ZovGetImgMemory2(&address, info);
    *bits = address;
    return code;
}
ZOVERR ImgSetBinMethode(int32_t mode) { return ZovSetImgBinarizationMode(mode); }
ZOVERR ImgGetBinMethode(int32_t *mode) { return ZovGetImgBinarizationMode(mode); }
ZOVERR ImgSetThresholding(int32_t mode) { return ZovSetImgConvMode(mode); }
ZOVERR ImgGetThresholding(int32_t *mode) { return ZovGetImgConvMode(mode); }
ZOVERR ImgSetBrightness(int32_t brightness) { return ZovSetImgBrightness(brightness); }
ZOVERR ImgGetBrightness(int32_t *brightness) { return ZovGetImgBrightness(brightness); }
ZOVERR ImgSetThreshold(int32_t threshold) { return ZovSetImgThreshold(threshold); }
ZOVERR ImgGetThreshold(int32_t *threshold) { return ZovGetImgThreshold(threshold); }
ZOVERR ImgSetResolEnhancement(int32_t mode) { return ZovSetImgResolEnhancement(mode); }
ZOVERR ImgGetResolEnhancement(int32_t *mode) { return ZovGetImgResolEnhancement(mode); }
ZOVERR ImgSetInvert(int32_t mode) { return ZovSetImgInvert(mode); }
ZOVERR ImgGetInvert(int32_t *mode) { return ZovGetImgInvert(mode); }
ZOVERR ImgSetDeskew(int32_t mode) { return ZovSetImgDeskew(mode); }
ZOVERR ImgGetDeskew(int32_t *mode) { return ZovGetImgDeskew(mode); }
ZOVERR ImgSetSlope(int32_t slope) { return ZovSetImgSlope(slope); }
ZOVERR ImgGetSlope(int32_t *slope) { return ZovGetImgSlope(slope); }
ZOVERR ImgSetRotation(int32_t rotation) { return ZovSetImgRotation(rotation); }
ZOVERR ImgGetRotation(int32_t *rotation) { return ZovGetImgRotation(rotation); }
ZOVERR ImgSetStretchMode(int32_t mode) { return ZovSetImgStretchMode(mode); }
ZOVERR ImgGetStretchMode(int32_t *mode) { return ZovGetImgStretchMode(mode); }
ZOVERR ImgSetDespeckle(int32_t on) { return ZovSetImgDespeckleMode(on); }
ZOVERR ImgGetDespeckle(int32_t *on) { return ZovGetImgDespeckleMode(on); }

// ---- the layout of bitmaps in the caller's memory: one function sets all three ----

namespace {

struct Layout {
    int32_t order, padding, rgb;
    Layout() { ZovGetImgFormat(&order, &padding, &rgb); }
    ZOVERR set() const { return ZovSetImgFormat(order, padding, rgb); }
};

} // namespace

ZOVERR ImgSetLineOrder(int32_t order)
{
    Layout layout;
    layout.order = order;
    return layout.set();
}
ZOVERR ImgGetLineOrder(int32_t *order)
{
    *order = Layout().order;
    return ZOV_OK;
}
ZOVERR ImgSetLinePadding(int32_t bytes)
{
    Layout layout;
    layout.padding = bytes;
    return layout.set();
}
ZOVERR ImgGetLinePadding(int32_t *bytes)
{
    *bytes = Layout().padding;
    return ZOV_OK;
}
ZOVERR ImgSetRGBOrder(int32_t order)
{
    Layout layout;
    layout.rgb = order;
    return layout.set();
}
ZOVERR ImgGetRGBOrder(int32_t *order)
{
    *order = Layout().rgb;
    return ZOV_OK;
}

// ---- of images only ----

ZOVERR ImgSetReconstAngle(int32_t angle)
{
    ZovGetImgTLS()->reconstAngle = angle;
    return ZOV_OK;
}
ZOVERR ImgGetReconstAngle(int32_t *angle)
{
    *angle = ZovGetImgTLS()->reconstAngle;
    return ZOV_OK;
}
ZOVERR ImgSetInterpolation(int32_t on)
{
    ZovGetImgTLS()->interpolation = on;
    return ZOV_OK;
}
ZOVERR ImgGetInterpolation(int32_t *on)
{
    *on = ZovGetImgTLS()->interpolation;
    return ZOV_OK;
}
ZOVERR ImgSetDeskewPaddingValue(int32_t value)
{
    ZovGetImgTLS()->deskewPadding = value;
    return ZOV_OK;
}
ZOVERR ImgGetDeskewPaddingValue(int32_t *value)
{
    *value = ZovGetImgTLS()->deskewPadding;
    return ZOV_OK;
}

int32_t GetDeskewFillValue(const CImage *image)
{
    const int32_t value = ZovGetImgTLS()->deskewPadding;
    return value == -1 ? int32_t(image->GetPaddingValue()) : value;
}
