#include "IMF/scanner_source.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "imf.h"
#include "imgapi.h"
#include "imgproc.h"
#include "scandrv.h"
#include "zovcore.h"

namespace {

ENTRY_TABLE(TransferEntries, VSC_TRANSFER_ENTRIES);

// All that a transfer needs of the driver.
struct Driver : ScanEntries, TransferEntries {
    ZOVERR bind()
    {
        const ScanLibrary &library = scan_library();
        static_cast<ScanEntries &>(*this) = library.entries;
        const ZOVERR code = library.module ? TransferEntries::bind(library.module)
                                           : ZovSetError(ZOV_MODULE_NOT_FOUND, 0, ZOV_MODULE_SCAN);
        if (code)
            ZovTrace(TRACE_LINE, "No entry\n");
        return code;
    }
    ScanResult failed(VSCSTATUS status) const
    {
        char text[128] = "";
        VSCSTATUS asked{};
        VscGetStatusText(VSC_CURRENT, status.r, status.detail, text, sizeof text, &asked);
        std::replace(text, text + std::strlen(text), '\n', '/'); // the driver's words in one line
        return {ZOV_OK, status.r, text};
    }
};

// One page on its way. The driver calls back without a context, on the thread that scans.
struct Transfer {
    const Driver &driver;
    ScannedPage &page;
    std::vector<uint8_t> buffer;
    bool hasBegun = false;
    ZOVERR error = ZOV_OK; // why a call back refused

    uint32_t answer(ZOVERR code)
    {
        error = code;
        return code ? VSC_LINES_REFUSED : VSC_OK;
    }
    uint32_t report(int32_t percent, bool isWaiting) const
    {
        return page.report(percent, isWaiting) ? VSC_STOPPED : VSC_OK;
    }
    uint32_t begin(ScanImageDescriptor &image);
    uint32_t take(const ScanImageDescriptor &image, uint32_t done, uint32_t lines);
    uint32_t read_file();
};
thread_local Transfer *current = nullptr;

constexpr uint32_t INTO_A_FILE = 0x4000;

uint32_t Transfer::begin(ScanImageDescriptor &image)
{
    if (const uint32_t stop = report(0, false); stop != VSC_OK || image.transfer & INTO_A_FILE)
        return stop;
    int32_t layout = 0;
    if (image.samplesPerPixel == 3) {
        if (!(image.pixelType & VSC_COLOR))
            return answer(ZOV_IMG_DEPTH);
        layout = image.pixelType & VSC_COLOR_ROWS     ? CONV_PLANE_LINES
                 : image.pixelType & VSC_COLOR_PLANES ? CONV_PLANES
                                                      : 0;
    }
    const uint64_t planes = layout == CONV_PLANE_LINES || layout == CONV_PLANES ? 1 : image.samplesPerPixel;
    if (uint64_t(image.bytesPerLine) * 8 < uint64_t(image.pixelsPerLine) * image.bitsPerSample * planes)
        return answer(ZOV_PARAMETER);
    buffer.resize(image.bufferSize);
    if (const ZOVERR code = page.begin(image, layout))
        return answer(code);
    hasBegun = true;
    image.buffer = buffer.data();
    return VSC_OK;
}

uint32_t Transfer::take(const ScanImageDescriptor &image, uint32_t done, uint32_t lines)
{
    if (!hasBegun)
        return VSC_OK;
    const uint64_t all = uint64_t(image.lines) * (image.pixelType & VSC_COLOR_PLANES ? 3 : 1);
    if (const uint32_t stop =
            report(int32_t(std::min<uint64_t>(100, done * uint64_t(100) / std::max<uint64_t>(all, 1))), false);
        stop != VSC_OK)
        return stop;
    const bool invert = image.inversion & (image.pixelType & 1 ? 1u : 2u);
    const uint64_t rows = uint64_t(lines) * (image.samplesPerPixel == 3 && image.pixelType & VSC_COLOR_ROWS ? 3 : 1);
    if (rows * image.bytesPerLine > buffer.size())
        return answer(ZOV_PARAMETER);
    for (uint64_t i = 0; i < rows; ++i) {
        uint8_t *const row = buffer.data() + i * image.bytesPerLine;
        if (invert)
            std::transform(row, row + image.bytesPerLine, row, [](uint8_t byte) { return uint8_t(~byte); });
        if (const ZOVERR code = page.line(row))
            return answer(code);
    }
    return VSC_OK;
}

uint32_t Transfer::read_file()
{
    char name[1024] = "";
    VSCSTATUS status{};
    driver.VscGetScanParamString(VSC_CURRENT, VSC_FILE_NAME, name, sizeof name, &status);
    return status.r == VSC_OK ? answer(page.take_file(name)) : status.r;
}

uint32_t line_callback(ScanImageDescriptor *image, uint32_t total, uint32_t done, uint32_t lines)
{
    try {
        Transfer &transfer = *current;
        if (total == UINT32_MAX || !image)
            return transfer.report(0, total == UINT32_MAX);
        if (lines)
            return transfer.take(*image, done, lines);
        if (!done)
            return transfer.begin(*image);
        return image->transfer & INTO_A_FILE ? transfer.read_file() : transfer.answer(transfer.page.end());
    } catch (...) { // not through the driver
        return current->answer(ZOV_NO_MEMORY);
    }
}

// As many lines at a time as the driver can hand over at once.
VSCSTATUS ask_lines(const Driver &driver, uint32_t &lines)
{
    constexpr uint32_t BUFFER = 1200000;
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

// The page as the thread's settings want it.
class ConvertedPage : public ScannedPage {
public:
    explicit ConvertedPage(HIMG *out) : out_(out) {}

    ZOVERR begin(const ScanImageDescriptor &image, int32_t layout) override
    {
        const auto resolution = int32_t(image.resolution);
        return ImgStartConv({int32_t(image.pixelsPerLine), int32_t(image.lines)},
                            uint16_t(uint16_t(image.bitsPerSample) * uint16_t(image.samplesPerPixel)),
                            {resolution, resolution}, layout, &converter_);
    }
    ZOVERR line(const uint8_t *pixels) override { return ImgLineConv(converter_, pixels); }
    ZOVERR end() override { return ZOV_OK; }
    ZOVERR take_file(const char *name) override
    {
        const ZOVERR code = ImfLoadPage(name, 0, out_);
        if (code && !*out_)
            return code;
        if (code)
            ZovTrace(TRACE_LINE, "Hibas kepfile scanneleskor!\n");
        warning_ = code;
        return ZOV_OK;
    }
    ZOVERR report(int32_t, bool isWaiting) override
    {
        const ZOVERR answer = ImgCallback(0, isWaiting ? 11 : 0);
        if (answer)
            SetImgErrorCode(answer);
        return answer;
    }

    // The code of a page that is handed out all the same.
    ZOVERR finish()
    {
        const ZOVERR code = converter_ ? ImgStopConv(std::exchange(converter_, nullptr), out_) : ZOV_OK;
        return warning_ ? warning_ : code;
    }

private:
    HIMG *const out_;
    void *converter_ = nullptr;
    ZOVERR warning_ = ZOV_OK;
};

} // namespace

ScanLibrary &scan_library()
{
    static ScanLibrary &driver = *new ScanLibrary;
    return driver;
}

ScannerTurn::ScannerTurn()
{
    static platform::Mutex scanner;
    lock_ = std::unique_lock(scanner, std::try_to_lock);
}

ScanResult scan_page(ScannedPage &page, uint32_t linesPerCall)
{
    const ScannerTurn turn;
    if (!turn)
        return {ZOV_BUSY, VSC_OK, ""};
    Driver driver;
    if (const ZOVERR code = driver.bind())
        return {code, VSC_OK, ""};
    VSCSTATUS status = driver.VscReserveScanner(VSC_CURRENT, 20);
    if (status.r != VSC_OK)
        return driver.failed(status);
    status = ask_lines(driver, linesPerCall);
    if (status.r != VSC_OK) {
        const ScanResult result = driver.failed(status);
        driver.VscReleaseScanner(VSC_CURRENT);
        return result;
    }
    Transfer transfer{driver, page, {}};
    Transfer *const before = std::exchange(current, &transfer);
    ScanImageDescriptor image{};
    status = driver.VscScanImage(VSC_CURRENT, 0, &image, linesPerCall, line_callback);
    current = before;
    ScanResult result = status.r == VSC_OK ? ScanResult{} : driver.failed(status);
    result.error = transfer.error;
    driver.VscReleaseScanner(VSC_CURRENT);
    return result;
}

ZOVERR load_from_scanner(HIMG *out)
{
    *out = nullptr;
    ConvertedPage page(out);
    const ScanResult result = scan_page(page, 16);
    const ZOVERR code = page.finish();
    if (!result.error && result.status == VSC_OK)
        return code;
    if (*out)
        ImgFree(std::exchange(*out, nullptr)); // a part of the page is no page
    return result.error ? result.error : ZovSetError(ZOV_SCANNER, int32_t(result.status), result.text.c_str());
}
