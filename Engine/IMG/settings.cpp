// The image settings of the calling thread, one by one.
//
// Most are the host's own settings; a few that only images need are kept with the image error word.

#include "Ground/thread_settings.h"
#include "answer_value.h"
#include "img.h"
#include "imgapi.h"
#include "zovcore.h"

// Stores and reads back the image settings of the calling thread, in two places: the block that
// ZovGetThreadSettings gives and the one that ZovGetImgTLS gives. The setters write through set or
// set_within and the getters answer through get. A setter with a range refuses a value before it
// stores anything, so a failed call leaves the old setting in force. ImgSetDefault puts the
// settings of the first block back field by field and passes its image member to ImgInitTls, which
// clears all of it but the progress callback and the last percentage.
void ImgInitTls(IMG_TLS *tls)
{
    const LPCALLBACKFN callback = tls->callback; // the host's progress reports go on
    const int32_t lastPercent = tls->lastPercent;
    *tls = {};
    tls->callback = callback;
    tls->lastPercent = lastPercent;
}

// The values come from a freshly built block, so the defaults are written down once, in
// ThreadSettingsBlock itself. Fields of the block that are not named here keep what they hold.
ZOVERR ImgSetDefault(void)
{
    const ThreadSettingsBlock defaults;
    ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    // The source alone is set by name, whatever a fresh block would say.
    settings.source = IMG_SOURCE_SCANNER;
    // Pointer and description go back together, as one describes the pixels of the other.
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

namespace {

ThreadSettingsBlock &settings() { return *ZovGetThreadSettings(); }

ZOVERR set(int32_t value, int32_t &setting)
{
    setting = value;
    return ZOV_OK;
}

// Both ends are allowed: with 0 to 100, a value of 100 is stored and 101 is refused with the
// setting unchanged.
ZOVERR set_within(int32_t value, int32_t lowest, int32_t highest, int32_t &setting)
{
    return value < lowest || value > highest ? ZOV_PARAMETER : set(value, setting);
}

ZOVERR get(int32_t setting, int32_t *value) { return answer_value(setting, value); }

} // namespace

ZOVERR ImgSetImagesource(int32_t source) { return set(source, settings().source); }
ZOVERR ImgGetImagesource(int32_t *source) { return get(settings().source, source); }

// Keeps the pointer and a copy of the description, not the pixels, so the caller's bitmap has to
// stay in place while it is the source. Nothing is stored until all checks have passed.
ZOVERR ImgSetMemory(void *bits, const IMG_INFO *info)
{
    if (!info)
        return ZovSetError(ZOV_PARAMETER, 0, nullptr);
    const int32_t depth = info->bitsPerPixel;
    if (depth != 1 && depth != 4 && depth != 8 && depth != 24)
        return ZovSetError(ZOV_IMG_DEPTH, 0, nullptr);
    // Bytes that the pixels of a line need, rounded up: 10 pixels of 1 bit give (10 + 7) / 8 = 2,
    // 3 pixels of 24 bits give 79 / 8 = 9. The product is taken in 64 bits, since a large width
    // times 24 does not fit in 32.
    const int64_t lineBytes = (int64_t{depth} * info->width + 7) / 8;
    // Lines may be longer than their pixels need, but not shorter.
    if (!bits || info->width <= 0 || info->height <= 0 || info->xres <= 0 || info->yres <= 0 ||
        info->bytesPerLine < lineBytes)
        return ZovSetError(ZOV_PARAMETER, 0, nullptr);
    settings().memoryBits = static_cast<uint8_t *>(bits);
    settings().memoryInfo = *info;
    return ZOV_OK;
}

ZOVERR ImgGetMemory(void **bits, IMG_INFO *info)
{
    // Both are checked before either is written, so a refused call leaves the caller's variables
    // alone.
    if (!bits || !info)
        return ZOV_NULL_POINTER;
    *bits = settings().memoryBits;
    *info = settings().memoryInfo;
    return ZOV_OK;
}

ZOVERR ImgSetBinMethode(int32_t mode)
{
    // IMG_CONV_NO is refused by name, because the range check would let it through if it lies
    // between the two ends.
    return mode == IMG_CONV_NO ? ZOV_PARAMETER
                               : set_within(mode, IMG_CONV_AUTO, IMG_CONV_GLOBAL, settings().binarization);
}
ZOVERR ImgGetBinMethode(int32_t *mode) { return get(settings().binarization, mode); }
ZOVERR ImgSetThresholding(int32_t mode)
{
    return set_within(mode, IMG_CONV_AUTO, IMG_CONV_GRAY, settings().conversion);
}
ZOVERR ImgGetThresholding(int32_t *mode) { return get(settings().conversion, mode); }
ZOVERR ImgSetBrightness(int32_t brightness) { return set_within(brightness, 0, 100, settings().brightness); }
ZOVERR ImgGetBrightness(int32_t *brightness) { return get(settings().brightness, brightness); }
// 256 is allowed and is one more than a byte holds, so code that takes this setting over needs a
// wider type.
ZOVERR ImgSetThreshold(int32_t threshold) { return set_within(threshold, 0, 256, settings().threshold); }
ZOVERR ImgGetThreshold(int32_t *threshold) { return get(settings().threshold, threshold); }
// Stored without a check, as with the other setters that call set directly; code that reads these
// settings may meet numbers without a name.
ZOVERR ImgSetResolEnhancement(int32_t mode) { return set(mode, settings().resolutionEnhancement); }
ZOVERR ImgGetResolEnhancement(int32_t *mode) { return get(settings().resolutionEnhancement, mode); }
ZOVERR ImgSetInvert(int32_t mode) { return set(mode, settings().invert); }
ZOVERR ImgGetInvert(int32_t *mode) { return get(settings().invert, mode); }
ZOVERR ImgSetDeskew(int32_t mode) { return set(mode, settings().deskew); }
ZOVERR ImgGetDeskew(int32_t *mode) { return get(settings().deskew, mode); }
ZOVERR ImgSetSlope(int32_t slope) { return set(slope, settings().slope); }
ZOVERR ImgGetSlope(int32_t *slope) { return get(settings().slope, slope); }
ZOVERR ImgSetRotation(int32_t rotation)
{
    return set_within(rotation, IMG_ROTATE_AUTO, IMG_ROTATE_LEFT, settings().rotation);
}
ZOVERR ImgGetRotation(int32_t *rotation) { return get(settings().rotation, rotation); }
ZOVERR ImgSetStretchMode(int32_t mode) { return set(mode, settings().stretchMode); }
ZOVERR ImgGetStretchMode(int32_t *mode) { return get(settings().stretchMode, mode); }
ZOVERR ImgSetDespeckle(int32_t on) { return set(on, settings().despeckle); }
ZOVERR ImgGetDespeckle(int32_t *on) { return get(settings().despeckle, on); }

// The layout of bitmaps in the caller's memory.
ZOVERR ImgSetLineOrder(int32_t order) { return set(order, settings().lineOrder); }
ZOVERR ImgGetLineOrder(int32_t *order) { return get(settings().lineOrder, order); }
ZOVERR ImgSetLinePadding(int32_t bytes) { return set(bytes, settings().padding); }
ZOVERR ImgGetLinePadding(int32_t *bytes) { return get(settings().padding, bytes); }
ZOVERR ImgSetRGBOrder(int32_t order) { return set(order, settings().rgbOrder); }
ZOVERR ImgGetRGBOrder(int32_t *order) { return get(settings().rgbOrder, order); }

// ---- of images only ----

ZOVERR ImgSetReconstAngle(int32_t angle) { return set(angle, ZovGetImgTLS()->reconstAngle); }
ZOVERR ImgGetReconstAngle(int32_t *angle) { return get(ZovGetImgTLS()->reconstAngle, angle); }
ZOVERR ImgSetInterpolation(int32_t on) { return set(on, ZovGetImgTLS()->interpolation); }
ZOVERR ImgGetInterpolation(int32_t *on) { return get(ZovGetImgTLS()->interpolation, on); }
ZOVERR ImgSetDeskewPaddingValue(int32_t value) { return set(value, ZovGetImgTLS()->deskewPadding); }
ZOVERR ImgGetDeskewPaddingValue(int32_t *value) { return get(ZovGetImgTLS()->deskewPadding, value); }

int32_t GetDeskewFillValue(const CImage *image)
{
    const int32_t value = ZovGetImgTLS()->deskewPadding;
    // -1 stands for the image's own padding value; any other number, 0 included, is the fill
    // itself.
    return value == -1 ? int32_t(image->GetPaddingValue()) : value;
}
