// Finding the zones of a page, in a worker of its own. The locator works on a copy; its zones reach the image when it
// is done.
#include <algorithm>
#include <memory>
#include <optional>

#include "Ground/guard.h"
#include "Ground/job_worker.h"
#include "Ground/page_statistics.h"
#include "IMG/job_copy.h"
#include "IMG/page_memory.h"
#include "IMG/registry.h"
#include "IMG/resolution.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/reading/early_reading.h"
#include "OCRMGR/zones/text_in_zones.h"
#include "OCRMGR/zones/zones.h"
#include "decomp.h"
#include "imgapi.h"
#include "rects.h"

namespace {

constexpr int32_t UNNUMBERED = 99; // and above: the locator knew no place for the zone

JobWorker &worker()
{
    static JobWorker &location = *new JobWorker; // a call may outlast what exit() destroys
    return location;
}

ZOVERR locate_with(ZOVERR (*locator)(HIMG, int32_t, const RECT *), ZONE_ORIGIN origin, CImage &image, const RECT *area)
{
    ODecomp &decomp = decomp_module();
    const ModuleUse use(decomp);
    if (use.code != ZOV_OK)
        return use.code;
    DecompSetCallback(ZoneProgress);
    const ZOVERR code = locator(image.Handle(), static_cast<int32_t>(decomp.singleColumn), area);
    manager().zoneOrigin = origin;
    return code;
}

ZOVERR locate_with_engine(CImage &image, const RECT *area)
{
    OPirra &engine = zoning_module();
    image.FreeZoneBuffer();
    ZovTrace(TRACE_LINE, "LocatePirraZones...\n");
    const ZOVERR code = engine.entries.LocatePirraZones(
        image.Handle(), 0, 0, 0, area, decomp_module().singleColumn ? PIRRA_ONE_COLUMN : PIRRA_COLUMNS, ZoneProgress);
    manager().zoneOrigin = ORIGIN_ENGINE;
    DecompRendRayZones(image.Handle());
    return code;
}

ZOVERR locate_with_layout(CImage &image, const RECT *area)
{
    return locate_with(DecompLocate, ORIGIN_DECOMP, image, area);
}

ZOVERR locate(CImage &image, const RECT *area)
{
    enum : uint32_t { CHOOSE = 0, LAYOUT = 1, WITH_ENGINE = 2, FAST = 3 };
    const auto first_that_works = [&](auto first, auto second) {
        const ZOVERR code = guarded([&] { return first(image, area); });
        return code == ZOV_OK || code == ZOV_STOPPED ? code : second(image, area);
    };
    uint32_t method = manager().decompMethod;
    if (!zoning_module().loaded() && method != FAST) // a settings file may name it, also where there is none
        method = LAYOUT;
    switch (method) {
    case CHOOSE:
        return manager().tradeoff == TRADEOFF_ACCURATE ? first_that_works(locate_with_engine, locate_with_layout)
                                                       : first_that_works(locate_with_layout, locate_with_engine);
    case WITH_ENGINE: return locate_with_engine(image, area);
    case FAST: return locate_with(DecompLocateFast, ORIGIN_FAST, image, area);
    default: return locate_with_layout(image, area);
    }
}

ZOVERR locate_asian(CImage &image, const RECT *area)
{
    if (!OcrRmAvailable(RM_ASN))
        return ZOV_MODULE_NOT_FOUND;
    const ZOVERR code = asian_module().LocateZones(image.Handle(), area);
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        image.SetZoneRM(i, RM_ASN);
        image.SetZoneFM(i, FM_ASIAN);
    }
    return code;
}

void number_zones(CImage &image)
{
    int32_t last = 0;
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        if (image.Zone(i).seq >= UNNUMBERED)
            image.SetZoneSeq(i, last + 1);
        last = image.Zone(i).seq;
    }
}

ZOVERR locate_zones(CImage &image, const RECT *area)
{
    if (image.ZoneCount() > 0)
        image.FreeZoneBuffer();
    if (ZOVERR code = manager().engineMode == MODE_ASIAN ? locate_asian(image, area) : locate(image, area))
        return code;
    number_zones(image);
    return image.ZoneCount() > 0 ? ZOV_OK : ZOV_OCR_NO_ZONES;
}

ZOVERR locate_in_worker(CImage &image, const RECT *area)
{
    const std::optional<RECT> wanted = area ? std::optional(*area) : std::nullopt; // the caller's may go
    return run_on_copy(
        worker(), manager().timeOut, image, PageUse::READS,
        [wanted](CImage &page) {
            PROGRESSMONITOR begins{3, 0, 0, 0, 0, nullptr}; // the layout reports once it has a black-and-white image
            const ZOVERR stopped = ZoneProgress(&begins);
            return stopped != ZOV_OK ? stopped : locate_zones(page, wanted ? &*wanted : nullptr);
        },
        [&image](const std::shared_ptr<CImage> &copy) {
            take_back_twin(image, *copy);
            return OcrEditZones(image, [&] {
                take_back_zones(image, *copy);
                PageMemory::of(image).keep_zones_found(image);
                return ZOV_OK;
            });
        });
}

bool has_text(const CImage &image, const RECT &place)
{
    int32_t count = 0;
    const LETTER *const letters = image.GetText(&count);
    return letters && std::any_of(letters, letters + count, [&](const LETTER &letter) {
               const int32_t x = letter.left + letter.width / 2, y = letter.top + letter.height / 2;
               return Contains(place, {x, y, x, y});
           });
}

} // namespace

ZOVERR ZoneLocate(HIMG handle, const RECT *area)
{
    ZovTrace(TRACE_LINE, "OcrLocateZones\n");
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image)
        return record(turn.refusal(ZOV_IMG_NONE));
    if (!has_usable_resolution(*image))
        return record(ZOV_IMG_RESOLUTION);
    const PhaseClock clock(host_times().zones);
    const WorkBeside dictionaries = spell_module().load_ahead(*image);
    ZOVERR code = guarded([&] { return locate_in_worker(*image, area); });
    if (code == ZOV_TIMEOUT && zoning_module().loaded() && abandoned_jobs() == 0) {
        zoning_module().entries.LocateZonesReset();
        zoning_module().ForceRelease();
        zoning_module().Use();
    }
    clock.store(&STATISTIC::zoneTime);
    if (code == ZOV_OK)
        guarded([image] {
            read_ahead(*image);
            return ZOV_OK;
        });
    ZovTrace(TRACE_LINE, "OcrLocateZones End: %d, %x\n", image->ZoneCount(), code);
    return record(code);
}

ZOVERR ZoneLocateTable(HIMG handle, int32_t zone, int32_t force)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image)
        return record(turn.refusal(ZOV_IMG_NONE));
    if (image->ZoneCount() == 0)
        return ZOV_OK;
    const ModuleUse decomp(decomp_module());
    if (decomp.code != ZOV_OK)
        return record(decomp.code);
    DecompSetCallback(ZoneProgress);
    if (zone < 0 || zone >= image->ZoneCount())
        return record(DecompLocateTable(handle, zone, force));
    return record(OcrEditZones(*image, [&] {
        const char type = image->Zone(zone).type;
        const ZOVERR code = DecompLocateTable(handle, zone, force);
        if (is_picture(image->Zone(zone)) && has_text(*image, image->Zone(zone).rect)) // what was read is none
            image->SetZoneType(zone, type);
        return code;
    }));
}

ZOVERR ZoneProgress(PROGRESSMONITOR *report)
{
    LPCALLBACKFN callback = manager().callback;
    if (!callback)
        return stop_requested() ? ZOV_STOPPED : ZOV_OK;
    return report_to_host(callback, report);
}

void ZoneThreadQuit(void)
{
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "ZoneThreadQuit\n");
    worker().stop();
    stop_reading_ahead();
}
