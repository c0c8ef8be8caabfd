// The scanner: start, stop and choice.
#include <algorithm>
#include <cstring>

#include "API/scan_calls.h"
#include "Ground/thread_settings.h"
#include "IMF/scanner_source.h"
#include "ocr.h"
#include "zovapi.h"

using namespace scan;

namespace {

// The driver's answers are not looked at: what it cannot do stays as it is.
void apply_settings()
{
    const ScanSettings wanted = scan_state().settings;
    ScanState &state = scan_state();
    VSCSTATUS status{};
    set_pixels(wanted.bitsPerSample);
    for (uint32_t i = 0; i < 4; ++i)
        driver().set(VSC_LEFT + i, wanted.area[i], status);
    set_paper();
    driver().set(VSC_RESOLUTION, wanted.resolution, status);
    driver().set(VSC_BRIGHTNESS, wanted.brightness, status);
    state.brightnessUnits = driver().get(VSC_BRIGHTNESS_UNITS, status);
    driver().set(VSC_CONTRAST, wanted.contrast, status);
    state.contrastUnits = driver().get(VSC_CONTRAST_UNITS, status);
    driver().set(VSC_SOURCE, VSC_FEEDER_ELSE_GLASS, status);
    store(state.settings.paperSource, int32_t(VSC_FEEDER_ELSE_GLASS));
}

void close_scanner()
{
    const ScanEntries &call = driver().entries();
    if (driver().spec != ScanDriver::NO_SPEC)
        call.VscDeleteScanSpec(driver().spec);
    call.VscDeleteScannerSpec(driver().scanner);
    call.VscQuit();
    driver().unload();
}

std::string settings_path(const char *settingsFile)
{
    char home[1004] = "";
    ZovGetHomePath(home, sizeof home);
    const std::string own = home + std::string("SCANNER.INI");
    if (!settingsFile)
        return own;
    const bool optionsOnly = settingsFile[0] == '|' && !std::strchr(settingsFile + 1, '|');
    return optionsOnly ? settingsFile + ("|" + own) : settingsFile;
}

// Once a scanner is chosen.
VSCSTATUS begin_with_scanner()
{
    ScanState &state = scan_state();
    VSCSTATUS status{};
    state.balancesBrightness = false;
    const int32_t type = driver().get(VSC_PIXELS, status) & 0xFFFF;
    if (type == VSC_GREY_4_BIT || type == VSC_GREY || type == VSC_COLOR)
        state.greyType = type;
    apply_settings();
    state.width = driver().capability(VSC_CAP_WIDTH, status);
    state.length = driver().capability(VSC_CAP_LENGTH, status);
    return driver().entries().VscCheckScannerInterface(driver().spec, nullptr, 0);
}

ZOVERR fail(VSCSTATUS status, const char *call)
{
    const ZOVERR code = driver().answer(status);
    ZovTrace(TRACE_LINE, "%s err: %x\n", call, status.r);
    return code;
}

ZOVERR start_scanner(const char *settingsFile, uint32_t window)
{
    const ScanEntries &call = driver().entries();
    const std::string path = settings_path(settingsFile);
    const std::string language = scan_state().settings.errorLanguage;
    VSCSTATUS status =
        call.VscInit(window, path.c_str(), "", language.empty() ? nullptr : language.c_str(), 0, 0, 0, 0);
    if (!succeeded(status)) {
        const ZOVERR code = fail(status, "VscInit");
        driver().unload();
        return code;
    }
    call.VscLoadScannerSpecs(path.c_str(), 1, &driver().scanner, &status);
    if (!succeeded(status)) {
        const ZOVERR code = fail(status, "VscLoadScannerSpecs");
        call.VscQuit();
        driver().unload();
        return code;
    }
    driver().spec = call.VscCreateScanSpec(driver().scanner, &status);
    if (!succeeded(status)) {
        ZovTrace(TRACE_LINE, "VscCreateScanSpec err: %x, %s\n", status.r, driver().text_of(status).c_str());
        driver().spec = ScanDriver::NO_SPEC;
        VSCSTATUS asked{};
        const bool asksUser = call.VscGetScannerInfo(driver().scanner, 0, VSC_INFO_INTERFACE, &asked) & 0x10 &&
                              !(call.VscGetScannerInfo(driver().scanner, 0, VSC_INFO_KIND, &asked) & 0xFFFF);
        if (asksUser) {
            ZovTrace(TRACE_LINE, "Basic TWAIN return OK\n");
            return success();
        }
        const ZOVERR code = driver().answer(status);
        close_scanner();
        return code;
    }
    status = begin_with_scanner();
    if (!succeeded(status)) {
        const ZOVERR code = fail(status, "VscCheckScannerInterface");
        close_scanner();
        return code;
    }
    ZovGetThreadSettings()->source = IMG_SOURCE_SCANNER;
    return success();
}

} // namespace

ZOVERR ZovScanInit(const char *settingsFile, uint32_t window)
{
    ZovTrace(TRACE_LINE, "ZovScanInit(LPCSTR = %s, HWND = %x)\n", TraceStr(settingsFile), window);
    const std::lock_guard lock(driver().mutex);
    if (driver().is_loaded())
        return TraceReturn(success());
    if (driver().load()) {
        ZovTrace(TRACE_LINE, "LoadScan error\n");
        return TraceReturn(ZOV_NOT_LOADED);
    }
    const platform::NotCancelled here;
    try {
        return TraceReturn(start_scanner(settingsFile, window));
    } catch (...) {
        int32_t detail = 0;
        char text[255] = "";
        ZovGetLastError(&detail, text, sizeof text);
        OcrReset();
        driver().unload();
        return TraceReturn(ZovSetError(ZOV_FAULT, detail, text));
    }
}

ZOVERR ZovScanQuit(void)
{
    ZovTrace(TRACE_LINE, "ZovScanQuit(void)\n");
    const std::lock_guard lock(driver().mutex);
    if (!driver().is_loaded())
        return TraceReturn(ZovSetError(ZOV_NOT_LOADED, 0, ""));
    return TraceReturn(guarded([] {
        const ScannerTurn turn;
        if (!turn)
            return driver().answer({VSC_IN_USE, 0});
        close_scanner();
        ZovGetThreadSettings()->source = IMG_SOURCE_FILE;
        return ZOV_OK;
    }));
}

ZOVERR ZovTwainSelectSource(void)
{
    ZovTrace(TRACE_LINE, "ZovTwainSelectSource(void)\n");
    const std::lock_guard lock(driver().mutex);
    if (!driver().is_loaded())
        return TraceReturn(ZovSetError(ZOV_NOT_LOADED, 0, ""));
    return TraceReturn(guarded([] {
        const ScannerTurn turn;
        if (!turn)
            return driver().answer({VSC_IN_USE, 0});
        const ScanEntries &call = driver().entries();
        if (driver().spec != ScanDriver::NO_SPEC)
            call.VscDeleteScanSpec(driver().spec);
        driver().spec = ScanDriver::NO_SPEC;
        char name[255] = "";
        VSCSTATUS status = call.VscCheckScannerInterface(driver().scanner | 0x8000, name, sizeof name);
        const char *failed = "VscCheckScannerInterface";
        if (succeeded(status)) {
            const int32_t spec = call.VscCreateScanSpec(driver().scanner, &status);
            failed = "VscCreateScanSpec";
            if (succeeded(status)) {
                driver().spec = spec;
                status = begin_with_scanner();
                failed = "VscCheckScannerInterface";
            }
        }
        const ZOVERR code = driver().answer(status);
        if (code)
            ZovTrace(TRACE_LINE, "%s error: %x, %s\n", failed, status.r, driver().text_of(status).c_str());
        return code;
    }));
}

ZOVERR ZovSetScanErrMsgLang(const char *language)
{
    ZovTrace(TRACE_LINE, "ZovSetScanErrMsgLang(LPCSTR = %s)\n", TraceStr(language));
    if (!language)
        return TraceReturn(ZovSetError(ZOV_PARAMETER, 0, ""));
    return TraceReturn(guarded([&] {
        store(scan_state().settings.errorLanguage, std::string(language).substr(0, 31));
        return ZOV_OK;
    }));
}

ZOVERR ZovSetScanDefaults(void)
{
    ZovTrace(TRACE_LINE, "ZovSetScanDefaults(void)\n");
    {
        const std::lock_guard lock(scan_state().mutex);
        ScanSettings &settings = scan_state().settings;
        ScanSettings defaults;
        defaults.area[2] = defaults.paper[0] = settings.area[2];
        defaults.area[3] = defaults.paper[1] = settings.area[3];
        defaults.errorLanguage = settings.errorLanguage;
        settings = defaults;
    }
    return driven([] {
        uint16_t width = 0, length = 0;
        driver().entries().VscGetStandardPaperSize(VSC_A4, 0, &width, &length);
        {
            const std::lock_guard lock(scan_state().mutex);
            ScanSettings &settings = scan_state().settings;
            settings.area[2] = settings.paper[0] = width;
            settings.area[3] = settings.paper[1] = length;
        }
        apply_settings();
        return VSCSTATUS{VSC_OK, 0};
    });
}

ZOVERR ZovScanCheckScannerReady(void)
{
    ZovTrace(TRACE_LINE, "ZovScanCheckScannerReady(void)\n");
    return driven([] {
        const VSCSTATUS status = driver().entries().VscCheckScannerReady(VSC_CURRENT);
        if (!succeeded(status))
            ZovTrace(TRACE_LINE, "serr.r=%d\n", status.r);
        return status;
    });
}
