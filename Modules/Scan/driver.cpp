// The entries of the scanner driver.
//
// The settings file names the device and any of its options, one a line: device = test:0, source = Flatbed. Options may
// also stand before the file's name, between bars.
#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fstream>
#include <mutex>
#include <new>
#include <string>
#include <utility>
#include <vector>

#include "Platform/forks.h"
#include "Platform/locks.h"
#include "device.h"
#include "zovcore.h"

#define DRIVER extern "C" __attribute__((visibility("default")))

namespace {

using Settings = std::vector<std::pair<std::string, std::string>>;

// One that ends with the process ends by itself: a thread may still be scanning then.
struct Driver {
    platform::Mutex mutex; // of all that follows; free while a page comes in
    Device device;
    Failure lastFailure{VSC_OK};
};
alignas(Driver) char room[sizeof(Driver)];
Driver &driver = *new (room) Driver;
platform::Mutex &mutex = driver.mutex;
Device &device = driver.device;
Failure &lastFailure = driver.lastFailure;
platform::PerProcess<bool> scanning;
bool &isScanning = *scanning; // the device has no time for questions meanwhile

// No exception leaves the module.
template <class Work>
Failure failure_of(Work &&work) noexcept
{
    try {
        work();
        return Failure(VSC_OK);
    } catch (const Failure &failure) {
        return failure;
    } catch (const std::bad_alloc &) {
        return Failure(VSC_NO_MEMORY);
    } catch (...) {
        return Failure(VSC_DEVICE_FAILED);
    }
}

// Callers hold the mutex. A success leaves lastFailure as it was, so its words can still be asked
// for after later calls that went well.
VSCSTATUS status_of(const Failure &failure)
{
    if (failure.code != VSC_OK)
        lastFailure = failure;
    return {uint32_t(failure.code), failure.detail};
}

// Work runs under the mutex, and not at all while a page comes in: the caller then gets VSC_IN_USE
// at once instead of waiting for the page.
template <class Work>
VSCSTATUS guarded(Work &&work)
{
    const std::lock_guard lock(mutex);
    return status_of(isScanning ? Failure(VSC_IN_USE) : failure_of(work));
}

// When work throws, the assignment never happens and the value stays zero, so a caller tells a
// failure from a true zero only by the status. Work has to return something, as a void value
// cannot be declared.
template <class Work>
auto answer(VSCSTATUS *status, Work &&work)
{
    decltype(work()) value{};
    const VSCSTATUS answered = guarded([&] { value = work(); });
    if (status)
        *status = answered;
    return value;
}

void need_device()
{
    if (!device.is_open())
        throw Failure(VSC_NO_DEVICE);
}

// copy gives the number of characters it wrote, which is where the end goes: with a size of 5,
// Flatbed becomes Flat and a zero. A null buffer or a size of 0 writes nothing.
void copy_text(const std::string &text, char *buffer, uint32_t size)
{
    if (buffer && size)
        buffer[text.copy(buffer, size - 1)] = '\0';
}

std::string trimmed(const std::string &text)
{
    const size_t first = text.find_first_not_of(" \t\r\"");
    return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(" \t\r\"") - first + 1);
}

// Only the first equals sign divides: a=b=c gives the name a and the value b=c. A line without one
// is all name with an empty value, and blank lines and those that begin with ; # or [ are dropped.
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
    // |a=1;b=2|/x/my.ini has its second bar at 8, so the options are a=1;b=2 and the path is
    // /x/my.ini. Without a second bar the whole text is the path.
    if (const size_t bar = path[0] == '|' ? path.find('|', 1) : std::string::npos; bar != std::string::npos) {
        options = path.substr(1, bar - 1);
        path = path.substr(bar + 1);
    }
    std::ifstream file(path);
    if (!file && path.substr(path.rfind('/') + 1) != "SCANNER.INI") // that one may be missing; any other was asked for
        throw Failure(VSC_REFUSED, path + ": " + std::strerror(errno));
    for (std::string line; std::getline(file, line);)
        add_line(settings, line);
    // The options come after the file's lines, so they win over them. min turns a missing
    // semicolon into the end of the text: a=1;b=2 gives 0 to 3, then 4 to 7, and 8 ends the loop.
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
    // The device has to be open before it can take an option, wherever its line stands. With no
    // device line the name stays empty, which asks for the first one connected. An option that
    // fails throws, and those after it are not sent.
    std::string name;
    for (const auto &[option, value] : settings)
        if (option == "device")
            name = value;
    device.ask({Ask::OPEN, 0, 0, name});
    for (const auto &[option, value] : settings)
        if (option != "device")
            device.ask({Ask::OPTION, 0, 0, option + '=' + value});
}

} // namespace

// ---- start and stop ----

// Nothing starts before a scanner is opened.
DRIVER VSCSTATUS VscInit(uint32_t, const char *, const char *, const char *, uint32_t, uint32_t, uint32_t, uint32_t)
{
    return {VSC_OK, 0};
}

DRIVER VSCSTATUS VscQuit(void)
{
    return guarded([] { // the module may go now, and nobody would find what it keeps
        device.close();
        Failure none(VSC_OK);
        // Swapped and not assigned: the old texts go to none and are freed with it, where an
        // assignment could keep their memory.
        std::swap(lastFailure, none);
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
    return guarded([] { device.close(); });
}

// One number stands for the scanner that is in use.
DRIVER int32_t VscCreateScanSpec(int32_t, VSCSTATUS *status)
{
    return answer(status, [] { return need_device(), 1; });
}

DRIVER VSCSTATUS VscDeleteScanSpec(int32_t) { return {VSC_OK, 0}; }

DRIVER VSCSTATUS VscCheckScannerInterface(int32_t handle, char *buffer, uint32_t size)
{
    return guarded([&] {
        need_device();
        // Only this bit of the handle moves on to the next device; without it the call merely
        // tells whether one is open, and the buffer stays as it was.
        if (!(handle & 0x8000))
            return;
        const std::string next = device.ask({Ask::NEXT}).text;
        open_device({{"device", next}});
        copy_text(next, buffer, size);
    });
}

DRIVER VSCSTATUS VscCheckScannerReady(int32_t)
{
    return guarded([] { device.ask({Ask::FEEDER}); });
}

DRIVER VSCSTATUS VscReserveScanner(int32_t, uint32_t) { return guarded(need_device); }
DRIVER VSCSTATUS VscReleaseScanner(int32_t) { return {VSC_OK, 0}; }
DRIVER VSCSTATUS VscWriteScanParams(int32_t) // each was written when it was set
{
    return guarded(need_device);
}

// ---- questions and settings ----

DRIVER void VscSetScanParam(int32_t, uint32_t id, uint16_t value, VSCSTATUS *status)
{
    answer(status, [&] { return device.ask({Ask::SET, id, value}).value; });
}

DRIVER uint32_t VscGetScanParam(int32_t, uint32_t id, VSCSTATUS *status)
{
    return answer(status, [&] { return device.ask({Ask::GET, id}).value; });
}

DRIVER uint32_t VscGetScanCapability(int32_t, uint32_t id, VSCSTATUS *status)
{
    return answer(status, [&] { return device.ask({Ask::CAPABILITY, id}).value; });
}

DRIVER uint32_t VscGetScannerInfo(int32_t, uint32_t, uint32_t, VSCSTATUS *status)
{
    return answer(status, [] { return need_device(), 0u; });
}

DRIVER void VscGetScannerInfoString(int32_t, uint32_t, uint32_t id, char *buffer, uint16_t size, VSCSTATUS *status)
{
    answer(status, [&] {
        // Any id but the model's brings the maker. When the question fails, the buffer is left as
        // it was.
        copy_text(device.ask({id == VSC_INFO_MODEL ? Ask::MODEL : Ask::MAKER}).text, buffer, size);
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
    // The mutex is taken here without guarded, so the text can be asked for during a page too, and
    // asking does not change lastFailure.
    const std::lock_guard lock(mutex);
    std::string text = detail && detail == lastFailure.detail ? lastFailure.words : ours;
    if (!lastFailure.about.empty())
        text += " \n " + lastFailure.about;
    copy_text(text, buffer, size);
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
    // The sizes count 1200 to the inch: Letter is 8.5 * 1200 = 10200 wide. A paper that is not in
    // the list gets the first entry, A4.
    const auto *const found =
        std::find_if(std::begin(papers), std::end(papers), [=](const auto &one) { return one.paper == paper; });
    const auto &size = found == std::end(papers) ? papers[0] : *found;
    *width = size.width;
    *length = size.length;
}

DRIVER VSCSTATUS VscScanImage(int32_t, uint32_t, ScanImageDescriptor *image, uint32_t linesPerCall,
                              VSC_LINE_CALLBACK callback)
{
    // Only the flag is set under the mutex; the page itself runs without it, so other calls are
    // turned away and do not hang until it ends.
    const VSCSTATUS begun = guarded([&] {
        if (!image || !callback)
            throw Failure(VSC_UNSUPPORTED);
        isScanning = true;
    });
    // A second scan during a page ends here, before it could clear the flag that belongs to the
    // first.
    if (begun.r != VSC_OK)
        return begun;
    *image = {};
    const Failure failure = failure_of([&] { device.scan(*image, linesPerCall, callback); });
    const std::lock_guard lock(mutex);
    isScanning = false;
    return status_of(failure);
}
