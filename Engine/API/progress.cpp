// Progress: from the modules to the callbacks of the host, always in the host's thread.
#include "API/job_worker.h"
#include "API/phase_clock.h"
#include "API/state.h"
#include "API/thread_settings.h"
#include "imgapi.h"
#include "ocr.h"

namespace {

// The modules report to nobody when the thread has no callback.
void tell_modules(const ThreadSettingsBlock &settings)
{
    LPCALLBACKFN target = settings.callback || settings.callback2 ? apicallback : nullptr;
    ImgSetCallback(target);
    OcrSetCallback(target);
}

ZOVERR call_host(PROGRESSMONITOR *record)
{
    const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    ZOVERR first = settings.callback ? settings.callback(record) : ZOV_OK;
    ZOVERR second = settings.callback2 ? settings.callback2(record, settings.context2) : ZOV_OK;
    return second != ZOV_OK ? second : first;
}

std::atomic<uint32_t> *time_of(uint32_t process)
{
    HostTimes &times = host_times();
    switch (process) {
    case 0:
        return &times.load;
    case 2:
        return &times.preprocess;
    case 3:
        return &times.zones;
    case 4:
    case 5:
    case 7:
    case 8:
    case 9:
    case 10:
        return &times.recognition;
    default:
        return nullptr;
    }
}

} // namespace

HostTimes &host_times()
{
    static HostTimes &times = *new HostTimes;
    return times;
}

ZOVERR apicallback(PROGRESSMONITOR *record)
{
    if (!record)
        return ZOV_NULL_POINTER;
    return report_to_host([record] {
        uint32_t start = ZovGetTimeMSec();
        ZOVERR answer = call_host(record);
        if (std::atomic<uint32_t> *time = time_of(record->process))
            *time += ZovGetTimeMSec() - start;
        return answer;
    });
}

ZOVERR ZovSetCBProgMon(LPCALLBACKFN callback)
{
    ZovTrace(TRACE_LINE, "ZovSetCBProgMon(LPCALLBACKFN = %p);\n", reinterpret_cast<void *>(callback));
    ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    settings.callback = callback;
    {
        ApiState &state = api_state();
        std::lock_guard lock(state.callbackMutex);
        state.callback = callback;
    }
    tell_modules(settings);
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovSetCallback2(LPCALLBACKFN2 callback, void *context)
{
    ZovTrace(TRACE_LINE, "ZovSetCallback2(LPCALLBACKFN2 = %p, LPVOID = %p);\n", reinterpret_cast<void *>(callback),
             context);
    ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    settings.callback2 = callback;
    settings.context2 = context;
    {
        ApiState &state = api_state();
        std::lock_guard lock(state.callbackMutex);
        state.callback2 = callback;
        state.context2 = context;
    }
    tell_modules(settings);
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetCallback(LPCALLBACKFN *callback)
{
    if (!callback)
        return ZOV_NULL_POINTER;
    *callback = ZovGetThreadSettings()->callback;
    ZovTrace(TRACE_LINE, "*ppCallBack=%p\n", reinterpret_cast<void *>(*callback));
    return TraceReturn(ZOV_OK);
}

ZOVERR ZovGetCallback2(LPCALLBACKFN2 *callback, void **context)
{
    if (!callback || !context)
        return ZOV_NULL_POINTER;
    const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    *callback = settings.callback2;
    *context = settings.context2;
    ZovTrace(TRACE_LINE, "*ppCallBack=%p, *ppContext=%p\n", reinterpret_cast<void *>(*callback), *context);
    return TraceReturn(ZOV_OK);
}
