// Preparing a page: the image module's steps, in a worker under the watchdog.
#include "API/answers.h"
#include "API/open_things.h"
#include "API/state.h"
#include "Ground/guard.h"
#include "Ground/job_worker.h"
#include "Ground/page_statistics.h"
#include "IMG/job_copy.h"
#include "imgapi.h"
#include "ocr.h"

namespace {

JobWorker &worker()
{
    static JobWorker preprocessing;
    return preprocessing;
}

ZOVERR preprocess(HIMG image)
{
    int32_t timeout = 0;
    OcrGetRMTimeOut(&timeout);
    if (timeout == -1) // no worker wanted: the page itself, in this thread
        return worker().run([image] { return ImgPreprocess(image); }, -1);

    CImage *page = CImage::CheckHandle(image);
    if (!page)
        return ZOV_IMG_HANDLE;
    std::shared_ptr<CImage> copy = copy_for_job(*page);
    if (!copy)
        return ZOV_NO_MEMORY;
    ZOVERR code = worker().run([copy] { return ImgPreprocess(copy->Handle()); }, api_state().preprocessTimeOut);
    if (code == ZOV_TIMEOUT)
        return code;
    ZOVERR back = take_back(*page, copy); // also the steps done before a stop or a failure
    return code != ZOV_OK ? code : back;
}

} // namespace

void ZovStopPreprocessWorker() { worker().stop(); }

ZOVERR ZovPreprocessImg(HIMG image)
{
    ZovTrace(TRACE_LINE, "ZovPreprocessImg(HIMG = %p)\n", image);
    PhaseClock clock(host_times().preprocess);
    ZOVERR code = guarded([image] { return preprocess(image); });
    clock.store(&STATISTIC::preprocessTime);
    return TraceReturn(ZovSetError(code, 0, nullptr));
}
