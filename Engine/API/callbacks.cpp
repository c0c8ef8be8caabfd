// The host's progress callbacks.
#include "Ground/host_callbacks.h"
#include "Ground/thread_settings.h"
#include "imgapi.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

// The image module has a target for each thread. Recognition has one for all, which knows what each wants to hear.
void tell_modules(const ThreadSettingsBlock &settings)
{
    LPCALLBACKFN target = settings.callback || settings.callback2 ? apicallback : nullptr;
    ImgSetCallback(target);
    if (target)
        OcrSetCallback(target);
}

} // namespace

ZOVERR ZovSetCBProgMon(LPCALLBACKFN callback)
{
    ZovTrace(TRACE_LINE, "ZovSetCBProgMon(LPCALLBACKFN = %p);\n", reinterpret_cast<void *>(callback));
    ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    settings.callback = callback;
    {
        HostCallbacks &host = host_callbacks();
        std::lock_guard lock(host.mutex);
        host.callback = callback;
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
        HostCallbacks &host = host_callbacks();
        std::lock_guard lock(host.mutex);
        host.callback2 = callback;
        host.context2 = context;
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
