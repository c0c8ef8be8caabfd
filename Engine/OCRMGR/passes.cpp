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

// Zones whose engine is missing stay without letters.
ZOVERR run_engines(CImage &image, STATISTIC &statistics)
{
    for (int32_t module : ORDER) {
        OModule *engine = engine_of(module);
        if (!is_used(image, module) || !OcrRmAvailable(module) || !engine)
            continue;
        if (ZOVERR code = engine->Use())
            return record(code);
        engine->SetCallbackContext(OcrProgress);
        ZOVERR code = engine->Recognize(image.Handle(), &statistics, CollectLetters);
        engine->Release();
        if (code != ZOV_OK)
            return code;
    }
    return ZOV_OK;
}

// What the engines found out about the zones.
void copy_findings(const CImage &from, CImage &to)
{
    for (int32_t i = 0; i < from.ZoneCount() && i < to.ZoneCount(); ++i) {
        const CZone &found = from.Zone(i);
        CZone &zone = to.Zone(i);
        zone.reserved = found.reserved;
        zone.chk_control = found.chk_control;
        zone.userdata = found.userdata;
        zone.charsetMask = found.charsetMask;
        zone.language1 = found.language1;
        zone.language2 = found.language2;
    }
}

struct Job {
    std::shared_ptr<CImage> image;
    PageJob page;
    STATISTIC statistics;
};

ZOVERR run_in_worker(CImage &image, PageJob &page, STATISTIC &statistics)
{
    auto job = std::make_shared<Job>();
    job->image = copy_for_job(image);
    if (!job->image)
        return ZOV_NO_MEMORY;
    job->page.image = job->image.get();
    job->page.checks = page.checks;
    job->statistics = statistics;
    ZOVERR code = worker().run(
        [job] {
            PageScope scope(job->page);
            return run_engines(*job->image, job->statistics);
        },
        manager().timeOut);
    if (code == ZOV_TIMEOUT)
        return code;
    take_back_twin(image, *job->image);
    copy_findings(*job->image, image);
    page = std::move(job->page);
    page.image = &image;
    statistics = job->statistics;
    return code;
}

} // namespace

void stop_recognition_worker() { worker().stop(); }

ZOVERR run_passes(CImage &image, PageJob &page, STATISTIC &statistics)
{
    page.image = &image;
    ZOVERR code;
    if (manager().timeOut == -1) {
        code = worker().run(
            [&] {
                PageScope scope(page);
                return run_engines(image, statistics);
            },
            -1);
    } else {
        code = run_in_worker(image, page, statistics);
    }
    if (code == ZOV_TIMEOUT)
        OcrReset();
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
