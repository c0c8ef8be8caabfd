#include "Ground/thread_settings.h"

#include "Ground/host_callbacks.h"

// Never destroyed: an abandoned call may still be running when the process ends.
HostCallbacks &host_callbacks()
{
    static HostCallbacks &callbacks = *new HostCallbacks;
    return callbacks;
}

ThreadSettingsBlock default_thread_settings()
{
    ThreadSettingsBlock settings;
    HostCallbacks &host = host_callbacks();
    std::lock_guard lock(host.mutex);
    settings.callback = host.callback;
    settings.callback2 = host.callback2;
    settings.context2 = host.context2;
    if (settings.callback || settings.callback2)
        settings.image.callback = apicallback;
    return settings;
}

ThreadSettingsBlock *ZovGetThreadSettings(void)
{
    thread_local ThreadSettingsBlock settings = default_thread_settings();
    return &settings;
}

IMG_TLS *ZovGetImgTLS(void) { return &ZovGetThreadSettings()->image; }
