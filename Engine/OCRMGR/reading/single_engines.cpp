// One engine alone over a page, without the others and without what follows a recognition.
#include "Ground/guard.h"
#include "Ground/page_statistics.h"
#include "IMG/registry.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/reading/page_job.h"

namespace {

// Reads the image in the calling thread. What was read goes to the image, however the engine ended.
template <class Read>
ZOVERR read_alone(HIMG handle, Read &&read)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image)
        return turn.refusal();
    return guarded([&] {
        PageJob page;
        page.image = image;
        PageScope scope(page);
        STATISTIC statistics{};
        return read(*image, page, statistics);
    });
}

ZOVERR attach(CImage &image, const PageJob &page, ZOVERR code)
{
    const ZOVERR attached = attach_letters(image, page.letters);
    return code != ZOV_OK ? code : attached;
}

} // namespace

ZOVERR TovanRec(HIMG handle, uint8_t needles, LPCALLBACKFN progress)
{
    return read_alone(handle, [&](CImage &image, PageJob &page, STATISTIC &statistics) {
        return attach(image, page,
                      page_module().recognize(handle, &statistics, progress, CollectLetters, needles != 0));
    });
}

ZOVERR TovanQuit(void) { return page_module().ForceRelease(); }
ZOVERR SetTovanPriority(int32_t, int32_t) { return ZOV_OK; }

ZOVERR GlimmrokRec(HIMG handle, uint8_t needles, LPCALLBACKFN progress)
{
    return read_alone(handle, [&](CImage &image, PageJob &page, STATISTIC &statistics) {
        third_module().recognize(handle, &statistics, progress, CollectLetters, needles != 0);
        if (page.letters.empty())
            return ZOV_OCR_NO_TEXT;
        const ZOVERR code = attach(image, page, ZOV_OK);
        return code != ZOV_OK ? code : OcrAtmSort(handle);
    });
}

ZOVERR Dot9Rec(HIMG handle, uint32_t)
{
    if (!is_loaded(MODULE_DOT))
        return ZOV_OK;
    return read_alone(handle, [&](CImage &image, PageJob &page, STATISTIC &statistics) {
        ODot &engine = dot_module();
        const ModuleUse use(engine);
        if (use.code != ZOV_OK)
            return record(use.code);
        engine.SetCallbackContext(OcrProgress);
        const ZOVERR code = engine.Recognize(handle, &statistics, CollectLetters);
        if (code != ZOV_OK)
            return code;
        {
            std::lock_guard lock(page_statistics().mutex);
            page_statistics().record = statistics;
        }
        return attach_letters(image, page.letters);
    });
}

namespace {

ZOVERR pass(int32_t module, HIMG handle, STATISTIC *statistics, LPCALLBACKFN progress)
{
    if (!statistics)
        return record(ZOV_NULL_POINTER);
    return record(read_alone(handle, [&](CImage &image, PageJob &page, STATISTIC &) {
        return attach(image, page, run_engine(*engine_of(module), handle, *statistics, progress));
    }));
}

} // namespace

ZOVERR OcrIcrPass(HIMG image, STATISTIC *statistics, LPCALLBACKFN progress)
{
    return pass(RM_HNR, image, statistics, progress);
}

ZOVERR OcrIcr2Pass(HIMG image, STATISTIC *statistics, LPCALLBACKFN progress)
{
    return pass(RM_RER, image, statistics, progress);
}

ZOVERR OcrOmrPass(HIMG image, STATISTIC *statistics, LPCALLBACKFN progress)
{
    return pass(RM_OMR, image, statistics, progress);
}

ZOVERR OcrBarPass(HIMG image, STATISTIC *statistics, LPCALLBACKFN progress)
{
    return pass(RM_BAR, image, statistics, progress);
}

ZOVERR OcrBraillePass(HIMG image, STATISTIC *statistics, LPCALLBACKFN progress)
{
    return pass(RM_BRA, image, statistics, progress);
}

ZOVERR PirraRecognize2(HIMG image1, HIMG image2, HIMG image3, const uint32_t *words, HCHK check, int32_t value,
                       uint32_t flags, LPCALLBACKFN progress)
{
    static std::atomic<uint32_t> total{0}; // milliseconds
    ZovTrace(TRACE_LINE, "PirraRecognize2...\n");
    if (!zoning_module().loaded())
        return record(ZOV_NOT_LOADED);
    if (!words)
        return record(ZOV_NULL_POINTER);
    const uint32_t start = ZovGetTimeMSec();
    ZovTrace(TRACE_LINE, "PirraRecognize...\n");
    const ZOVERR code = guarded([&] {
        return zoning_module().entries.RecognizePage(image1, image2, image3, words[0], words[1],
                                                     check ? check : manager().check.load(), value, flags,
                                                     progress ? progress : manager().callback.load());
    });
    total += ZovGetTimeMSec() - start;
    ZovTrace(TRACE_LINE, "End PirraRecognize...:%d, time:%d\n", int(code), int(total));
    ZovTrace(TRACE_LINE, "End PirraRecognize2\n");
    return code;
}
