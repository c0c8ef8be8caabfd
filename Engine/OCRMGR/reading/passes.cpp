// The recognition of a page, in the worker.
//
// A job owns all that it touches: a copy of the image with its zones, the settings, the letters. So a caller whose
// patience ran out can free the image while an engine still hangs. What the engines before that one had read stays.
#include <functional>
#include <memory>
#include <mutex>
#include <utility>

#include "Ground/guard.h"
#include "Ground/job_worker.h"
#include "IMG/job_copy.h"
#include "IMG/registry.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/engines/plug_ins.h"
#include "OCRMGR/engines/vote_routes.h"
#include "OCRMGR/engines/zone_roles.h"
#include "OCRMGR/reading/page_job.h"
#include "OCRMGR/zones/zones.h"
#include "Platform/locks.h"

namespace {

JobWorker &worker()
{
    static JobWorker &recognition = *new JobWorker; // a call may outlast what exit() destroys
    return recognition;
}

// Recognition modules in the order in which their engines run.
constexpr int32_t ORDER[] = {RM_KEL, RM_MTX, RM_GLK, RM_DOT, RM_HNR, RM_RER,
                             RM_BAR, RM_OMR, RM_BRA, RM_MAT, RM_SEA, RM_ASN};

bool is_used(const CImage &image, int32_t module)
{
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (image.Zone(i).rm == module && image.Zone(i).fm < FM_NONE)
            return true;
    return false;
}

// A zone without text leaves the page to the others.
bool ends_page(ZOVERR code) { return code != ZOV_OK && code != ZOV_OCR_NO_TEXT; }

// The votes go first: they bring their engines along.
ZOVERR run_votes(CImage &image, STATISTIC &statistics)
{
    ZOVERR first = ZOV_OK;
    if (is_used(image, RM_PLUS3W) && OcrRmAvailable(RM_PLUS3W))
        first = Vote3WRoute(image, statistics, CollectLetters);
    if (!ends_page(first) && is_used(image, RM_PLUS2W) && OcrRmAvailable(RM_PLUS2W))
        if (const ZOVERR code = Vote2WRoute(image, statistics, CollectLetters))
            return code;
    return first;
}

// These read the page. Any other engine that fails costs its own zones only.
bool reads_machine_print(int32_t module) { return module == RM_KEL || module == RM_MTX || module == RM_GLK; }

bool is_stop(ZOVERR code, const PageJob &page)
{
    return code != ZOV_OK && (page.stopped || code == ZOV_STOPPED || code == ZOV_ABORTED || stop_requested());
}

// The page engine finds nothing in languages that it does not know.
ZOVERR read_for_page_engine(CImage &image, STATISTIC &statistics)
{
    ZoneRoles roles(image);
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        CZone &zone = image.Zone(i);
        if (zone.rm == RM_MTX && zone.fm == FM_DOT9) // to the omnifont engine it is common print
            zone.fm = FM_OMNIFONT;
        zone.rm = zone.rm == RM_MTX ? RM_KEL : RM_NONE;
    }
    return run_engine(core_module(), image.Handle(), statistics, OcrProgress);
}

// Zones whose engine is missing stay without letters, as do those of an engine that fails; its answer is the page's
// when nobody else read anything. `secure` is called when an engine starts that must not take the others' letters along.
ZOVERR run_engines(CImage &image, PageJob &page, STATISTIC &statistics, const std::function<void()> &secure)
{
    ZOVERR first = run_votes(image, statistics);
    if (ends_page(first))
        return first;
    for (int32_t module : ORDER) {
        OModule *engine = engine_of(module);
        if (!is_used(image, module) || !OcrRmAvailable(module) || !engine)
            continue;
        if (module == RM_ASN && manager().engineMode != MODE_ASIAN) { // it writes documents, and delivers no letters
            page.zonesLost = true;
            continue;
        }
        if (!reads_machine_print(module))
            secure();
        const size_t before = page.letters.size();
        ZOVERR code = run_engine(*engine, image.Handle(), statistics, OcrProgress);
        if (module == RM_MTX) {
            page.reloadPageEngine = code == ZOV_ALREADY_OPEN;
            if (code == ZOV_OK && page.letters.size() == before && is_loaded(MODULE_CORE))
                code = read_for_page_engine(image, statistics);
        }
        if (code != ZOV_OK && (reads_machine_print(module) || is_stop(code, page)))
            return code;
        if (first == ZOV_OK)
            first = code;
        if (code != ZOV_OK && code != ZOV_BAR_NOTHING_READ && code != ZOV_BAR_UNREADABLE)
            page.zonesLost = true;
    }
    if (has_plug_in_zones(image)) {
        secure();
        const ZOVERR code = run_plug_ins(image, page, statistics);
        if (is_stop(code, page))
            return code;
        page.zonesLost |= code != ZOV_OK;
    }
    return page.letters.empty() ? first : ZOV_OK;
}

} // namespace

void stop_recognition_worker() { worker().stop(); }

ZOVERR run_engine(OModule &engine, HIMG image, STATISTIC &statistics, ENGINE_PROGRESS_FN progress)
{
    const ModuleUse use(engine);
    if (use.code != ZOV_OK)
        return record(use.code);
    engine.SetCallbackContext(progress);
    return engine.Recognize(image, &statistics, CollectLetters);
}

ZOVERR run_passes(CImage &image, PageJob &page, STATISTIC &statistics)
{
    struct Job {
        PageJob page;
        STATISTIC statistics;
        platform::Mutex mutex; // of what stays when the job must be given up
        std::vector<LETTER> securedLetters;
        STATISTIC securedStatistics;
    };
    auto job = std::make_shared<Job>();
    job->page.checks = page.checks;
    job->page.dictionaries = page.dictionaries;
    job->page.document = page.document;
    job->statistics = statistics;
    const auto secure = [](Job &given) {
        std::lock_guard lock(given.mutex);
        given.securedLetters = given.page.letters;
        given.securedStatistics = given.statistics;
    };
    const PageUse use = has_plug_in_zones(image) ? PageUse::CHANGES : PageUse::READS; // nobody knows what those do
    const ZOVERR code = run_on_copy(
        worker(), manager().timeOut, image, use,
        [job, secure](CImage &read) {
            job->page.image = &read;
            PageScope scope(job->page);
            return run_engines(read, job->page, job->statistics, [&] { secure(*job); });
        },
        [&image](const std::shared_ptr<CImage> &copy) {
            take_back_twin(image, *copy);
            for (int32_t i = 0; i < copy->ZoneCount() && i < image.ZoneCount(); ++i)
                copy_findings(copy->Zone(i), image.Zone(i));
            return ZOV_OK;
        });
    page.image = &image;
    if (code == ZOV_TIMEOUT) {
        OcrReset();
        std::lock_guard lock(job->mutex);
        if (job->securedLetters.empty())
            return code;
        page.letters = job->securedLetters;
        page.zonesLost = true;
        statistics = job->securedStatistics;
        return ZOV_OK;
    }
    page = std::move(job->page);
    page.image = &image;
    statistics = job->statistics;
    if (page.reloadPageEngine)
        page_module().Reload();
    return code;
}

// Both hand the letters to the image.
ZOVERR OcrRunPasses(HIMG handle, STATISTIC *statistics)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image || !statistics)
        return image ? ZOV_NULL_POINTER : turn.refusal();
    return guarded([&] {
        PageJob page;
        ZOVERR code = run_passes(*image, page, *statistics);
        return code != ZOV_OK ? code : attach_letters(*image, page.letters);
    });
}

ZOVERR OcrPasses(HIMG handle, STATISTIC *statistics)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image || !statistics)
        return image ? ZOV_NULL_POINTER : turn.refusal();
    return guarded([&] {
        PageJob page;
        page.image = image;
        PageScope scope(page);
        ZOVERR code = run_engines(*image, page, *statistics, [] {});
        return code != ZOV_OK ? code : attach_letters(*image, page.letters);
    });
}
