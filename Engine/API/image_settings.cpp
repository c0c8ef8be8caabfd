// The image settings of the calling thread.
#include <cstring>

#include "API/answers.h"
#include "API/text.h"
#include "API/thread_settings.h"
#include "zovapi.h"

namespace {

ThreadSettingsBlock &settings() { return *ZovGetThreadSettings(); }

ZOVERR set_within(int32_t value, int32_t lowest, int32_t highest, int32_t &setting)
{
    if (value < lowest || value > highest)
        return TraceReturn(ZOV_PARAMETER);
    setting = value;
    return TraceReturn(ZOV_OK);
}

} // namespace

ZOVERR ZovSetImgFileName(const char *name)
{
    ZovTrace(TRACE_LINE, "ZovSetImgFileName(LPCSTR = %s)\n", TraceStr(name));
    settings().filePage = 0;
    if (!name)
        return TraceReturn(ZOV_NULL_POINTER);
    if (std::strlen(name) >= sizeof settings().fileName)
        return TraceReturn(ZOV_PARAMETER);
    copy_text(settings().fileName, sizeof settings().fileName, name);
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgFileName(char *name, size_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetImgFileName(LPSTR = %p,size_t = %zu)\n", name, size);
    copy_text(name, size, settings().fileName);
    ZovTrace(TRACE_LINE, "return pszfilename=%s\n", settings().fileName);
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovSetImgFilePage(int32_t page)
{
    ZovTrace(TRACE_LINE, "ZovSetImgFilePage(int = %d)\n", page);
    settings().filePage = page;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgFilePage(int32_t *page)
{
    ZovTrace(TRACE_LINE, "ZovGetImgFilePage(int * = %p)\n", page);
    return hand_out(settings().filePage, page, "*lpnPage = %d\n");
}

ZOVERR ZovSetImgSource(int32_t source)
{
    ZovTrace(TRACE_LINE, "ZovSetImgSource(IMG_SOURCE = %d)\n", source);
    settings().source = source;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgSource(int32_t *source)
{
    ZovTrace(TRACE_LINE, "ZovGetImgSource(IMG_SOURCE * = %p)\n", source);
    return hand_out(settings().source, source, "\t*lpImgsource=%d\n");
}

ZOVERR ZovSetImgMemory(uint8_t *bits, const IMG_INFO *info)
{
    ZovTrace(TRACE_LINE, "ZovSetImgMemory(BYTE * = %p,LPIMG_INFO = %p)\n", bits,
             info);
    if (!info)
        return TraceReturn(ZovSetError(ZOV_PARAMETER, 0, nullptr));
    int32_t depth = info->bitsPerPixel;
    if (depth != 1 && depth != 4 && depth != 8 && depth != 24)
        return TraceReturn(ZovSetError(ZOV_IMG_DEPTH, 0, nullptr));
    int64_t lineBytes = (int64_t{depth} * info->width + 7) / 8;
    if (!bits || info->width <= 0 || info->height <= 0 || info->xres <= 0 || info->yres <= 0 ||
        info->bytesPerLine < lineBytes)
        return TraceReturn(ZovSetError(ZOV_PARAMETER, 0, nullptr));
    settings().memoryBits = bits;
    settings().memoryInfo = *info;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgMemory(uint8_t **bits)
{
    ZovTrace(TRACE_LINE, "ZovGetImgMemory(BYTE ** = %p)\n", bits);
    return hand_out(settings().memoryBits, bits, "\t*lpImage=%p\n");
}

ZOVERR ZovGetImgMemory2(uint8_t **bits, IMG_INFO *info)
{
    ZovTrace(TRACE_LINE, "ZovGetImgMemory(BYTE ** = %p,LPIMG_INFO = %p)\n", bits,
             info);
    if (!info)
        return TraceReturn(ZOV_NULL_POINTER);
    *info = settings().memoryInfo;
    return hand_out(settings().memoryBits, bits, "\t*lpImage=%p\n");
}

ZOVERR ZovSetImgConvMode(int32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetImgConvMode(IMG_CONVERSION = %d)\n", mode);
    return set_within(mode, IMG_CONV_AUTO, IMG_CONV_GRAY, settings().conversion);
}

ZOVERR ZovGetImgConvMode(int32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetImgConvMode(IMG_CONVERSION * = %p)\n", mode);
    return hand_out(settings().conversion, mode, "\t*lpThresholding=%d\n");
}

ZOVERR ZovSetImgBinarizationMode(int32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetImgBinarizationMode(IMG_CONVERSION = %d)\n", mode);
    if (mode == IMG_CONV_NO)
        return TraceReturn(ZOV_PARAMETER);
    return set_within(mode, IMG_CONV_AUTO, IMG_CONV_GLOBAL, settings().binarization);
}

ZOVERR ZovGetImgBinarizationMode(int32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetImgBinarizationMode(IMG_CONVERSION * = %p)\n", mode);
    return hand_out(settings().binarization, mode, "\t*pBWConversion=%d\n");
}

ZOVERR ZovSetImgBrightness(int32_t brightness)
{
    ZovTrace(TRACE_LINE, "ZovSetImgBrightness(int = %d)\n", brightness);
    return set_within(brightness, 0, 100, settings().brightness);
}

ZOVERR ZovGetImgBrightness(int32_t *brightness)
{
    ZovTrace(TRACE_LINE, "ZovGetImgBrightness(int * = %p)\n", brightness);
    return hand_out(settings().brightness, brightness, "\t*lpBrightness=%d\n");
}

ZOVERR ZovSetImgThreshold(int32_t threshold)
{
    ZovTrace(TRACE_LINE, "ZOVAPI ZovSetImgThreshold(int = %d)\n", threshold);
    return set_within(threshold, 0, 256, settings().threshold);
}

ZOVERR ZovGetImgThreshold(int32_t *threshold)
{
    ZovTrace(TRACE_LINE, "ZovGetImgThreshold(int * = %p)\n", threshold);
    return hand_out(settings().threshold, threshold, "\t*lpThreshold=%d\n");
}

ZOVERR ZovSetImgResolEnhancement(int32_t mode)
{
    settings().resolutionEnhancement = mode;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgResolEnhancement(int32_t *mode)
{
    if (!mode)
        return TraceReturn(ZOV_NULL_POINTER);
    *mode = settings().resolutionEnhancement;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovSetImgInvert(int32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetImgInvert(IMG_INVERT = %d)\n", mode);
    settings().invert = mode;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgInvert(int32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetImgInvert(IMG_INVERT * = %p)\n", mode);
    return hand_out(settings().invert, mode, "\t*lpImgInvert=%d\n");
}

ZOVERR ZovSetImgDeskew(int32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetImgDeskew(IMG_DESKEW = %d)\n", mode);
    settings().deskew = mode;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgDeskew(int32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetImgDeskew(IMG_DESKEW * = %p)\n", mode);
    return hand_out(settings().deskew, mode, "\t*pImgDeskew=%d\n");
}

ZOVERR ZovSetImgSlope(int32_t slope)
{
    ZovTrace(TRACE_LINE, "ZovSetImgSlope(int = %d)\n", slope);
    settings().slope = slope;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgSlope(int32_t *slope)
{
    ZovTrace(TRACE_LINE, "ZovGetImgSlope(int * = %p)\n", slope);
    return hand_out(settings().slope, slope, "\t*lpSlope=%d\n");
}

ZOVERR ZovSetImgRotation(int32_t rotation)
{
    ZovTrace(TRACE_LINE, "ZovSetImgRotation(IMG_ROTATE = %d)\n", rotation);
    return set_within(rotation, IMG_ROTATE_AUTO, IMG_ROTATE_LEFT, settings().rotation);
}

ZOVERR ZovGetImgRotation(int32_t *rotation)
{
    ZovTrace(TRACE_LINE, "ZovGetImgRotation(IMG_ROTATE * = %p)\n", rotation);
    return hand_out(settings().rotation, rotation, "\t*lpImgRotate=%d\n");
}

ZOVERR ZovSetImgStretchMode(int32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetImgStretchMode(IMG_STRETCHMODE = %d)\n", mode);
    settings().stretchMode = mode;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgStretchMode(int32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetImgStretchMode(IMG_STRETCHMODE * = %p)\n", mode);
    return hand_out(settings().stretchMode, mode, "\t*pImgStretchMode=%d");
}

ZOVERR ZovSetImgFormat(int32_t lineOrder, int32_t padding, int32_t rgbOrder)
{
    ZovTrace(TRACE_LINE, "ZovSetImgFormat(IMG_LINEORDER = %d,IMG_PADDING = %d,IMG_RGBORDER = %d)\n", lineOrder, padding,
             rgbOrder);
    settings().lineOrder = lineOrder;
    settings().padding = padding;
    settings().rgbOrder = rgbOrder;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgFormat(int32_t *lineOrder, int32_t *padding, int32_t *rgbOrder)
{
    ZovTrace(TRACE_LINE, "ZovGetImgFormat(IMG_LINEORDER * = %p,IMG_PADDING * = %p,IMG_RGBORDER * = %p)\n",
             lineOrder, padding, rgbOrder);
    if (!lineOrder || !padding || !rgbOrder)
        return TraceReturn(ZOV_NULL_POINTER);
    *lineOrder = settings().lineOrder;
    *padding = settings().padding;
    *rgbOrder = settings().rgbOrder;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovSetImgDespeckleMode(int32_t mode)
{
    settings().despeckle = mode;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgDespeckleMode(int32_t *mode)
{
    if (!mode)
        return TraceReturn(ZOV_NULL_POINTER);
    *mode = settings().despeckle;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovSetJPGQuality(int32_t quality)
{
    ZovTrace(TRACE_LINE, "ZovSetJPGQuality(%d)\n", quality);
    settings().jpegQuality = quality;
    return ZOV_OK;
}

ZOVERR ZovGetJPGQuality(int32_t *quality)
{
    if (!quality) {
        ZovTrace(TRACE_LINE, "ZovGetJPGQuality(null)\n");
        return ZOV_OK;
    }
    *quality = settings().jpegQuality;
    ZovTrace(TRACE_LINE, "ZovGetJPGQuality(%d)\n", *quality);
    return ZOV_OK;
}
