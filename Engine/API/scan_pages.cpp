// Paper into image files, a page or a whole stack.
//
// Drivers that can write the wished format do it themselves; for others pages go through the image functions, as
// ZovLoadImg gives them. A page that cannot be saved ends the work: nobody can scan the sheets behind it in its place.
#include <initializer_list>
#include <string>
#include <utility>

#include "API/scan_driver.h"
#include "Ground/guard.h"
#include "Ground/job_worker.h"
#include "Ground/page_turns.h"
#include "Ground/thread_settings.h"
#include "IMF/scanner_source.h"
#include "Platform/files.h"
#include "imf.h"
#include "zovapi.h"

namespace {

struct PageCallback {
    SCAN_PAGE_CALLBACKFN function = nullptr;
    void *context = nullptr;
} pageCallback;

uint32_t file_bit(int32_t format)
{
    switch (format) {
    case FF_TIFNO: return VSC_TIFF;
    case FF_TIFPB: return VSC_TIFF_PACKBITS;
    case FF_TIFHU: return VSC_TIFF_HUFFMAN;
    case FF_TIFG31: return VSC_TIFF_G3;
    case FF_TIFG32: return VSC_TIFF_G3_2D;
    case FF_TIFG4: return VSC_TIFF_G4;
    case FF_PCX: return VSC_PCX;
    case FF_BMP_NO: return VSC_BMP;
    case FF_JPG_SUPERB:
    case FF_JPG_GOOD:
    case FF_JPG_LOW: return VSC_JPEG;
    default: return 0;
    }
}

bool exists(const std::string &file) { return platform::can_access(file, platform::EXISTS); }

// The file takes no page any more.
bool is_full(const char *file, int32_t appends) { return exists(file) && !appends; }

// Whether to go on: the callbacks hear whether there is more paper, and decide.
ZOVERR ask_for_more(PROC_CALLBACKFN callback, bool &goesOn)
{
    int32_t feeder = VSC_FEEDER_EMPTY;
    if (const ZOVERR code = ZovGetScanADF(&feeder))
        return code;
    int32_t more = feeder == VSC_FEEDER_MORE || feeder == VSC_FEEDER_READY;
    if (callback) {
        in_host_thread([&] { more = callback(more); });
        ZovTrace(TRACE_LINE, "ZOVAPI user callback (TAPSTART_CB) returned with %d.\n", more);
    } else if (pageCallback.function) {
        in_host_thread([&] { more = pageCallback.function(more, pageCallback.context); });
        ZovTrace(TRACE_LINE, "VEXA user callback (TAPSTART_CB) returned with %d.\n", more);
    }
    goesOn = more != 0;
    return ZOV_OK;
}

// ---- the driver writes the file ----

// While it lives, the driver scans into files.
class FileScan {
public:
    explicit FileScan(int32_t format) : bit_(file_bit(format)) {}
    ~FileScan()
    {
        VSCSTATUS status{};
        if (isOn_)
            driver().set(VSC_FILE_FORMAT, 0, status);
    }
    FileScan(const FileScan &) = delete;
    FileScan &operator=(const FileScan &) = delete;

    // False: the driver cannot write this format.
    bool begin()
    {
        VSCSTATUS status{};
        if (!driver().is_loaded() || !(uint32_t(driver().capability(VSC_CAP_FILES, status)) & bit_))
            return false;
        isOn_ = true;
        driver().set(VSC_FILE_FORMAT, int32_t(bit_), status);
        return succeeded(status);
    }
    ZOVERR scan(const char *file) const
    {
        const ScannerTurn turn;
        if (!turn)
            return ZovSetError(ZOV_BUSY, 0, "");
        VSCSTATUS status{};
        driver().entries().VscSetScanParamString(VSC_CURRENT, VSC_FILE_NAME, file, &status);
        if (succeeded(status)) {
            ZovTrace(TRACE_LINE, "pVscScanImage\n");
            status = driver().entries().VscScanImage(VSC_CURRENT, 0, nullptr, 0, nullptr);
        }
        return driver().answer(status);
    }

private:
    static ScanDriver &driver() { return ScanDriver::instance(); }

    const uint32_t bit_;
    bool isOn_ = false;
};

// From the driver's file into the host's. A page that gets lost on this way stays where the driver wrote it.
ZOVERR move_page(const std::string &scanned, const char *file, int32_t format, int32_t appends)
{
    HIMG image = nullptr;
    ZOVERR code = ZovLoadImgFilePage(scanned.c_str(), 0, &image);
    if (image) {
        ZovTrace(TRACE_LINE, ".");
        const ZOVERR saved = ZovSaveImg(file, format, image, appends);
        code = code ? code : saved;
        ZovFreeImg(image);
    }
    if (code)
        return ZovSetError(code, 0, ("The scanned page is in " + scanned).c_str());
    ZovRemove(scanned.c_str());
    return ZOV_OK;
}

ZOVERR scan_pages_direct(FileScan &direct, const char *file, int32_t format, int32_t appends, PROC_CALLBACKFN callback)
{
    const std::string folder = std::string(file).substr(0, std::string(file).rfind('/') + 1);
    for (bool goesOn = true; goesOn;) {
        if (is_full(file, appends))
            return ZOV_IMF_EXISTS;
        const std::string scanned = platform::make_new_file(folder + "SM", ".", true);
        if (scanned.empty())
            return ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, "");
        if (const ZOVERR code = direct.scan(scanned.c_str())) {
            ZovRemove(scanned.c_str());
            return code;
        }
        if (const ZOVERR code = move_page(scanned, file, format, appends))
            return code;
        if (const ZOVERR code = ask_for_more(callback, goesOn))
            return code;
    }
    return ZovSetError(ZOV_OK, 0, "");
}

// ---- through the image functions ----

class ScannerAsSource {
public:
    ScannerAsSource() : before_(std::exchange(ZovGetThreadSettings()->source, int32_t(IMG_SOURCE_SCANNER))) {}
    ~ScannerAsSource() { ZovGetThreadSettings()->source = before_; }
    ScannerAsSource(const ScannerAsSource &) = delete;
    ScannerAsSource &operator=(const ScannerAsSource &) = delete;

private:
    const int32_t before_;
};

ZOVERR scan_into(const char *file, int32_t format, int32_t appends)
{
    HIMG image = nullptr;
    ZOVERR code = ZovLoadImg(&image);
    if (code == ZOV_OK)
        code = ZovSaveImg(file, format, image, appends);
    if (image)
        ZovFreeImg(image);
    return code;
}

ZOVERR scan_page(const char *file, int32_t format)
{
    int32_t appends = 0;
    ImfGetAppendMode(format, &appends);
    if (is_full(file, appends))
        return ZovSetError(ZOV_IMF_EXISTS, 0, file);
    if (FileScan direct(format); !exists(file) && direct.begin())
        return direct.scan(file);
    const ScannerAsSource source;
    return scan_into(file, format, appends);
}

ZOVERR scan_pages(const char *file, int32_t format, PROC_CALLBACKFN callback)
{
    int32_t appends = 0;
    ImfGetAppendMode(format, &appends);
    if (FileScan direct(format); direct.begin())
        return scan_pages_direct(direct, file, format, appends, callback);
    const ScannerAsSource source;
    int count = 0;
    for (bool goesOn = true; goesOn;) {
        if (is_full(file, appends))
            return ZovSetError(ZOV_IMF_EXISTS, 0, file);
        if (const ZOVERR code = scan_into(file, format, appends))
            return code;
        ZovTrace(TRACE_LINE, "ZovScanPages: %d. page was scanned and saved...", ++count);
        if (const ZOVERR code = ask_for_more(callback, goesOn))
            return code;
    }
    return ZOV_OK;
}

} // namespace

ZOVERR ZovScanPage(const char *file, int32_t format)
{
    ZovTrace(TRACE_LINE, "ZovScanPage(LPCSTR = %s, IMF_FORMAT = %d)\n", TraceStr(file), format);
    if (!file)
        return TraceReturn(ZOV_PARAMETER);
    const LongCall call;
    return TraceReturn(call.refusal() ? call.refusal() : guarded([&] { return scan_page(file, format); }));
}

ZOVERR ZovScanPages(const char *file, int32_t format, PROC_CALLBACKFN callback)
{
    ZovTrace(TRACE_LINE, "ZovScanPages(LPCSTR = %s, IMF_FORMAT = %d,               PROC_CALLBACKFN * = %p);\n",
             TraceStr(file), format, reinterpret_cast<void *>(callback));
    if (!file)
        return TraceReturn(ZOV_PARAMETER);
    const LongCall call;
    return TraceReturn(call.refusal() ? call.refusal() : guarded([&] { return scan_pages(file, format, callback); }));
}

ZOVERR Zov2SetScanPageCallback(SCAN_PAGE_CALLBACKFN callback, void *context)
{
    pageCallback = {callback, context};
    return ZOV_OK;
}
