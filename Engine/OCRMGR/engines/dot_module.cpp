// Who reads the print of 9-pin printers:
//
//   fast       the page engine, or the dot engine where that one is missing
//   balanced   the dot engine when the print suits it, else the page engine
//   accurate   a vote: of the dot engine and the page engine when the print suits the first, else of the page engine and
//              the omnifont engine
//
// Where the page engine finds nothing, as in languages that it does not know, the dot engine's letters stand.
#include <set>

#include "OCRMGR/engines/engines.h"
#include "OCRMGR/engines/vote_routes.h"
#include "OCRMGR/engines/zone_roles.h"
#include "OCRMGR/reading/letter_set.h"
#include "OCRMGR/reading/page_job.h"
#include "Vote/voting.h"
#include "chr.h"

namespace {

using Letters = std::vector<LETTER>;

constexpr uint8_t GOOD = 1;
constexpr ZOVERR NO_NEEDLES = ZOV_ALREADY_OPEN; // of the page engine, which then needs a new start

ZOVERR read_as_machine_print(CImage &image, STATISTIC *statistics, Letters &letters)
{
    OTovan &engine = page_module();
    if (!is_loaded(MODULE_PAGE_ENGINE))
        return ZOV_NOT_LOADED;
    const ModuleUse use(engine);
    if (use.code != ZOV_OK)
        return use.code;
    ZoneRoles roles(image);
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        image.Zone(i).rm = image.Zone(i).rm == RM_DOT ? RM_MTX : RM_NONE;
    LetterSet set(letters);
    const ZOVERR code = engine.recognize(image.Handle(), statistics, OcrProgress, GCollectLettersDot, true);
    if (PageJob *page = page_in_work())
        page->reloadPageEngine = code == NO_NEEDLES;
    if (code == NO_NEEDLES)
        letters.clear();
    return code;
}

// The omnifont engine knows no such print: to it the zones are common ones. What it delivers counts, however it ends.
void read_as_common_print(CImage &image, STATISTIC *statistics, Letters &letters)
{
    OCore &core = core_module();
    const ModuleUse use(core);
    if (use.code != ZOV_OK)
        return;
    ZoneRoles roles(image);
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        CZone &zone = image.Zone(i);
        zone.rm = zone.rm == RM_DOT ? RM_KEL : RM_NONE;
        zone.fm = FM_OMNIFONT;
    }
    LetterSet set(letters);
    core.SetCallbackContext(OcrProgress);
    core.Recognize(image.Handle(), statistics, GCollectLettersDot);
}

} // namespace

ODot::ODot() : PartnerModule({"Dot.so", MODULE_DOT, RM_DOT, {FM_DOT9}, false}) {}

ZOVERR ODot::bind()
{
    if (const ZOVERR code = entries_.bind(handle_))
        return code;
    setCallback_ = entries_.DotSetCallback;
    recognize_ = entries_.DotRecognize;
    return ZOV_OK;
}

ZOVERR ODot::start(int32_t &version)
{
    const ZOVERR code = entries_.DotInit();
    if (code == ZOV_OK)
        version = entries_.DotGetVer();
    return code;
}

void ODot::quit() { entries_.DotQuit(); }

// One call for each character filter. A failure ends them; what was read until then stays.
ZOVERR ODot::read_dots(CImage &image, STATISTIC *statistics, Letters &letters)
{
    ZoneRoles roles(image);
    std::set<int32_t> filters;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (const CZone &zone = image.Zone(i); zone.rm == RM_DOT && zone.fm == FM_DOT9)
            filters.insert(zone.filter);
    LetterSet set(letters);
    ZOVERR code = ZOV_OK;
    for (int32_t filter : filters) {
        for (int32_t i = 0; i < image.ZoneCount(); ++i)
            if (CZone &zone = image.Zone(i); zone.rm != RM_DOT || zone.filter != filter) {
                zone.fm = FM_NONE;
                zone.type = ZONE_IGNORED;
            }
        ChrSetEnachrs(uint32_t(filter));
        entries_.DotSetHCHK(manager().check);
        code = OModule::Recognize(image.Handle(), statistics, GCollectLettersDot);
        uint8_t quality = 0;
        if (loaded_ && entries_.DotGetRecQuality(&quality) == ZOV_OK)
            quality_ = quality;
        roles.restore();
        if (code != ZOV_OK) {
            ZovTrace(TRACE_LINE, "Dot recognition error: %x\n", code);
            return code;
        }
    }
    return code;
}

ZOVERR ODot::Recognize(HIMG handle, STATISTIC *statistics, ENGINE_LETTER_FN collect)
{
    if (!loaded_)
        return last_error();
    CImage *image = CImage::CheckHandle(handle);
    if (!image)
        return ZOV_IMG_HANDLE;
    const uint32_t wanted = manager().tradeoff;
    quality_ = 0;
    Letters dots, shapes, common;
    STATISTIC readings{}; // two engines may read the same letters, which count once
    const auto deliver = [&](const Letters &letters, ZOVERR code) {
        statistics->recognitionTime += readings.recognitionTime;
        for (const LETTER &letter : letters) {
            if (const ZOVERR full = collect(&letter))
                return full;
            ++statistics->letters;
            statistics->suspects += (letter.doubt & LETTER_DOUBT_MASK) >= LETTER_DOUBT_SUSPECT;
            statistics->rejects += letter.code == CHR_REJECTED;
        }
        return code;
    };
    if (wanted != TRADEOFF_FAST || !is_loaded(MODULE_PAGE_ENGINE)) {
        const ZOVERR code = read_dots(*image, &readings, dots);
        if (code == ZOV_STOPPED || wanted == TRADEOFF_FAST || (wanted == TRADEOFF_BALANCED && quality_ == GOOD))
            return deliver(dots, code);
    }
    const ZOVERR code = read_as_machine_print(*image, &readings, shapes);
    if (code == ZOV_OK && shapes.empty()) {
        const ZOVERR own = dots.empty() ? read_dots(*image, &readings, dots) : ZOV_OK;
        return deliver(dots, own);
    }
    if (code == ZOV_STOPPED || wanted == TRADEOFF_FAST || wanted == TRADEOFF_BALANCED)
        return deliver(shapes, code);
    if (quality_ == GOOD) {
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "_VotePlusA with Dot9 and Tovan...");
        return deliver(vote_on_page(*image, {&dots, &shapes}), ZOV_OK);
    }
    if (!is_loaded(MODULE_CORE))
        return deliver(shapes, code);
    read_as_common_print(*image, &readings, common);
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "_VotePlusA with Tovan and Corvina...");
    return deliver(vote_on_page(*image, {&shapes, &common}), ZOV_OK);
}

ZOVERR OcrGetDot9Qty(uint8_t *quality)
{
    if (quality)
        *quality = dot_module().quality();
    return ZOV_OK;
}
