// The entries of the scanner driver, over SANE.
//
// The settings file names the device and any of its options, one a line: device = test:0, source = Flatbed. Options may
// also stand before the file's name, between bars.
#include <algorithm>
#include <atomic>
#include <cstring>
#include <fstream>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "failure.h"
#include "scanner.h"
#include "sheet.h"
#include "zovcore.h"

#define DRIVER extern "C" __attribute__((visibility("default")))

namespace {

std::unique_ptr<Scanner> scanner;
std::string lastAbout;               // what the last failure was about
std::atomic<bool> isScanning{false}; // the device has no time for questions meanwhile

using Settings = std::vector<std::pair<std::string, std::string>>;

struct Code {
    SANE_Status status;
    VSC_CODE code;
};
constexpr Code CODES[] = {{SANE_STATUS_UNSUPPORTED, VSC_UNSUPPORTED},
                          {SANE_STATUS_CANCELLED, VSC_STOPPED},
                          {SANE_STATUS_DEVICE_BUSY, VSC_IN_USE},
                          {SANE_STATUS_INVAL, VSC_REFUSED},
                          {SANE_STATUS_EOF, VSC_INCOMPLETE},
                          {SANE_STATUS_JAMMED, VSC_JAM},
                          {SANE_STATUS_NO_DOCS, VSC_NO_PAPER},
                          {SANE_STATUS_COVER_OPEN, VSC_COVER_OPEN},
                          {SANE_STATUS_NO_MEM, VSC_NO_MEMORY},
                          {SANE_STATUS_IO_ERROR, VSC_DEVICE_FAILED},
                          {SANE_STATUS_ACCESS_DENIED, VSC_ACCESS_DENIED}};

VSC_CODE code_of(SANE_Status status)
{
    const auto found = std::find_if(std::begin(CODES), std::end(CODES), [=](Code c) { return c.status == status; });
    return found == std::end(CODES) ? VSC_DEVICE_FAILED : found->code;
}

// No exception leaves the module.
template <class Work>
VSCSTATUS guarded(Work &&work) noexcept
{
    try {
        if (isScanning)
            throw Failure(VSC_IN_USE);
        work();
        return {VSC_OK, 0};
    } catch (const Failure &failure) {
        lastAbout = failure.about;
        return {uint32_t(failure.code), uint32_t(failure.detail)};
    } catch (const std::bad_alloc &) {
        return {VSC_NO_MEMORY, 0};
    } catch (...) {
        return {VSC_DEVICE_FAILED, 0};
    }
}

template <class Work>
auto answer(VSCSTATUS *status, Work &&work)
{
    decltype(work()) value{};
    const VSCSTATUS answered = guarded([&] { value = work(); });
    if (status)
        *status = answered;
    return value;
}

Scanner &device()
{
    if (!scanner)
        throw Failure(VSC_NO_DEVICE);
    return *scanner;
}

std::string trimmed(const std::string &text)
{
    const size_t first = text.find_first_not_of(" \t\r\"");
    return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(" \t\r\"") - first + 1);
}

void add_line(Settings &settings, const std::string &line)
{
    const size_t equals = line.find('=');
    const std::string name = trimmed(line.substr(0, equals));
    if (!name.empty() && !std::strchr(";#[", name[0]))
        settings.emplace_back(name, equals == std::string::npos ? "" : trimmed(line.substr(equals + 1)));
}

Settings read_settings(std::string path)
{
    Settings settings;
    std::string options;
    if (const size_t bar = path[0] == '|' ? path.find('|', 1) : std::string::npos; bar != std::string::npos) {
        options = path.substr(1, bar - 1);
        path = path.substr(bar + 1);
    }
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);)
        add_line(settings, line);
    for (size_t at = 0; at < options.size();) {
        const size_t end = std::min(options.find(';', at), options.size());
        add_line(settings, options.substr(at, end - at));
        at = end + 1;
    }
    return settings;
}

// Later settings win.
void open_device(const Settings &settings)
{
    std::string name;
    for (const auto &[option, value] : settings)
        if (option == "device")
            name = value;
    scanner = nullptr; // before another one is opened: it may be the same
    scanner = std::make_unique<Scanner>(name);
    for (const auto &[option, value] : settings)
        if (option != "device")
            scanner->set_option(option, value);
}

// ---- a scan ----

uint32_t hand_over(Sheet &sheet, ScanImageDescriptor &image, uint32_t linesPerCall, VSC_LINE_CALLBACK callback)
{
    uint32_t done = 0;
    for (;;) {
        Sheet::Event event = sheet.next();
        uint32_t answer = VSC_OK;
        switch (event.kind) {
        case Sheet::Event::NOTHING_YET: answer = callback(&image, UINT32_MAX, 0, 0); break;
        case Sheet::Event::BEGUN: {
            const Sheet::Shape &shape = sheet.shape();
            image.resolution = shape.resolution;
            image.pixelsPerLine = shape.width;
            image.bytesPerLine = shape.lineBytes;
            image.lines = shape.lines;
            image.bitsPerSample = shape.depth;
            image.samplesPerPixel = shape.samples;
            image.pixelType = shape.samples == 3 ? VSC_COLOR : shape.depth == 1 ? VSC_BLACK_WHITE : VSC_GREY;
            image.bufferSize = std::max(std::min(linesPerCall, shape.lines), 1u) * shape.lineBytes;
            answer = callback(&image, shape.lines, 0, 0);
            if (answer == VSC_OK && !image.buffer)
                throw Failure(VSC_NO_MEMORY);
            break;
        }
        case Sheet::Event::LINES: {
            std::memcpy(image.buffer, event.lines.data(), event.lines.size());
            const auto count = uint32_t(event.lines.size() / image.bytesPerLine);
            done += count;
            answer = callback(&image, image.lines, done, count);
            sheet.reuse(std::move(event.lines));
            break;
        }
        case Sheet::Event::END: return callback(&image, image.lines, std::max(done, 1u), 0);
        }
        if (answer != VSC_OK)
            return answer;
    }
}

} // namespace

Failure::Failure(SANE_Status status, std::string about) : code(code_of(status)), detail(status), about(std::move(about))
{
}

void check(SANE_Status status, const std::string &about)
{
    if (status != SANE_STATUS_GOOD)
        throw Failure(status, about);
}

// ---- start and stop ----

DRIVER VSCSTATUS VscInit(uint32_t, const char *, const char *, const char *, uint32_t, uint32_t, uint32_t, uint32_t)
{
    return guarded([] { check(sane_init(nullptr, nullptr)); });
}

DRIVER VSCSTATUS VscQuit(void)
{
    return guarded([] {
        scanner = nullptr;
        sane_exit();
    });
}

DRIVER VSCSTATUS VscLoadScannerSpecs(const char *settingsFile, int32_t, int32_t *handle, VSCSTATUS *status)
{
    const VSCSTATUS answered = guarded([&] { open_device(read_settings(settingsFile ? settingsFile : "")); });
    *handle = 1;
    if (status)
        *status = answered;
    return answered;
}

DRIVER VSCSTATUS VscDeleteScannerSpec(int32_t)
{
    return guarded([] {
        if (scanner)
            scanner->cancel();
        scanner = nullptr;
    });
}

// One number stands for the scanner that is in use.
DRIVER int32_t VscCreateScanSpec(int32_t, VSCSTATUS *status)
{
    return answer(status, [] { return device(), 1; });
}

DRIVER VSCSTATUS VscDeleteScanSpec(int32_t) { return {VSC_OK, 0}; }

DRIVER VSCSTATUS VscCheckScannerInterface(int32_t handle, char *buffer, uint32_t size)
{
    return guarded([&] {
        const std::string name = device().name();
        if (!(handle & 0x8000))
            return;
        const std::string next = Scanner::next_after(name);
        open_device({{"device", next}});
        if (buffer && size)
            buffer[next.copy(buffer, size - 1)] = '\0';
    });
}

DRIVER VSCSTATUS VscCheckScannerReady(int32_t)
{
    return guarded([] { device().ask_feeder(); });
}

DRIVER VSCSTATUS VscReserveScanner(int32_t, uint32_t)
{
    return guarded([] { device(); });
}
DRIVER VSCSTATUS VscReleaseScanner(int32_t) { return {VSC_OK, 0}; }
DRIVER VSCSTATUS VscWriteScanParams(int32_t) // each was written when it was set
{
    return guarded([] { device(); });
}

// ---- questions and settings ----

DRIVER void VscSetScanParam(int32_t, uint32_t id, uint16_t value, VSCSTATUS *status)
{
    answer(status, [&] { return device().set(id, value), 0; });
}

DRIVER uint32_t VscGetScanParam(int32_t, uint32_t id, VSCSTATUS *status)
{
    return answer(status, [&] { return device().get(id); });
}

DRIVER uint32_t VscGetScanCapability(int32_t, uint32_t id, VSCSTATUS *status)
{
    return answer(status, [&] { return device().capability(id); });
}

DRIVER uint32_t VscGetScannerInfo(int32_t, uint32_t, uint32_t, VSCSTATUS *status)
{
    return answer(status, [] { return device(), 0u; });
}

DRIVER void VscGetScannerInfoString(int32_t, uint32_t, uint32_t id, char *buffer, uint16_t size, VSCSTATUS *status)
{
    answer(status, [&] {
        const std::string text = device().about(id == VSC_INFO_MODEL);
        if (buffer && size)
            buffer[text.copy(buffer, size - 1u)] = '\0';
        return 0;
    });
}

// Files are written by the library.
DRIVER void VscSetScanParamString(int32_t, uint32_t, const char *, VSCSTATUS *status)
{
    answer(status, []() -> int { throw Failure(VSC_UNSUPPORTED); });
}
DRIVER void VscGetScanParamString(int32_t, uint32_t, char *, uint32_t, VSCSTATUS *status)
{
    answer(status, []() -> int { throw Failure(VSC_UNSUPPORTED); });
}

// The device's own words, and what they are about.
DRIVER void VscGetStatusText(int32_t, uint32_t r, uint32_t detail, char *buffer, uint32_t size, VSCSTATUS *status)
{
    char ours[128] = "";
    ZovGetErrorText(ZOVERR(r), ours, sizeof ours);
    std::string text = detail ? sane_strstatus(SANE_Status(detail)) : ours;
    if (!lastAbout.empty())
        text += " \n " + lastAbout;
    if (buffer && size)
        buffer[text.copy(buffer, size - 1)] = '\0';
    if (status)
        *status = {VSC_OK, 0};
}

DRIVER void VscGetStandardPaperSize(VSCPP paper, uint32_t, uint16_t *width, uint16_t *length)
{
    const struct {
        VSCPP paper;
        uint16_t width, length;
    } papers[] = {{VSC_A4, 9921, 14031},     {VSC_A3, 14031, 19843},     {VSC_A5, 6992, 9921},
                  {VSC_A6, 4961, 6992},      {VSC_LETTER, 10200, 13200}, {VSC_LEGAL, 10200, 16800},
                  {VSC_LEDGER, 13200, 20400}};
    const auto *const found =
        std::find_if(std::begin(papers), std::end(papers), [=](const auto &one) { return one.paper == paper; });
    const auto &size = found == std::end(papers) ? papers[0] : *found;
    *width = size.width;
    *length = size.length;
}

DRIVER VSCSTATUS VscScanImage(int32_t, uint32_t, ScanImageDescriptor *image, uint32_t linesPerCall,
                              VSC_LINE_CALLBACK callback)
{
    uint32_t ended = VSC_OK;
    const VSCSTATUS status = guarded([&] {
        if (!image || !callback)
            throw Failure(VSC_UNSUPPORTED);
        Scanner &used = device();
        *image = {};
        isScanning = true;
        const struct Done {
            ~Done() { isScanning = false; }
        } done;
        Sheet sheet(used, linesPerCall);
        ended = hand_over(sheet, *image, linesPerCall, callback);
    });
    return status.r == VSC_OK && ended != VSC_OK ? VSCSTATUS{ended, 0} : status;
}
