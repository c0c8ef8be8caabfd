// Image files: loading from the thread's source, and the functions on files, which the image-file module serves.
#include "API/answers.h"
#include "API/scan_settings.h"
#include "API/state.h"
#include "Ground/guard.h"
#include "Ground/page_statistics.h"
#include "Ground/thread_settings.h"
#include "imf.h"
#include "img.h"
#include "imgapi.h"

namespace {

// Loads images into handles and runs the page operations on image files, such as counting,
// describing, saving, inserting, copying and deleting. An entry point traces its arguments,
// refuses null pointers, calls the Img or Imf library and sends the result code out through
// TraceReturn or answer_with. The two loads that depend on the thread's source share timed_load,
// which adds the readiness checks, the guard and the clock. ZovLoadImgEx also holds FileEngineLock
// around that whole path. ask_paletted serves the page query and needs the colour depth that the
// query has read before it.
constexpr int32_t PALETTE_DEPTH = 8;

// The one-image file engine serves one thread at a time.
struct FileEngineLock {
    // Entering here and leaving in the destructor releases the section on early returns too. Both
    // must name the same section number.
    FileEngineLock() { ZovEnterCriticalSection(1); }
    ~FileEngineLock() { ZovLeaveCriticalSection(1); }
};

// The checks run in a fixed order: a refusal from LongCall, then the state of the library, then
// the null pointer. A call that fails several of them answers with the first. The load functor
// carries the image pointer itself and has to fill it.
template <class Load>
ZOVERR timed_load(HIMG *image, Load load)
{
    // Must stay a named local: it then lives until the function returns and spans the whole load.
    const LongCall call;
    if (call.refusal())
        return TraceReturn(call.refusal());
    if (!api_state().initialised)
        return TraceReturn(ZOV_ALREADY_INIT);
    if (!image)
        return TraceReturn(ZOV_NULL_POINTER);
    // Started after the checks, so a refused call stores no load time.
    PhaseClock clock(host_times().load);
    ZOVERR code = guarded(load);
    if (code == ZOV_FAULT)
        ZovTrace(TRACE_LINE + TRACE_DETAIL, "GPF\n");
    // Failed loads are timed as well, because nothing returns between the guard and this line.
    clock.store(&STATISTIC::loadTime);
    return answer_with(code, "\t*lphimg=%p\n", image);
}

// Whether the pixels of a page are numbers of colours.
ZOVERR ask_paletted(const char *file, int32_t page, const IMG_INFO &info, int32_t *paletted)
{
    *paletted = 0;
    // A page of 1 or 24 bits is answered with 0 without opening the file; one of 4 or 8 bits goes
    // on to ask it.
    if (info.bitsPerPixel == 1 || info.bitsPerPixel > PALETTE_DEPTH)
        return ZOV_OK;
    HIMF open = nullptr;
    ZOVERR code = ImfStart(file, 1, &open, FT_DETECT);
    if (code != ZOV_OK)
        return code;
    IMF_HEADER header;
    // ImfIsPalette gets the open handle but no page number, so the header of the wanted page has
    // to be loaded first.
    code = ImfLoadHeader(open, page, &header);
    if (code == ZOV_OK)
        code = ImfIsPalette(open, paletted);
    // Reached whether or not the header could be loaded, so the handle is closed both ways. The
    // answer is the code of the reading steps, not that of closing.
    ImfEnd(open);
    return code;
}

} // namespace

ZOVERR ZovLoadImg(HIMG *image)
{
    ZovTrace(TRACE_LINE, "ZovLoadImg(HIMG * = %p)\n", image);
    // Only this load runs ImgLoad through the brightness helper; ZovLoadImgEx calls it directly.
    return timed_load(image, [=] { return with_balanced_brightness(ImgLoad, image); });
}

ZOVERR ZovLoadImgEx(HIMG *image, void *file)
{
    ZovTrace(TRACE_LINE, "ZovLoadImgEx(HIMG * = %p, void *= %p)\n", image, file);
    // Taken before timed_load starts its clock, so waiting for another thread does not count as
    // load time. It is held until timed_load has returned.
    FileEngineLock lock;
    return timed_load(image, [=]() -> ZOVERR {
        // With another source the file argument is not looked at and may be null.
        if (ZovGetThreadSettings()->source != IMG_SOURCE_FILE)
            return ImgLoad(image);
        // The argument points to a 32-bit value, which is read here, inside the guarded call.
        return file ? ImfLoadEx(*static_cast<const uint32_t *>(file), image) : ZOV_NULL_POINTER;
    });
}

// Takes file and page from its arguments. It does not go through timed_load, so it stores no load
// time and does not test the initialised flag.
ZOVERR ZovLoadImgFilePage(const char *file, int32_t page, HIMG *image)
{
    ZovTrace(TRACE_LINE, "ZovLoadImgFilePage(LPCSTR = %s,int = %d,HIMG * = %p)\n", TraceStr(file), page, image);
    if (!file || !image)
        return TraceReturn(ZOV_NULL_POINTER);
    const LongCall call;
    if (call.refusal())
        return TraceReturn(call.refusal());
    ZOVERR code = ImfLoadPage(file, page, image);
    if (*image)
        ImgSetPathName(*image, file, page);
    return TraceReturn(code);
}

ZOVERR ZovGetImgFilePageCount(const char *file, int32_t *count)
{
    ZovTrace(TRACE_LINE, "ZovGetImgFilePageCount(LPCSTR = %s,int * = %p)\n", TraceStr(file), count);
    if (!file || !count)
        return TraceReturn(ZOV_NULL_POINTER);
    return answer_with(ImfGetPageCount(file, count), "*lpPageCount=%d\n", count);
}

ZOVERR ZovGetImgFilePageInfo(const char *file, int32_t page, IMG_INFO *info, int32_t *format, int32_t *paletted)
{
    ZovTrace(TRACE_LINE, "ZovGetImgFilePageInfo(LPCSTR = %s,int = %d,LPIMG_INFO = %p,IMF_FORMAT * = %p,BOOL * = %p)\n",
             TraceStr(file), page, info, format, paletted);
    if (!file || !info || !format || !paletted)
        return TraceReturn(ZOV_NULL_POINTER);
    // ask_paletted reads the depth that this call puts into info, so the order is fixed. If the
    // second step fails, info and format are already filled although the answer is an error.
    ZOVERR code = ImfGetPageInfo(file, page, info, format);
    if (code == ZOV_OK)
        code = ask_paletted(file, page, *info, paletted);
    if (code == ZOV_OK) {
        ZovTrace(TRACE_LINE, "\tSize.cx=%d\n\tSize.cy=%d\n\tDPI.cx=%d\n\tDPI.cy=%d\n", info->width, info->height,
                 info->xres, info->yres);
        ZovTrace(TRACE_LINE, "\tBytesPerLine=%d\n\tBitsPerPixel=%d\n\t*pFormat=%d\n\t*bPaletted=%d\n",
                 info->bytesPerLine, info->bitsPerPixel, *format, *paletted);
    }
    return TraceReturn(code);
}

ZOVERR ZovSaveImg(const char *file, int32_t format, HIMG image, int32_t append)
{
    ZovTrace(TRACE_LINE, "ZovSaveImg(LPCSTR = %s,IMF_FORMAT = %d,HIMG = %p,BOOL = %d)\n", TraceStr(file), format, image,
             append);
    return TraceReturn(file && image ? ImfSave(file, format, image, append) : ZOV_NULL_POINTER);
}

ZOVERR ZovSaveImgArea(const char *file, int32_t format, HIMG image, const RECT *rect, int32_t append)
{
    ZovTrace(TRACE_LINE, "ZovSaveImgArea(LPCSTR = %s,IMF_FORMAT = %d,HIMG = %p,LPRECT = %s,BOOL = %d)\n",
             TraceStr(file), format, image, TraceRect(rect), append);
    if (!file || !image || !rect)
        return TraceReturn(ZovSetError(ZOV_NULL_POINTER, 0, ""));
    return TraceReturn(ImfSaveRect(file, format, image, rect, append));
}

// Compares the image's own depth with the depth the library gives for this format. An 8-bit image
// matches if the library answers 8 and does not if it answers 1. After an error the match stays 0.
ZOVERR ZovMatchImgFileFormat(HIMG image, int32_t format, int32_t *match)
{
    ZovTrace(TRACE_LINE, "ZovMatchImgFileFormat(HIMG = %p,IMF_FORMAT = %d,BOOL * = %p)\n", image, format, match);
    if (!image || !match)
        return TraceReturn(ZOV_NULL_POINTER);
    *match = 0;
    IMG_INFO info;
    uint16_t depth = 0;
    ZOVERR code = ImgGetInfo(image, &info);
    if (code == ZOV_OK)
        code = ImfMatchFileformat(image, format, &depth);
    if (code == ZOV_OK)
        *match = depth == info.bitsPerPixel;
    return answer_with(code, "*match=%d\n", match);
}

ZOVERR ZovIsMultipageImgFileFormat(int32_t format, int32_t *enabled)
{
    ZovTrace(TRACE_LINE, "ZovIsMultipageImgFileFormat(IMF_FORMAT = %d,BOOL * = %p)\n", format, enabled);
    if (!enabled)
        return TraceReturn(ZOV_NULL_POINTER);
    return answer_with(ImfGetAppendMode(format, enabled), "return *bEnabled=%d\n", enabled);
}

ZOVERR ZovAppendImgFilePage(const char *file, const char *source, int32_t page)
{
    ZovTrace(TRACE_LINE, "ZovAppendImgFilePage(LPCSTR = %s,LPCSTR = %s,int = %d)\n", TraceStr(file), TraceStr(source),
             page);
    // The caller chooses no format here; FF_KEEP is passed in its place.
    return TraceReturn(file && source ? ImfAppendPage(file, FF_KEEP, source, page) : ZOV_NULL_POINTER);
}

ZOVERR ZovDeleteImgFilePage(const char *file, int32_t page)
{
    ZovTrace(TRACE_LINE, "ZovDeleteImgFilePage(LPCSTR = %s,int = %d)\n", TraceStr(file), page);
    return TraceReturn(file ? ImfDeletePage(file, page) : ZOV_NULL_POINTER);
}

ZOVERR ZovInsertImgFilePage(HIMG image, const char *file, int32_t page, int32_t format)
{
    ZovTrace(TRACE_LINE, "ZovInsertImgFilePage(HIMG = %p,LPCSTR = %s,int = %d,IMF_FORMAT = %d)\n", image,
             TraceStr(file), page, format);
    // The library wants the format before the file, the caller gives it last. Page and format are
    // both int32_t, so the compiler would not notice a swap.
    return TraceReturn(image && file ? ImfInsertPage(image, format, file, page) : ZOV_NULL_POINTER);
}

ZOVERR ZovCopyImgFilePage(const char *file, int32_t page, const char *target, int32_t targetPage)
{
    ZovTrace(TRACE_LINE, "ZovCopyImgFilePage(LPCSTR = %s,int = %d,LPCSTR = %s,int = %d)\n", TraceStr(file), page,
             TraceStr(target), targetPage);
    // The library takes the destination first, the reverse of this function's own order.
    return TraceReturn(file && target ? ImfInsertPageCopy(target, targetPage, file, page) : ZOV_NULL_POINTER);
}

ZOVERR ZovUpdateImgFilePage(HIMG image, const char *file, int32_t page, int32_t format)
{
    ZovTrace(TRACE_LINE, "ZovUpdateImgFilePage(HIMG = %p,LPCSTR = %s,int = %d,IMF_FORMAT = %d)\n", image,
             TraceStr(file), page, format);
    return TraceReturn(image && file ? ImfUpdatePage(image, format, file, page) : ZOV_NULL_POINTER);
}

ZOVERR ZovReplaceImgFilePage(const char *file, int32_t page, const char *source, int32_t sourcePage)
{
    ZovTrace(TRACE_LINE, "ZovReplaceImgFilePage(LPCSTR = %s,int = %d,LPCSTR = %s,int = %d)\n", TraceStr(file), page,
             TraceStr(source), sourcePage);
    // Here the first file and page are the ones overwritten, unlike in ZovCopyImgFilePage, where
    // they are the source. The arguments therefore go on in the same order.
    return TraceReturn(file && source ? ImfUpdatePageCopy(file, page, source, sourcePage) : ZOV_NULL_POINTER);
}

ZOVERR ZovPackImgFile(const char *file)
{
    ZovTrace(TRACE_LINE, "ZovPackImgFile(LPCSTR = %s)\n", TraceStr(file));
    return TraceReturn(file ? ImfPackFile(file) : ZOV_NULL_POINTER);
}
