// Preparing a page: the image module's steps, in a worker under the watchdog.
#include "API/answers.h"
#include "API/open_things.h"
#include "API/state.h"
#include "Ground/guard.h"
#include "Ground/job_worker.h"
#include "Ground/page_statistics.h"
#include "IMG/job_copy.h"
#include "IMG/registry.h"
#include "imgapi.h"
#include "ocr.h"

namespace {

JobWorker &worker()
{
    static JobWorker &preprocessing = *new JobWorker; // a call may outlast what exit() destroys
    return preprocessing;
}

ZOVERR preprocess(HIMG image)
{
    const ImageTurn turn(image, PageUse::CHANGES);
    CImage *page = turn.image();
    if (!page)
        return turn.refusal();
    int32_t timeOut = 0;
    OcrGetRMTimeOut(&timeOut);
    return run_on_copy(
        worker(), timeOut == -1 ? -1 : api_state().preprocessTimeOut.load(), *page, PageUse::READS,
        [](CImage &copy) { return ImgPreprocess(copy.Handle()); }, // has own_pixels() before it changes any
        [page](const std::shared_ptr<CImage> &copy) { return take_back(*page, copy); });
}

} // namespace

void ZovStopPreprocessWorker() { worker().stop(); }

ZOVERR ZovPreprocessImg(HIMG image)
{
    ZovTrace(TRACE_LINE, "ZovPreprocessImg(HIMG = %p)\n", image);
    PhaseClock clock(host_times().preprocess);
    const LongCall call;
    const ZOVERR code = call.refusal() ? call.refusal() : guarded([image] { return preprocess(image); });
    clock.store(&STATISTIC::preprocessTime);
    return TraceReturn(ZovSetError(code, 0, nullptr));
}
