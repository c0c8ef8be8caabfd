// The recognition of a page, in the worker.
//
// A job owns all that it touches: a copy of the image with its zones, the settings, the letters. So a caller whose
// patience ran out can free the image while an engine still hangs.
#include <memory>
#include <utility>

#include "Ground/guard.h"
#include "Ground/job_worker.h"
#include "IMG/job_copy.h"
#include "OCRMGR/engines.h"
#include "OCRMGR/page_job.h"
#include "OCRMGR/vote_routes.h"
#include "OCRMGR/zones.h"

namespace {

JobWorker &worker()
{
    static JobWorker recognition;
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

// The votes go first: they bring their engines along.
ZOVERR run_votes(CImage &image, STATISTIC &statistics)
{
    if (is_used(image, RM_PLUS3W) && OcrRmAvailable(RM_PLUS3W))
        if (ZOVERR code = Vote3WRoute(image, statistics, CollectLetters))
            return code;
    if (is_used(image, RM_PLUS2W) && OcrRmAvailable(RM_PLUS2W))
        return Vote2WRoute(image, statistics, CollectLetters);
    return ZOV_OK;
}

// Zones whose engine is missing stay without letters. A dot-matrix engine that fails leaves the others their zones; its
// answer counts when nothing runs after it.
ZOVERR run_engines(CImage &image, STATISTIC &statistics)
{
    if (ZOVERR code = run_votes(image, statistics))
        return code;
    ZOVERR last = ZOV_OK;
    for (int32_t module : ORDER) {
        OModule *engine = engine_of(module);
        if (!is_used(image, module) || !OcrRmAvailable(module) || !engine)
            continue;
        if (ZOVERR code = engine->Use())
            return record(code);
        engine->SetCallbackContext(OcrProgress);
        last = engine->Recognize(image.Handle(), &statistics, CollectLetters);
        engine->Release();
        if (PageJob *page = page_in_work(); page && module == RM_MTX)
            page->reloadPageEngine = last == ZOV_ALREADY_OPEN;
        if (last != ZOV_OK && (module != RM_DOT || last == ZOV_STOPPED))
            return last;
    }
    return last;
}

} // namespace

void stop_recognition_worker() { worker().stop(); }

ZOVERR run_passes(CImage &image, PageJob &page, STATISTIC &statistics)
{
    struct Job {
        PageJob page;
        STATISTIC statistics;
    };
    auto job = std::make_shared<Job>(Job{{}, statistics});
    job->page.checks = page.checks;
    job->page.dictionaries = page.dictionaries;
    const ZOVERR code = run_on_copy(
        worker(), manager().timeOut, image,
        [job](CImage &read) {
            job->page.image = &read;
            PageScope scope(job->page);
            return run_engines(read, job->statistics);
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
        return code;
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
    CImage *image = CImage::CheckHandle(handle);
    if (!image || !statistics)
        return image ? ZOV_NULL_POINTER : ZOV_IMG_HANDLE;
    return guarded([&] {
        PageJob page;
        ZOVERR code = run_passes(*image, page, *statistics);
        return code != ZOV_OK ? code : attach_letters(*image, page.letters);
    });
}

ZOVERR OcrPasses(HIMG handle, STATISTIC *statistics)
{
    CImage *image = CImage::CheckHandle(handle);
    if (!image || !statistics)
        return image ? ZOV_NULL_POINTER : ZOV_IMG_HANDLE;
    return guarded([&] {
        PageJob page;
        page.image = image;
        PageScope scope(page);
        ZOVERR code = run_engines(*image, *statistics);
        return code != ZOV_OK ? code : attach_letters(*image, page.letters);
    });
}
