// Functions on images: each passes its call on to the image module.
#include "API/answers.h"
#include "imgapi.h"
#include "imgproc.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

// Offers the operations on image handles: creating and freeing, moving pixel areas in and out,
// converting, rotating, deskewing and handling palettes. A typical function traces its arguments,
// makes one library call and returns the code through TraceReturn; the few checks made here mostly
// concern null pointers. Structures are traced by the two helpers: image details after a
// successful call, since only then are they filled, and rectangles before the call, so that they
// appear even if it fails. The despeckle and palette functions trace nothing.
void trace_info(const IMG_INFO &info)
{
    ZovTrace(TRACE_LINE, "\tSize.cx=%d\n\tSize.cy=%d\n\tDPI.cx=%d\n\tDPI.cy=%d\n", info.width, info.height, info.xres,
             info.yres);
    ZovTrace(TRACE_LINE, "\tBytesPerLine=%d\n\tBitsPerPixel=%d\n", info.bytesPerLine, info.bitsPerPixel);
}

void trace_rect(const RECT *rect)
{
    // A null rectangle is allowed and adds no line, so callers need not test it first.
    if (rect)
        ZovTrace(TRACE_LINE, "\tleft = %d,top = %d,right = %d,bottom = %d\n", rect->left, rect->top, rect->right,
                 rect->bottom);
}

} // namespace

ZOVERR ZovCreateImg(int32_t width, int32_t height, int32_t xres, int32_t yres, uint16_t bitsPerPixel, HIMG *image)
{
    ZovTrace(TRACE_LINE, "ZovCreateImg(int = %d,int = %d,int = %d,int = %d,WORD = %d,HIMG * = %p)\n", width, height,
             xres, yres, bitsPerPixel, image);
    return TraceReturn(ImgNew(width, height, xres, yres, bitsPerPixel, image));
}

ZOVERR ZovFreeImg(HIMG image)
{
    ZovTrace(TRACE_LINE, "ZovFreeImg(HIMG = %p)\n", image);
    return TraceReturn(ImgFree(image));
}

ZOVERR ZovGetImgInfo(HIMG image, IMG_INFO *info)
{
    ZovTrace(TRACE_LINE, "ZovGetImgInfo(HIMG = %p,LPIMG_INFO = %p)\n", image, info);
    ZOVERR code = ImgGetInfo(image, info);
    // The structure is read only after success; after a failure it may be unfilled or the pointer
    // null.
    if (code == ZOV_OK)
        trace_info(*info);
    return TraceReturn(code);
}

ZOVERR ZovPutImgArea(const IMG_INFO *info, void *bits, HIMG image, int32_t x, int32_t y, const SIZE *size)
{
    ZovTrace(TRACE_LINE, "ZovPutImgArea(LPIMG_INFO = %p,BYTE * = %p,HIMG = %p,int = %d,int = %d,LPSIZE = %s)\n", info,
             bits, image, x, y, TraceSize(size));
    // A missing info or bits is answered with ZOV_PARAMETER, not ZOV_NULL_POINTER. The image and
    // size go on to the library unchecked.
    return TraceReturn(!info || !bits ? ZOV_PARAMETER : ImgPutArea(info, bits, image, x, y, size));
}

ZOVERR ZovGetImgArea(HIMG image, const RECT *rect, const SIZE *size, IMG_INFO *info, void **bits)
{
    ZovTrace(TRACE_LINE, "ZovGetImgArea(HIMG = %p,LPRECT = %p,LPSIZE = %p,LPIMG_INFO = %p,BYTE ** = %p)\n", image, rect,
             size, info, bits);
    // The pixels come back through the bits pointer, apart from the image handle; ZovFreeImgArea
    // takes such a pointer.
    return TraceReturn(ImgGetArea(image, rect, size, info, bits));
}

ZOVERR ZovRotateImgArea(HIMG image, const RECT *rect, int32_t rotation, IMG_INFO *info, void **bits)
{
    ZovTrace(TRACE_LINE, "ZovRotateImgArea(HIMG = %p,LPRECT = %p,IMG_ROTATE = %d,LPIMG_INFO = %p,BYTE ** = %p)\n",
             image, rect, rotation, info, bits);
    return TraceReturn(ImgRotateArea(image, rect, rotation, info, bits));
}

ZOVERR ZovFreeImgArea(void *bits)
{
    ZovTrace(TRACE_LINE, "ZovFreeImgArea(BYTE * = %p)\n", bits);
    return TraceReturn(ImgFreeArea(bits));
}

ZOVERR ZovInvertImgArea(HIMG image, const RECT *rect)
{
    ZovTrace(TRACE_LINE, "ZovInvertImgArea(HIMG = %p,LPRECT = %p)\n", image, rect);
    // The line above shows only the address of the rectangle, this one its sides.
    trace_rect(rect);
    return TraceReturn(ImgInvertArea(image, rect));
}

ZOVERR ZovClearImgArea(HIMG image, const RECT *rect)
{
    ZovTrace(TRACE_LINE, "ZovClearImgArea(HIMG = %p,LPRECT = %p)\n", image, rect);
    trace_rect(rect);
    return TraceReturn(ImgClearArea(image, rect));
}

ZOVERR ZovTransformImg(HIMG image, const RECT *rect, const SIZE *size, uint16_t bitsPerPixel, HIMG *result)
{
    ZovTrace(TRACE_LINE, "ZovTransformImg(HIMG = %p,LPRECT = %s,", image, TraceRect(rect));
    // Continues the line begun above, which has no line break yet. A trace call put between the
    // two would split it.
    ZovTrace(TRACE_PLAIN, "LPSIZE = %s,WORD = %d,HIMG * = %p)\n", TraceSize(size), bitsPerPixel, result);
    return TraceReturn(ImgTransform(image, rect, size, bitsPerPixel, result));
}

ZOVERR ZovTransformImgPalette(HIMG image, const RECT *rect, const SIZE *size, HIMG *result)
{
    ZovTrace(TRACE_LINE, "ZovTransformImgPalette(HIMG = %p,LPRECT = %s,", image, TraceRect(rect));
    ZovTrace(TRACE_PLAIN, "LPSIZE = %s,HIMG * = %p)\n", TraceSize(size), result);
    return TraceReturn(ImgTransformPalette(image, rect, size, result));
}

ZOVERR ZovConvertImg2BW(HIMG image, int32_t conversion, int32_t brightness, int32_t threshold,
                        int32_t resolutionEnhancement, HIMG *result)
{
    ZovTrace(TRACE_LINE,
             "ZovConvertImg2BW(HIMG = %p,IMG_CONVERSION = %d,int = %d,int = %d,IMG_RESENH = %d,HIMG * = %p)\n", image,
             conversion, brightness, threshold, resolutionEnhancement, result);
    // The casts keep the low 16 bits: 128 stays 128, but -1 arrives as 65535 and 70000 as 4464.
    // The trace above shows the numbers as the caller gave them.
    ZOVERR code = ImgConvert2BW(image, conversion, static_cast<uint16_t>(brightness), static_cast<uint16_t>(threshold),
                                resolutionEnhancement, result);
    return answer_with(code, "\t*lphimgOut=%p\n", result);
}

ZOVERR ZovDetectImgSkew(HIMG image, int32_t *slope, int32_t *rotation)
{
    ZovTrace(TRACE_LINE, "ZovDetectImgSkew(HIMG = %p,int * = %p,IMG_ROTATE * = %p)\n", image, slope, rotation);
    return TraceReturn(ImgDetectSkew(image, slope, rotation));
}

// Takes the handle by value, so the caller goes on using the same handle afterwards. The same
// holds for ZovDeskewImg, whereas ZovTransformImg gives its result through a separate handle.
ZOVERR ZovRotateImg(HIMG image, int32_t rotation)
{
    ZovTrace(TRACE_LINE, "ZovRotateImg(HIMG = %p,IMG_ROTATE = %d)\n", image, rotation);
    return TraceReturn(ImgRotate(image, rotation));
}

ZOVERR ZovDeskewImg(HIMG image, int32_t slope)
{
    ZovTrace(TRACE_LINE, "ZovDeskewImg(HIMG = %p,int = %d)\n", image, slope);
    return TraceReturn(ImgDeskew(image, slope));
}

ZOVERR ZovTransformCoordinates(HIMG image, int32_t count, POINT *points, int32_t direction)
{
    ZovTrace(TRACE_LINE, "ZovTransformCoordinates...\n");
    // The tests run from left to right: null points give ZOV_NULL_POINTER even if the count is bad
    // as well, and a count of -1 gives ZOV_PARAMETER. A count of 0 goes on to the library, which
    // takes the points first and the image third.
    return TraceReturn(!points     ? ZOV_NULL_POINTER
                       : count < 0 ? ZOV_PARAMETER
                                   : ImgTransformPoints(points, count, image, direction));
}

ZOVERR ZovFilterImg(HIMG *image, int32_t filter)
{
    ZovTrace(TRACE_LINE, "ZovFilterImg(HIMG * = %p,int = %d)\n", image, filter);
    // Takes a pointer to the handle, so the library is able to put another handle in its place.
    // The cast keeps the bits of the filter: -1 becomes 4294967295.
    return TraceReturn(OcrFilterImg(image, static_cast<uint32_t>(filter)));
}

ZOVERR ZovDespeckleImg(HIMG image) { return Despeckle(image); }

ZOVERR ZovIsImgPalette(HIMG image, int32_t *paletted)
{
    // Only the output pointer is tested here; a bad image handle is for the library to refuse.
    return paletted ? ImgIsPalette(image, paletted) : ZOV_NULL_POINTER;
}

// The palette goes on untested, while ZovGetImgPalette refuses a null one before the call.
ZOVERR ZovSetImgPalette(HIMG image, const uint8_t *palette) { return ImgSetPalette(image, palette); }

ZOVERR ZovGetImgPalette(HIMG image, uint8_t *palette)
{
    return palette ? ImgGetPalette(image, palette) : ZOV_NULL_POINTER;
}
