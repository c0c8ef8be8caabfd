#include "IMF/scanner_source.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <utility>
#include <vector>

#include "imf.h"
#include "imgapi.h"
#include "imgproc.h"
#include "scandrv.h"
#include "zovcore.h"

namespace {

// The entries that a transfer needs, of the driver that ZovScanInit has loaded.
struct Driver {
#define ENTRY(result, name, arguments) result(*name) arguments = nullptr;
    VSC_TRANSFER_ENTRIES(ENTRY)
    ENTRY(uint32_t, VscGetScanParam, (int32_t, uint32_t, VSCSTATUS *))
    ENTRY(uint32_t, VscGetScanCapability, (int32_t, uint32_t, VSCSTATUS *))
    ENTRY(VSCSTATUS, VscScanImage, (int32_t, uint32_t, ScanImageDescriptor *, uint32_t, VSC_LINE_CALLBACK))
    ENTRY(void, VscGetStatusText, (int32_t, uint32_t, uint32_t, char *, uint32_t, VSCSTATUS *))
#undef ENTRY

    template <class Function>
    static ZOVERR find(const char *name, Function *&entry)
    {
        void *address = nullptr;
        const ZOVERR code = ZovGetAddr(ZOV_MODULE_SCAN, name, &address);
        entry = reinterpret_cast<Function *>(address);
        return code;
    }
    ZOVERR bind()
    {
        ZOVERR code = ZOV_OK;
        const auto take = [&](const char *name, auto *&entry) { code = code ? code : find(name, entry); };
        take("VscReserveScanner", VscReserveScanner);
        take("VscReleaseScanner", VscReleaseScanner);
        take("VscWriteScanParams", VscWriteScanParams);
        take("VscGetScanParam", VscGetScanParam);
        take("VscGetScanCapability", VscGetScanCapability);
        take("VscScanImage", VscScanImage);
        take("VscGetStatusText", VscGetStatusText);
        take("VscGetScanParamString", VscGetScanParamString);
        if (code)
            ZovTrace(TRACE_LINE, "No entry\n");
        return code;
    }
    ZOVERR failed(VSCSTATUS status) const
    {
        char text[128] = "";
        VSCSTATUS asked{};
        VscGetStatusText(VSC_CURRENT, status.r, status.detail, text, sizeof text, &asked);
        std::replace(text, text + std::strlen(text), '\n', '/'); // the driver's words in one line
        return ZovSetError(ZOV_SCANNER, int32_t(status.r), text);
    }
};

// One page on its way. The driver calls back without a context, on the thread that scans.
struct Transfer {
    const Driver &driver;
    HIMG *out;
    void *converter = nullptr;
    std::vector<uint8_t> buffer;
    ZOVERR error = ZOV_OK;   // why a call back refused
    ZOVERR warning = ZOV_OK; // the driver's file was damaged, but there is a page

    uint32_t refuse(ZOVERR code)
    {
        error = code;
        return VSC_LINES_REFUSED;
    }
    uint32_t report(uint32_t stage);
    uint32_t begin(ScanImageDescriptor &image);
    uint32_t take(const ScanImageDescriptor &image, uint32_t lines);
    uint32_t read_file();
};
thread_local Transfer *current = nullptr;

constexpr uint32_t INTO_A_FILE = 0x4000;

uint32_t Transfer::report(uint32_t stage)
{
    const ZOVERR answer = ImgCallback(0, int32_t(stage));
    if (!answer)
        return VSC_OK;
    SetImgErrorCode(answer);
    return VSC_STOPPED;
}

uint32_t Transfer::begin(ScanImageDescriptor &image)
{
    if (image.transfer & INTO_A_FILE)
        return report(0);
    int32_t layout = 0;
    if (image.samplesPerPixel == 3) {
        if (!(image.pixelType & VSC_COLOR))
            return refuse(ZOV_IMG_DEPTH);
        layout = image.pixelType & VSC_COLOR_ROWS     ? CONV_PLANE_LINES
                 : image.pixelType & VSC_COLOR_PLANES ? CONV_PLANES
                                                      : 0;
    }
    buffer.resize(image.bufferSize);
    const auto resolution = int32_t(image.resolution);
    if (const ZOVERR code = ImgStartConv({int32_t(image.pixelsPerLine), int32_t(image.lines)},
                                         uint16_t(uint16_t(image.bitsPerSample) * uint16_t(image.samplesPerPixel)),
                                         {resolution, resolution}, layout, &converter))
        return refuse(code);
    image.buffer = buffer.data();
    return VSC_OK;
}

uint32_t Transfer::take(const ScanImageDescriptor &image, uint32_t lines)
{
    if (!converter)
        return VSC_OK;
    const bool invert = image.inversion & (image.pixelType & 1 ? 1u : 2u);
    const uint64_t rows = uint64_t(lines) * (image.samplesPerPixel == 3 && image.pixelType & VSC_COLOR_ROWS ? 3 : 1);
    if (rows * image.bytesPerLine > buffer.size())
        return refuse(ZOV_PARAMETER);
    for (uint64_t i = 0; i < rows; ++i) {
        uint8_t *const row = buffer.data() + i * image.bytesPerLine;
        if (invert)
            std::transform(row, row + image.bytesPerLine, row, [](uint8_t byte) { return uint8_t(~byte); });
        if (const ZOVERR code = ImgLineConv(converter, row))
            return refuse(code);
    }
    return VSC_OK;
}

uint32_t Transfer::read_file()
{
    char name[1024] = "";
    VSCSTATUS status{};
    driver.VscGetScanParamString(VSC_CURRENT, VSC_FILE_NAME, name, sizeof name, &status);
    if (status.r != VSC_OK)
        return status.r;
    const ZOVERR code = ImfLoadPage(name, 0, out);
    if (code && !*out)
        return refuse(code);
    if (code)
        ZovTrace(TRACE_LINE, "Hibas kepfile scanneleskor!\n");
    warning = code;
    return VSC_OK;
}

uint32_t line_callback(ScanImageDescriptor *image, uint32_t total, uint32_t done, uint32_t lines)
{
    try {
        Transfer &transfer = *current;
        if (total == UINT32_MAX || !image)
            return transfer.report(total == UINT32_MAX ? 11 : 0);
        if (lines)
            return transfer.take(*image, lines);
        if (!done)
            return transfer.begin(*image);
        return image->transfer & INTO_A_FILE ? transfer.read_file() : uint32_t(VSC_OK);
    } catch (...) { // not through the driver
        return current->refuse(ZOV_NO_MEMORY);
    }
}

// As many lines at a time as the driver can hand over at once.
VSCSTATUS lines_per_call(const Driver &driver, uint32_t &lines)
{
    constexpr uint32_t BUFFER = 1200000;
    lines = 16;
    VSCSTATUS status{};
    const uint32_t transfer = driver.VscGetScanCapability(VSC_CURRENT, VSC_CAP_TRANSFER, &status);
    if (status.r != VSC_OK || (transfer & 0xC00) != 0x800)
        return status;
    status = driver.VscWriteScanParams(VSC_CURRENT);
    if (status.r != VSC_OK)
        return status;
    const uint32_t lineBytes = driver.VscGetScanParam(VSC_CURRENT, VSC_LINE_BYTES, &status);
    lines = std::clamp(BUFFER / std::max(lineBytes, 1u), 1u, 65535u);
    return status;
}

ZOVERR scan(const Driver &driver, uint32_t lines, HIMG *out)
{
    Transfer transfer{driver, out};
    current = &transfer;
    ScanImageDescriptor image{};
    const VSCSTATUS status = driver.VscScanImage(VSC_CURRENT, 0, &image, lines, line_callback);
    current = nullptr;
    driver.VscReleaseScanner(VSC_CURRENT);
    const ZOVERR code = transfer.converter ? ImgStopConv(transfer.converter, out) : ZOV_OK;
    if (status.r == VSC_OK)
        return transfer.warning ? transfer.warning : code;
    if (*out)
        ImgFree(std::exchange(*out, nullptr)); // a part of the page is no page
    return transfer.error ? transfer.error : driver.failed(status);
}

} // namespace

ZOVERR load_from_scanner(HIMG *out)
{
    static std::mutex &oneAtATime = *new std::mutex;
    const std::lock_guard lock(oneAtATime);
    *out = nullptr;
    Driver driver;
    if (const ZOVERR code = driver.bind())
        return code;
    VSCSTATUS status = driver.VscReserveScanner(VSC_CURRENT, 20);
    if (status.r != VSC_OK)
        return driver.failed(status);
    uint32_t lines = 0;
    status = lines_per_call(driver, lines);
    if (status.r != VSC_OK) {
        driver.VscReleaseScanner(VSC_CURRENT);
        return driver.failed(status);
    }
    return scan(driver, lines, out);
}
