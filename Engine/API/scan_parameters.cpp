// The scanner's settings, and what it can do. Each setting goes to the driver, and what the driver made of it is read back
// and kept. The functions are meant for one thread at a time.
#include <algorithm>
#include <bit>
#include <initializer_list>

#include "API/scan_calls.h"
#include "Ground/thread_settings.h"
#include "zovapi.h"

using namespace scan;

namespace {

// ---- one parameter each ----

struct ReadBack {
    uint32_t parameter;
    int32_t &field;
};
enum class Decides { THE_SET, READING_BACK };

ZOVERR set_parameter(uint32_t parameter, int32_t value, std::initializer_list<ReadBack> fields, Decides decides)
{
    return driven([&] {
        VSCSTATUS set{}, read{};
        driver().set(parameter, value, set);
        for (const ReadBack &back : fields)
            if (const int32_t taken = driver().get(back.parameter, read); succeeded(read))
                store(back.field, taken);
        return decides == Decides::THE_SET ? set : read;
    });
}

template <class Value>
ZOVERR get_capability(uint32_t id, Value *room, uint32_t mask = UINT32_MAX, Value otherwise = 0)
{
    if (!room)
        return TraceReturn(ZOV_NULL_POINTER);
    return driven([&] {
        VSCSTATUS status{};
        const auto found = Value(uint32_t(driver().capability(id, status)) & mask);
        *room = succeeded(status) ? found : otherwise;
        return status;
    });
}

ZOVERR get_text(uint32_t id, char *buffer, size_t size)
{
    if (!buffer || !size)
        return TraceReturn(ZOV_NULL_POINTER);
    return driven([&] {
        VSCSTATUS status{};
        *buffer = '\0';
        driver().entries().VscGetScannerInfoString(VSC_CURRENT, 0, id, buffer, uint16_t(std::min(size, size_t(0xFFFF))),
                                                   &status);
        return status;
    });
}

VSCSTATUS read_scanner_size()
{
    ScanState &state = scan_state();
    VSCSTATUS status{};
    for (const uint32_t choice : {VSC_CAP_WIDTH, VSC_CAP_WIDTH2, VSC_CAP_WIDTH3}) {
        state.width = driver().capability(choice, status);
        state.length = driver().capability(choice + 1, status);
        if (state.width || state.length)
            break;
    }
    return status;
}

} // namespace

// Colour in the first variant that the scanner offers. What it takes instead of the type wished for is kept; black and
// white is left when that is nothing we know.
VSCSTATUS scan::set_pixels(int32_t type)
{
    VSCSTATUS status{};
    int32_t variant = 0;
    if (type == VSC_COLOR) {
        const int32_t offered = driver().capability(VSC_CAP_PIXELS, status);
        variant = offered & VSC_COLOR_PIXELS ? VSC_COLOR_PIXELS
                  : offered & VSC_COLOR_ROWS ? VSC_COLOR_ROWS
                                             : offered & VSC_COLOR_PLANES;
    }
    driver().set(VSC_PIXELS, type | variant, status);
    driver().set(VSC_PIXELS_COMPANION, type == VSC_COLOR ? 21 : type == VSC_BLACK_WHITE ? 6 : 5, status);
    int32_t taken = driver().get(VSC_PIXELS, status) & 0xFFFF;
    if (taken == (VSC_COLOR | variant)) {
        taken = VSC_COLOR;
    } else if (taken != VSC_GREY && taken != VSC_GREY_4_BIT) {
        driver().set(VSC_PIXELS, VSC_BLACK_WHITE, status);
        driver().set(VSC_PIXELS_COMPANION, succeeded(status) ? 6 : 5, status);
        taken = VSC_BLACK_WHITE;
    }
    store(scan_state().settings.bitsPerSample, taken);
    return status;
}

// Without a paper size of its own the paper is as large as the area with its margins.
VSCSTATUS scan::set_paper()
{
    const ScanSettings wanted = scan_state().settings;
    const bool isSet = wanted.paper[0] != -1 && wanted.paper[1] != -1;
    VSCSTATUS status{};
    driver().set(VSC_PAPER_WIDTH, isSet ? wanted.paper[0] : wanted.area[0] + wanted.area[2], status);
    driver().set(VSC_PAPER_LENGTH, isSet ? wanted.paper[1] : wanted.area[1] + wanted.area[3], status);
    for (const int i : {0, 1})
        if (const int32_t taken = driver().get(VSC_PAPER_WIDTH + uint32_t(i), status); succeeded(status))
            store(scan_state().settings.paper[i], taken);
    return status;
}

ZOVERR ZovResetScanner(void)
{
    ZovTrace(TRACE_LINE, "ZovResetScanner(void)\n");
    return set_parameter(VSC_RESET, 0, {}, Decides::THE_SET);
}

// ---- pixels, paper, area ----

ZOVERR ZovSetScanBitsPerSample(int32_t type)
{
    ZovTrace(TRACE_LINE, "ZovSetScanBitsPerSample(int = %d)\n", type);
    if (type == VSC_BLACK_WHITE || type == VSC_GREY_4_BIT || type == VSC_GREY || type == VSC_COLOR)
        return driven([&] { return set_pixels(type); });
    if (!driver().is_loaded())
        return TraceReturn(ZovSetError(ZOV_NOT_LOADED, 0, ""));
    store(scan_state().settings.bitsPerSample, int32_t(VSC_BLACK_WHITE));
    return TraceReturn(ZovSetError(ZOV_SCANNER, ZOV_PARAMETER, ""));
}

ZOVERR ZovGetScanBitsPerSample(int32_t *type)
{
    ZovTrace(TRACE_LINE, "ZovGetScanBitsPerSample(int * = %p)\n", type);
    if (driver().is_loaded()) {
        VSCSTATUS status{};
        const int32_t taken = driver().get(VSC_PIXELS, status);
        if (taken == VSC_BLACK_WHITE || taken == VSC_GREY_4_BIT || taken == VSC_GREY)
            store(scan_state().settings.bitsPerSample, taken);
        else if (taken == (VSC_COLOR | VSC_COLOR_PIXELS))
            store(scan_state().settings.bitsPerSample, int32_t(VSC_COLOR));
    }
    return answer_setting(type, scan_state().settings.bitsPerSample);
}

ZOVERR ZovGetScanBitsPerSampleCapa(int32_t *types)
{
    ZovTrace(TRACE_LINE, "ZovGetScanBitsPerSampleCapa(int * = %p)\n", types);
    return get_capability(VSC_CAP_PIXELS, types, VSC_COLOR | VSC_GREY | VSC_GREY_4_BIT | VSC_BLACK_WHITE, 1);
}

ZOVERR ZovSetScanPaperSize(const SIZE *size)
{
    ZovTrace(TRACE_LINE, "ZovSetScanPaperSize(LPSIZE = %s)\n", TraceSize(size));
    if (!size)
        return TraceReturn(ZOV_NULL_POINTER);
    return driven([&] {
        store(scan_state().settings.paper[0], size->cx);
        store(scan_state().settings.paper[1], size->cy);
        return set_paper();
    });
}

ZOVERR ZovGetScanPaperSize(SIZE *size)
{
    ZovTrace(TRACE_LINE, "ZovGetScanPaperSize(LPSIZE = %p)\n", size);
    const ScanSettings &settings = scan_state().settings;
    return answer_setting(size, SIZE{settings.paper[0], settings.paper[1]});
}

ZOVERR ZovSetScanArea(const RECT *area)
{
    ZovTrace(TRACE_LINE, "ZovSetScanArea(LPRECT = %s)\n", TraceRect(area));
    if (!area)
        return TraceReturn(ZOV_NULL_POINTER);
    return driven([&] {
        const int32_t edges[] = {area->left, area->top, area->right, area->bottom};
        VSCSTATUS status{VSC_OK, 0};
        for (uint32_t i = 0; i < 4 && succeeded(status); ++i)
            driver().set(VSC_LEFT + i, edges[i], status);
        for (uint32_t i = 0; i < 4; ++i) {
            const int32_t taken = driver().get(VSC_LEFT + i, status);
            store(scan_state().settings.area[i], succeeded(status) ? taken : edges[i]);
        }
        return status;
    });
}

ZOVERR ZovGetScanArea(RECT *area)
{
    ZovTrace(TRACE_LINE, "ZovGetScanArea(LPRECT = %p)\n", area);
    const int32_t *const edges = scan_state().settings.area;
    return answer_setting(area, RECT{edges[0], edges[1], edges[2], edges[3]});
}

ZOVERR ZovGetScannerSize(SIZE *size)
{
    ZovTrace(TRACE_LINE, "ZovGetScannerSize(LPSIZE = %p)\n", size);
    if (!size)
        return TraceReturn(ZOV_NULL_POINTER);
    return driven([&] {
        const VSCSTATUS status = read_scanner_size();
        *size = {scan_state().width, scan_state().length};
        return status;
    });
}

ZOVERR ZovGetScanStandardPaperSize(int32_t paper, uint16_t *width, uint16_t *length)
{
    ZovTrace(TRACE_LINE, "ZovGetScanStandardPaperSize(VSCPP = %d, WORD * = %p, WORD * = %p)\n", paper, width, length);
    if (!width || !length)
        return TraceReturn(ZOV_NULL_POINTER);
    return driven([&] {
        driver().entries().VscGetStandardPaperSize(VSCPP(paper), 0, width, length);
        return VSCSTATUS{VSC_OK, 0};
    });
}

// ---- resolution ----

ZOVERR ZovGetScanResolutionCapa(uint16_t *resolutions)
{
    ZovTrace(TRACE_LINE, "ZovGetScanResolutionCapa(WORD * = %p)\n", resolutions);
    if (!resolutions)
        return TraceReturn(ZOV_NULL_POINTER);
    return driven([&] {
        VSCSTATUS status{};
        auto offered = uint32_t(driver().capability(VSC_CAP_RESOLUTIONS, status)) & 0xFFFF;
        const uint32_t largest = uint32_t(driver().capability(VSC_CAP_LARGEST_RESOLUTION, status)) & 0xFFFF;
        if (succeeded(status) && largest)
            offered &= (std::bit_floor(largest) << 1) - 1;
        *resolutions = uint16_t(offered);
        return status;
    });
}

ZOVERR ZovSetScanResolution(int32_t resolution)
{
    ZovTrace(TRACE_LINE, "ZovSetScanResolution(int = %d)\n", resolution);
    return set_parameter(VSC_RESOLUTION, resolution, {{VSC_RESOLUTION, scan_state().settings.resolution}},
                         Decides::READING_BACK);
}

ZOVERR ZovGetScanResolution(int32_t *resolution)
{
    ZovTrace(TRACE_LINE, "ZovGetScanResolution(int * = %p)\n", resolution);
    return answer_setting(resolution, scan_state().settings.resolution);
}

// ---- brightness and contrast ----

namespace {

// A scanner that cannot balance its brightness gets a middle one, and the page is balanced here.
VSCSTATUS set_brightness(uint32_t parameter, int32_t value, int32_t middle)
{
    ScanState &state = scan_state();
    VSCSTATUS set{}, read{};
    const auto read_back = [&] {
        if (const int32_t taken = driver().get(VSC_BRIGHTNESS, read); succeeded(read))
            store(state.settings.brightness, taken);
        if (const int32_t taken = driver().get(VSC_BRIGHTNESS_UNITS, read); succeeded(read))
            state.brightnessUnits = taken;
    };
    driver().set(parameter, value == ScanSettings::AUTOMATIC ? 0xFFFF : value, set);
    read_back();
    if (!succeeded(read) && value == ScanSettings::AUTOMATIC && state.greyType) {
        state.balancesBrightness = true;
        VSCSTATUS again{};
        driver().set(parameter, middle, again);
        read_back();
    }
    return set;
}

} // namespace

ZOVERR ZovSetScanBrightness(int32_t percent)
{
    ZovTrace(TRACE_LINE, "ZovSetScanBrightness(int = %d)\n", percent);
    if (percent != ScanSettings::AUTOMATIC)
        percent = std::clamp(percent, 0, 100);
    return driven([&] { return set_brightness(VSC_BRIGHTNESS, percent, 50); });
}

ZOVERR ZovGetScanBrightness(int32_t *percent)
{
    ZovTrace(TRACE_LINE, "ZovGetScanBrightness(int * = %p)\n", percent);
    const ScanState &state = scan_state();
    return answer_setting(percent, state.balancesBrightness ? ScanSettings::AUTOMATIC : state.settings.brightness);
}

ZOVERR ZovSetScanBrightness2(int32_t units)
{
    ZovTrace(TRACE_LINE, "ZovSetScanBrightness2(int = %d)\n", units);
    return driven([&] {
        VSCSTATUS status{};
        return set_brightness(VSC_BRIGHTNESS_UNITS, units, driver().capability(VSC_CAP_BRIGHTNESS_UNITS, status) / 2);
    });
}

ZOVERR ZovGetScanBrightness2(int32_t *units)
{
    ZovTrace(TRACE_LINE, "ZovGetScanBrightness2(int * = %p)\n", units);
    return answer_setting(units, scan_state().brightnessUnits);
}

ZOVERR ZovGetScanBrightnessMax(int32_t *units)
{
    ZovTrace(TRACE_LINE, "ZovGetScanBrightnessMax(int * = %p)\n", units);
    return get_capability(VSC_CAP_BRIGHTNESS_UNITS, units);
}

ZOVERR ZovGetScanAutoBrightnessCapa(int32_t *possible)
{
    ZovTrace(TRACE_LINE, "ZovGetScanAutoBrightnessCapa(int * = %p)\n", possible);
    if (scan_state().greyType)
        return answer_setting(possible, 1);
    const ZOVERR code = get_capability(VSC_CAP_ADJUSTMENTS, possible, 0x8);
    if (possible)
        *possible = *possible == 0x8;
    return code;
}

ZOVERR ZovSetScanContrast(int32_t percent)
{
    ZovTrace(TRACE_LINE, "ZovSetScanContrast(int = %d)\n", percent);
    ScanState &state = scan_state();
    return set_parameter(VSC_CONTRAST, std::clamp(percent, 0, 100),
                         {{VSC_CONTRAST, state.settings.contrast}, {VSC_CONTRAST_UNITS, state.contrastUnits}},
                         Decides::THE_SET);
}

ZOVERR ZovGetScanContrast(int32_t *percent)
{
    ZovTrace(TRACE_LINE, "ZovGetScanContrast(int * = %p)\n", percent);
    return answer_setting(percent, scan_state().settings.contrast);
}

ZOVERR ZovSetScanContrast2(int32_t units)
{
    ZovTrace(TRACE_LINE, "ZovSetScanContrast2(int = %d)\n", units);
    ScanState &state = scan_state();
    return set_parameter(VSC_CONTRAST_UNITS, units,
                         {{VSC_CONTRAST_UNITS, state.contrastUnits}, {VSC_CONTRAST, state.settings.contrast}},
                         Decides::THE_SET);
}

ZOVERR ZovGetScanContrast2(int32_t *units)
{
    ZovTrace(TRACE_LINE, "ZovGetScanContrast2(int * = %p)\n", units);
    return answer_setting(units, scan_state().contrastUnits);
}

ZOVERR ZovGetScanContrastMax(int32_t *units)
{
    ZovTrace(TRACE_LINE, "ZovGetScanContrastMax(int * = %p)\n", units);
    return get_capability(VSC_CAP_CONTRAST_UNITS, units);
}

ZOVERR ZovGetScanAdjustCapa(uint16_t *adjustments)
{
    ZovTrace(TRACE_LINE, "ZovGetScanAdjustCapa(WORD * = %p)\n", adjustments);
    return get_capability(VSC_CAP_ADJUSTMENTS, adjustments);
}

// ---- paper source, duplex, feeder ----

ZOVERR ZovSetScanPaperSource(int32_t source)
{
    ZovTrace(TRACE_LINE, "ZovSetScanPaperSource(int = %d)\n", source);
    if (driver().is_loaded())
        store(scan_state().settings.paperSource, source);
    return set_parameter(VSC_SOURCE, source, {}, Decides::THE_SET);
}

ZOVERR ZovGetScanPaperSource(int32_t *source)
{
    ZovTrace(TRACE_LINE, "ZovGetScanPaperSource(int * = %p)\n", source);
    return answer_setting(source, scan_state().settings.paperSource);
}

ZOVERR ZovGetScanPaperSourceCapa(int32_t *sources)
{
    ZovTrace(TRACE_LINE, "ZovGetScanPaperSourceCapa(int * = %p)\n", sources);
    return get_capability(VSC_CAP_SOURCES, sources);
}

// A scanner that cannot tell is no failure.
ZOVERR ZovGetScanADF(int32_t *feeder)
{
    ZovTrace(TRACE_LINE, "ZovGetScanADF(int * = %p)\n", feeder);
    if (!feeder)
        return TraceReturn(ZOV_NULL_POINTER);
    return driven([&] {
        *feeder = VSC_FEEDER_EMPTY;
        VSCSTATUS status = driver().entries().VscCheckScannerReady(VSC_CURRENT);
        if (!succeeded(status))
            return status;
        const int32_t state = driver().get(VSC_FEEDER, status);
        if (status.r == VSC_FEEDER_UNKNOWN) {
            *feeder = VSC_FEEDER_NOT_KNOWN;
            return VSCSTATUS{VSC_OK, 0};
        }
        if (succeeded(status))
            *feeder = state;
        return status;
    });
}

ZOVERR ZovGetScanDuplexCapa(int32_t *sides)
{
    ZovTrace(TRACE_LINE, "ZovGetScanDuplexCapa(int * = %p)\n", sides);
    return get_capability(VSC_CAP_DUPLEX, sides);
}

ZOVERR ZovSetScanDuplex(int32_t sides)
{
    ZovTrace(TRACE_LINE, "ZovSetScanDuplex(int = %d)\n", sides);
    return set_parameter(VSC_DUPLEX, sides, {{VSC_DUPLEX, scan_state().settings.duplex}}, Decides::THE_SET);
}

ZOVERR ZovGetScanDuplex(int32_t *sides)
{
    ZovTrace(TRACE_LINE, "ZovGetScanDuplex(int * = %p)\n", sides);
    return answer_setting(sides, scan_state().settings.duplex);
}

// ---- the rest ----

ZOVERR ZovGetScanDropoutCapa(int32_t *colors)
{
    ZovTrace(TRACE_LINE, "ZovGetScanDropoutCapa(int * = %p)\n", colors);
    return get_capability(VSC_CAP_DROP_OUT, colors);
}

ZOVERR ZovSetScanDropout(int32_t color)
{
    ZovTrace(TRACE_LINE, "ZovSetScanDropout(int = %d)\n", color);
    return set_parameter(VSC_DROP_OUT, color, {{VSC_DROP_OUT, scan_state().settings.dropOutColor}},
                         Decides::READING_BACK);
}

ZOVERR ZovGetScanDropout(int32_t *color)
{
    ZovTrace(TRACE_LINE, "ZovGetScanDropout(int * = %p)\n", color);
    return answer_setting(color, scan_state().settings.dropOutColor);
}

ZOVERR ZovSetScanStartMode(uint16_t mode)
{
    ZovTrace(TRACE_LINE, "ZovSetScanStartMode(WORD = %d)\n", mode);
    return set_parameter(VSC_START, mode, {}, Decides::THE_SET);
}

ZOVERR ZovGetScanStartMode(uint16_t *mode)
{
    if (!mode)
        return ZOV_PARAMETER;
    ZovTrace(TRACE_LINE, "ZovGetScanStartMode(WORD * = %p)\n", mode);
    return driven([&] {
        VSCSTATUS status{};
        *mode = uint16_t(driver().get(VSC_START, status));
        return status;
    });
}

ZOVERR ZovGetScannerModel(char *buffer, size_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetScannerModel(LPSTR = %p, size_t = %zu)\n", buffer, size);
    return get_text(VSC_INFO_MODEL, buffer, size);
}

ZOVERR ZovGetScannerManufacturer(char *buffer, size_t size)
{
    ZovTrace(TRACE_LINE, "ZovGetScannerManufacturer(LPSTR = %p, size_t = %zu)\n", buffer, size);
    return get_text(VSC_INFO_MANUFACTURER, buffer, size);
}

// ---- pages whose brightness is balanced here ----

ZOVERR with_balanced_brightness(ZOVERR (*load)(HIMG *), HIMG *image)
{
    const ScanState &state = scan_state();
    ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    if (settings.source != IMG_SOURCE_SCANNER || !state.balancesBrightness ||
        state.settings.bitsPerSample != VSC_BLACK_WHITE)
        return load(image);
    const auto conversion = settings.conversion;
    const auto enhancement = settings.resolutionEnhancement;
    int32_t brightness = 50;
    ZovGetScanBrightness(&brightness);
    ZovSetScanBrightness(50);
    ZovSetScanBitsPerSample(state.greyType);
    settings.conversion = IMG_CONV_AUTO;
    settings.resolutionEnhancement = IMG_RESENH_AUTO;
    const ZOVERR code = load(image);
    ZovSetScanBitsPerSample(VSC_BLACK_WHITE);
    settings.conversion = conversion;
    ZovSetScanBrightness(brightness);
    settings.resolutionEnhancement = enhancement;
    return code;
}
