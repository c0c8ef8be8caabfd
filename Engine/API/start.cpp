// Start and stop of the library and its rooms.
//
// Order: files, image files, images, characters, recognition; the stop goes back. A room that fails leaves the others
// running, with the answer 195. A call that was given up after a time-out may still be inside a room when the library
// is stopped: the rooms then stay as they are and the next start finds them running.
#include <algorithm>
#include <array>
#include <string>

#include "API/open_things.h"
#include "API/output_settings.h"
#include "API/scan_driver.h"
#include "API/scan_settings.h"
#include "API/state.h"
#include "Ground/file_layer.h"
#include "Ground/guard.h"
#include "Ground/host_callbacks.h"
#include "Ground/job_worker.h"
#include "Ground/program_end.h"
#include "Platform/forks.h"
#include "Platform/locks.h"
#include "chr.h"
#include "fm.h"
#include "imf.h"
#include "imgapi.h"
#include "ocr.h"

namespace {

constexpr int32_t VERSION = 1200;
constexpr int32_t SCANNER_VERSION = 400;
constexpr int32_t ALL_PARTS = 4;
constexpr char BUILT[] = __DATE__ " " __TIME__;

// Guarded by its mutex: one thread starts or stops at a time.
struct Rooms {
    platform::Mutex mutex;
    bool running = false;
    bool warning = false; // one of them failed to start
    int32_t parts = 0;    // of recognition
    std::array<ModuleInfoRecord, MODULE_COUNT> records{};
    int32_t recordCount = 0;
};

Rooms &rooms()
{
    static Rooms &state = *new Rooms;
    return state;
}

// Recognition's records, with those that belong to others.
void collect_records(Rooms &state)
{
    ModuleInfoRecord *records = nullptr;
    uint32_t count = 0;
    state.records = {};
    if (state.parts && OcrGetModInfo(&records, &count) == ZOV_OK && records)
        std::copy_n(records, std::min<uint32_t>(count, MODULE_COUNT), state.records.begin());
    state.recordCount = MODULE_COUNT;
    state.records[MODULE_API] = {VERSION, 0};
    ImgGetVer(&state.records[MODULE_IMG].version);
    state.records[MODULE_IMF].version = state.records[MODULE_CHR].version = ChrGetVer();
}

void start_rooms(Rooms &state, int32_t parts, bool charactersCount)
{
    state.running = true;
    state.parts = parts;
    state.warning = ImfInit() != ZOV_OK;
    ImfEL(0);
    state.warning |= ImgInit() != ZOV_OK;
    ZovTrace(TRACE_LINE, "\n\tCHR... ");
    if (ZOVERR code = ChrInit()) {
        ZovTrace(TRACE_LINE, "failed.\n");
        ZovSetError(code, 0, "");
        state.warning |= charactersCount;
    }
    if (!parts)
        return;
    ZovTrace(TRACE_LINE, "Entering OcrInit()...\n");
    if (OcrInit(ZovGetAddr, 0, parts) != ZOV_OK) {
        ZovTrace(TRACE_LINE, "OcrInit warning\n");
        state.warning = true;
    }
    OcrSetCallback(apicallback); // threads may have set theirs before the start
    remember_output_settings();
}

void stop_rooms(Rooms &state)
{
    if (abandoned_jobs()) {
        ZovTrace(TRACE_LINE, "A call is still running: the modules stay\n");
        return;
    }
    state.running = false;
    if (state.parts) {
        ZovTrace(TRACE_LINE, "OcrMgr, ");
        OcrQuit(state.parts);
    }
    ZovTrace(TRACE_LINE, "Chr, ");
    ChrQuit();
    ImgQuit();
    ImfQuit();
}

void forget_callbacks()
{
    HostCallbacks &host = host_callbacks();
    std::lock_guard lock(host.mutex);
    host.callback = nullptr;
    host.callback2 = nullptr;
    host.context2 = nullptr;
}

ZOVERR start(int32_t parts, bool whole)
{
    Rooms &state = rooms();
    const platform::Undivided starting;
    std::lock_guard lock(state.mutex);
    if (api_state().initialised) {
        ZovTrace(TRACE_LINE, "Already initialized\n");
        return ZOV_ALREADY_INIT;
    }
    if (program_ends())
        return ZOV_NOT_INIT;
    ZovTrace(TRACE_LINE, "ZOVAPIDLL Initializing!\n");
    ZovTrace(TRACE_LINE, "DevKit version=%s\n", BUILT);
    ZovSetError(ZOV_OK, 0, "");
    forget_callbacks();
    api_state().preprocessTimeOut = 180000;
    {
        const std::lock_guard scanner(scan_state().mutex);
        scan_state().settings = {};
    }
    ZovCreateLocks();
    if (const _FM_ERROR code = FMInit())
        ZovTrace(TRACE_LINE, "FMInit() error: %d\n", code);
    ZovFileLayerStart();
    if (!state.running)
        start_rooms(state, parts, !whole);
    collect_records(state);
    stop_calls_at_exit();
    api_state().initialised = true;
    if (state.warning) {
        ZovTrace(TRACE_LINE, "API init warning\n");
        return ZOV_INIT_WARNING;
    }
    ZovTrace(TRACE_LINE, "API init OK\n");
    return ZovSetError(ZOV_OK, 0, "");
}

ZOVERR stop()
{
    Rooms &state = rooms();
    std::lock_guard lock(state.mutex);
    const NoCalls alone;
    if (*api_state().busy || !alone) {
        ZovTrace(TRACE_LINE, "ApiBusy\n");
        return ZOV_BUSY;
    }
    const platform::Undivided stopping;
    if (!api_state().initialised) {
        ZovTrace(TRACE_LINE, "Already Quit\n");
        return ZOV_NOT_INIT;
    }
    if (ScanDriver::instance().is_loaded())
        ZovScanQuit();
    close_maintenance_dictionary();
    close_line_streams();
    free_document_texts();
    ZovStopPreprocessWorker();
    stop_rooms(state);
    ZovDeleteLocks();
    forget_callbacks();
    ZovFileLayerStop();
    FMQuit(); // after the module, which may have streams open
    api_state().initialised = false;
    ZovTrace(TRACE_LINE, "API quit OK\n");
    return TraceReturn(ZOV_OK);
}

} // namespace

ZOVERR ZovInit(uint32_t spare)
{
    ZovTraceSetModuleTag(OcrGetOmniFontEngineMode() == 6 ? "B_API" : "API");
    ZovTrace(TRACE_LINE, "ZovInit(unsigned long = %lu)\n", static_cast<unsigned long>(spare));
    return guarded([] { return start(ALL_PARTS, true); });
}

ZOVERR ZovInitPart(int32_t parts)
{
    ZovTraceSetModuleTag("API");
    ZovTrace(TRACE_LINE, "ZovInitPart(int = %d)\n", parts);
    if (!api_state().initialised)
        ZovSetErrorCallback(nullptr);
    return guarded([parts] { return start(parts, false); });
}

ZOVERR ZovQuit(void)
{
    ZovTrace(TRACE_LINE, "ZovQuit(void)\n");
    return guarded(stop);
}

ZOVERR ZovQuitPart(void)
{
    ZovTrace(TRACE_LINE, "ZovQuitPart(void)\n");
    return guarded(stop);
}

int32_t ZovGetVersion(void)
{
    ZovTrace(TRACE_LINE, "ZovGetVersion(void) %s %d\n", __FILE__, __LINE__);
    return VERSION;
}

const char *ZovGetIntVer(int32_t *version)
{
    ZovTrace(TRACE_LINE, "ZovGetIntVer(int *pVer = %p) %s %d\n", version, __FILE__, __LINE__);
    if (version) {
        *version = VERSION;
        ZovTrace(TRACE_LINE, "*pVer=%d\n", *version);
    }
    ZovTrace(TRACE_LINE, " - char *return=%s\n", BUILT);
    return BUILT;
}

ZOVERR ZovGetModulesInfo(ModuleInfoRecord **records, int32_t *count)
{
    ZovTrace(TRACE_LINE, "ZovGetModulesInfo\n");
    if (!records || !count)
        return ZOV_NULL_POINTER;
    Rooms &state = rooms();
    std::lock_guard lock(state.mutex);
    state.records[MODULE_SCANNER] = {ScanDriver::instance().has_scanner() ? SCANNER_VERSION : 0, 0};
    *records = state.records.data();
    *count = state.recordCount;
    return ZOV_OK;
}

ZOVERR ZovSetOcrPriority(int32_t, int32_t) { return ZOV_OK; }
