// The image settings of the calling thread, which the image room keeps.
#include <cstring>

#include "API/answers.h"
#include "Ground/text.h"
#include "Ground/thread_settings.h"
#include "imgapi.h"
#include "zovapi.h"

namespace {

// Sets and reads the image settings of the calling thread, by two routes. The file name, the page,
// the pixel layout and the JPEG quality are read and written directly in the thread's block, which
// this helper fetches anew at each use. The other setters hand their value to an Img function and
// leave its checking to that function, and their getters mostly ask the matching Img function. The
// memory image is mixed: set through the library, read from the block. Order matters for one pair:
// a file name has to be set before its page.
ThreadSettingsBlock &settings() { return *ZovGetThreadSettings(); }

} // namespace

ZOVERR ZovSetImgFileName(const char *name)
{
    ZovTrace(TRACE_LINE, "ZovSetImgFileName(LPCSTR = %s)\n", TraceStr(name));
    // Runs before the name is checked, so even a refused name puts the page back to 0, while the
    // old name stays. A caller who wants another page must call ZovSetImgFilePage after this
    // function.
    settings().filePage = 0;
    if (!name)
        return TraceReturn(ZOV_NULL_POINTER);
    // Equal length is refused too, because the closing zero needs a place: a field of 8 bytes
    // would take 7 characters but not 8.
    if (std::strlen(name) >= sizeof settings().fileName)
        return TraceReturn(ZOV_PARAMETER);
    copy_text(settings().fileName, sizeof settings().fileName, name);
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgFileName(char *name, size_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetImgFileName(LPSTR = %p,size_t = %zu)\n", name, size);
    copy_text(name, size, settings().fileName);
    // Prints the stored name and not the caller's copy, so the trace does not depend on the size
    // given.
    ZovTrace(TRACE_LINE, "return pszfilename=%s\n", settings().fileName);
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovSetImgFilePage(int32_t page)
{
    ZovTrace(TRACE_LINE, "ZovSetImgFilePage(int = %d)\n", page);
    // Stored as given, with no range check and no look at the file. The next ZovSetImgFileName
    // overwrites it with 0.
    settings().filePage = page;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetImgFilePage(int32_t *page)
{
    ZovTrace(TRACE_LINE, "ZovGetImgFilePage(int * = %p)\n", page);
    // answer_value supplies the result code, and answer_with then gets that code together with the
    // pointer for the trace.
    return answer_with(answer_value(settings().filePage, page), "*lpnPage = %d\n", page);
}

ZOVERR ZovSetImgSource(int32_t source)
{
    ZovTrace(TRACE_LINE, "ZovSetImgSource(IMG_SOURCE = %d)\n", source);
    return TraceReturn(ImgSetImagesource(source));
}

ZOVERR ZovGetImgSource(int32_t *source)
{
    ZovTrace(TRACE_LINE, "ZovGetImgSource(IMG_SOURCE * = %p)\n", source);
    return answer_with(ImgGetImagesource(source), "\t*lpImgsource=%d\n", source);
}

ZOVERR ZovSetImgMemory(uint8_t *bits, const IMG_INFO *info)
{
    ZovTrace(TRACE_LINE, "ZovSetImgMemory(BYTE * = %p,LPIMG_INFO = %p)\n", bits, info);
    // Both pointers go on unchecked; refusing a bad one is left to the library.
    return TraceReturn(ImgSetMemory(bits, info));
}

ZOVERR ZovGetImgMemory(uint8_t **bits)
{
    ZovTrace(TRACE_LINE, "ZovGetImgMemory(BYTE ** = %p)\n", bits);
    // Reads the block although the setter goes through ImgSetMemory. The two agree only as long as
    // that function keeps the pointer in memoryBits. The caller gets the address, not a copy of
    // the pixels.
    return answer_with(answer_value(settings().memoryBits, bits), "\t*lpImage=%p\n", bits);
}

ZOVERR ZovGetImgMemory2(uint8_t **bits, IMG_INFO *info)
{
    ZovTrace(TRACE_LINE, "ZovGetImgMemory(BYTE ** = %p,LPIMG_INFO = %p)\n", bits, info);
    // Tested here because the next step writes through info. The bits pointer is left to
    // answer_value, so info is already filled when a null bits pointer is dealt with.
    if (!info)
        return TraceReturn(ZOV_NULL_POINTER);
    *info = settings().memoryInfo;
    return answer_with(answer_value(settings().memoryBits, bits), "\t*lpImage=%p\n", bits);
}

ZOVERR ZovSetImgConvMode(int32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetImgConvMode(IMG_CONVERSION = %d)\n", mode);
    // This setting and the one of ZovSetImgBinarizationMode are traced with the same type but go
    // to different library functions, so setting one here does not set the other.
    return TraceReturn(ImgSetThresholding(mode));
}

ZOVERR ZovGetImgConvMode(int32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetImgConvMode(IMG_CONVERSION * = %p)\n", mode);
    return answer_with(ImgGetThresholding(mode), "\t*lpThresholding=%d\n", mode);
}

ZOVERR ZovSetImgBinarizationMode(int32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetImgBinarizationMode(IMG_CONVERSION = %d)\n", mode);
    // Has its own getter, ImgGetBinMethode; ZovGetImgConvMode does not report this value.
    return TraceReturn(ImgSetBinMethode(mode));
}

ZOVERR ZovGetImgBinarizationMode(int32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetImgBinarizationMode(IMG_CONVERSION * = %p)\n", mode);
    return answer_with(ImgGetBinMethode(mode), "\t*pBWConversion=%d\n", mode);
}

ZOVERR ZovSetImgBrightness(int32_t brightness)
{
    ZovTrace(TRACE_LINE, "ZovSetImgBrightness(int = %d)\n", brightness);
    return TraceReturn(ImgSetBrightness(brightness));
}

ZOVERR ZovGetImgBrightness(int32_t *brightness)
{
    ZovTrace(TRACE_LINE, "ZovGetImgBrightness(int * = %p)\n", brightness);
    return answer_with(ImgGetBrightness(brightness), "\t*lpBrightness=%d\n", brightness);
}

ZOVERR ZovSetImgThreshold(int32_t threshold)
{
    ZovTrace(TRACE_LINE, "ZOVAPI ZovSetImgThreshold(int = %d)\n", threshold);
    return TraceReturn(ImgSetThreshold(threshold));
}

ZOVERR ZovGetImgThreshold(int32_t *threshold)
{
    ZovTrace(TRACE_LINE, "ZovGetImgThreshold(int * = %p)\n", threshold);
    return answer_with(ImgGetThreshold(threshold), "\t*lpThreshold=%d\n", threshold);
}

// Neither this setter nor its getter traces its argument; only the result code passes through
// TraceReturn.
ZOVERR ZovSetImgResolEnhancement(int32_t mode) { return TraceReturn(ImgSetResolEnhancement(mode)); }

ZOVERR ZovGetImgResolEnhancement(int32_t *mode) { return TraceReturn(ImgGetResolEnhancement(mode)); }

ZOVERR ZovSetImgInvert(int32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetImgInvert(IMG_INVERT = %d)\n", mode);
    return TraceReturn(ImgSetInvert(mode));
}

ZOVERR ZovGetImgInvert(int32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetImgInvert(IMG_INVERT * = %p)\n", mode);
    return answer_with(ImgGetInvert(mode), "\t*lpImgInvert=%d\n", mode);
}

ZOVERR ZovSetImgDeskew(int32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetImgDeskew(IMG_DESKEW = %d)\n", mode);
    return TraceReturn(ImgSetDeskew(mode));
}

ZOVERR ZovGetImgDeskew(int32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetImgDeskew(IMG_DESKEW * = %p)\n", mode);
    return answer_with(ImgGetDeskew(mode), "\t*pImgDeskew=%d\n", mode);
}

ZOVERR ZovSetImgSlope(int32_t slope)
{
    ZovTrace(TRACE_LINE, "ZovSetImgSlope(int = %d)\n", slope);
    return TraceReturn(ImgSetSlope(slope));
}

ZOVERR ZovGetImgSlope(int32_t *slope)
{
    ZovTrace(TRACE_LINE, "ZovGetImgSlope(int * = %p)\n", slope);
    return answer_with(ImgGetSlope(slope), "\t*lpSlope=%d\n", slope);
}

ZOVERR ZovSetImgRotation(int32_t rotation)
{
    ZovTrace(TRACE_LINE, "ZovSetImgRotation(IMG_ROTATE = %d)\n", rotation);
    return TraceReturn(ImgSetRotation(rotation));
}

ZOVERR ZovGetImgRotation(int32_t *rotation)
{
    ZovTrace(TRACE_LINE, "ZovGetImgRotation(IMG_ROTATE * = %p)\n", rotation);
    return answer_with(ImgGetRotation(rotation), "\t*lpImgRotate=%d\n", rotation);
}

ZOVERR ZovSetImgStretchMode(int32_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetImgStretchMode(IMG_STRETCHMODE = %d)\n", mode);
    return TraceReturn(ImgSetStretchMode(mode));
}

ZOVERR ZovGetImgStretchMode(int32_t *mode)
{
    ZovTrace(TRACE_LINE, "ZovGetImgStretchMode(IMG_STRETCHMODE * = %p)\n", mode);
    return answer_with(ImgGetStretchMode(mode), "\t*pImgStretchMode=%d", mode);
}

// Writes three fields of the block without checking the values, so it answers ZOV_OK whatever they
// are. A wrong value can show only where the fields are used.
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
    ZovTrace(TRACE_LINE, "ZovGetImgFormat(IMG_LINEORDER * = %p,IMG_PADDING * = %p,IMG_RGBORDER * = %p)\n", lineOrder,
             padding, rgbOrder);
    // All three pointers are tested before the first write, so a null one leaves the other two
    // outputs untouched.
    if (!lineOrder || !padding || !rgbOrder)
        return TraceReturn(ZOV_NULL_POINTER);
    *lineOrder = settings().lineOrder;
    *padding = settings().padding;
    *rgbOrder = settings().rgbOrder;
    return TraceReturn(ZOV_OK);
}

// Like the resolution enhancement pair, this one goes to the library without a trace of the mode.
ZOVERR ZovSetImgDespeckleMode(int32_t mode) { return TraceReturn(ImgSetDespeckle(mode)); }

ZOVERR ZovGetImgDespeckleMode(int32_t *mode) { return TraceReturn(ImgGetDespeckle(mode)); }

ZOVERR ZovSetJPGQuality(int32_t quality)
{
    ZovTrace(TRACE_LINE, "ZovSetJPGQuality(%d)\n", quality);
    // No range is applied here: 0, 100 or 500 are stored alike and answered with ZOV_OK.
    settings().jpegQuality = quality;
    return ZOV_OK;
}

ZOVERR ZovGetJPGQuality(int32_t *quality)
{
    // A null pointer is answered with ZOV_OK and nothing is written, unlike in ZovGetImgFormat.
    // The test has to come before the other trace line, which prints the value through the
    // pointer.
    if (!quality) {
        ZovTrace(TRACE_LINE, "ZovGetJPGQuality(null)\n");
        return ZOV_OK;
    }
    *quality = settings().jpegQuality;
    ZovTrace(TRACE_LINE, "ZovGetJPGQuality(%d)\n", *quality);
    return ZOV_OK;
}
