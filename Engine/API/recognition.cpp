// Recognition of a page, its letters, and what was counted about it.
#include <mutex>

#include "API/state.h"
#include "Ground/guard.h"
#include "Ground/page_statistics.h"
#include "ocr.h"

namespace {

constexpr int32_t FAULT_PLACE = 17;

// One recognition at a time; taken() is false while another runs.
class BusyFlag {
public:
    BusyFlag() : taken_(!api_state().busy->exchange(true)) {}
    ~BusyFlag()
    {
        if (taken_)
            *api_state().busy = false;
    }
    bool taken() const { return taken_; }

private:
    bool taken_;
};

uint32_t less(uint32_t time, uint32_t part) { return time > part ? time - part : 0; }

// Recognition counts on a copy of the record; the host's callbacks are no part of its times.
ZOVERR recognize(HIMG image, const char *resultFile)
{
    STATISTIC counted;
    ZovGetStatistics(&counted);
    uint32_t hostBefore = host_times().recognition;
    ZOVERR code = guarded([&] { return OcrRecognize(image, resultFile, &counted, 0); });
    uint32_t host = host_times().recognition - hostBefore;
    counted.recognitionTime = less(counted.recognitionTime, host);
    counted.conversionTime = less(counted.conversionTime, host);
    PageStatistics &page = page_statistics();
    std::lock_guard lock(page.mutex);
    counted.loadTime = page.record.loadTime;
    counted.preprocessTime = page.record.preprocessTime;
    counted.zoneTime = page.record.zoneTime;
    page.record = counted;
    return code;
}

} // namespace

ZOVERR ZovRecognize(HIMG image, const char *resultFile)
{
    ZovTrace(TRACE_LINE, "ZovRecognize(HIMG = %p, LPCSTR = %s)\n", image, TraceStr(resultFile));
    const LongCall call;
    if (call.refusal())
        return TraceReturn(call.refusal());
    if (!api_state().initialised)
        return ZOV_ALREADY_INIT;
    BusyFlag busy;
    if (!busy.taken()) {
        ZovTrace(TRACE_LINE, "ZovBusy\n");
        return ZOV_BUSY;
    }
    ZovSetError(ZOV_OK, 0, "");
    ZOVERR code = recognize(image, resultFile);
    if (code == ZOV_FAULT) {
        int32_t detail = 0;
        ZovGetLastError(&detail, nullptr, 0);
        Zov2SetGPFFlag(FAULT_PLACE);
        OcrReset();
        ZovSetError(ZOV_FAULT, detail, nullptr);
    }
    return TraceReturn(code);
}

ZOVERR ZovAbortProcess(void)
{
    ZovTrace(TRACE_LINE, "ZovAbortProcess(void)\n");
    return TraceReturn(OcrAbort());
}

ZOVERR ZovClearBusy(void)
{
    ZovTrace(TRACE_LINE, "ZovClearBusy(void)\n");
    *api_state().busy = false;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovSetTimeOut(int32_t milliseconds)
{
    ZovTrace(TRACE_LINE, "ZovSetTimeOut(TimeOut=%d);\n", milliseconds);
    api_state().preprocessTimeOut = milliseconds;
    return OcrSetRMTimeOut(milliseconds);
}

ZOVERR ZovGetTimeOut(int32_t *milliseconds)
{
    ZovTrace(TRACE_LINE, "ZovGetTimeOut(pTimeOut=%p);\n", milliseconds);
    ZOVERR code = OcrGetRMTimeOut(milliseconds);
    if (milliseconds)
        ZovTrace(TRACE_LINE, "*pTimeOut=%d", *milliseconds);
    return code;
}

ZOVERR ZovGetLetters(HIMG image, LETTER **letters, int32_t *count)
{
    ZovTrace(TRACE_LINE, "ZovGetLetters(HIMG = %p,LPLETTER * = %p,long * = %p)\n", image, letters, count);
    return TraceReturn(OcrGetLettersU(image, letters, count));
}

ZOVERR ZovGetLettersI(HIMG image, LETTER **letters, int32_t *count)
{
    ZovTrace(TRACE_LINE, "ZovGetLettersI(HIMG = %p,LPLETTER * = %p,long * = %p)\n", image, letters, count);
    return TraceReturn(OcrGetLetters(image, letters, count));
}

ZOVERR ZovPutLetters(HIMG image, const LETTER *letters, int32_t count)
{
    ZovTrace(TRACE_LINE, "ZovPutLetters(HIMG = %p,LPLETTER = %p,long = %d)\n", image, letters, count);
    return TraceReturn(OcrPutLettersU(image, letters, count));
}

ZOVERR ZovFreeLetters(HIMG image, LETTER *letters)
{
    ZovTrace(TRACE_LINE, "ZovFreeLetters(HIMG = %p,LPLETTER = %p)\n", image, letters);
    return TraceReturn(OcrFreeLettersU(image, letters));
}

ZOVERR ZovFreeRecognitionData(HIMG image)
{
    ZovTrace(TRACE_LINE, "ZovFreeRecognitionData(HIMG = %p)\n", image);
    return TraceReturn(OcrReleaseLetters(image));
}

ZOVERR ZovGetLetters2(HIMG, void **, int32_t *) { return ZOV_OK; }

ZOVERR ZovReleaseLetters2(HIMG) { return ZOV_OK; }

ZOVERR ZovGetStatistics(STATISTIC *statistic)
{
    ZovTrace(TRACE_LINE, "ZovGetStatistics(LPSTATISTIC = %p)\n", statistic);
    if (!statistic)
        return TraceReturn(ZOV_NULL_POINTER);
    std::lock_guard lock(page_statistics().mutex);
    *statistic = page_statistics().record;
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovPutStatistics(const STATISTIC *statistic)
{
    if (!statistic)
        return ZOV_NULL_POINTER;
    std::lock_guard lock(page_statistics().mutex);
    page_statistics().record = *statistic;
    return ZOV_OK;
}
