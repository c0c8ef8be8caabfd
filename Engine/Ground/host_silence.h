// While one lives, the host hears nothing of what the calling thread does: work that it did not ask for.
#pragma once

#include "Ground/thread_settings.h"

class HostSilence {
public:
    HostSilence()
    {
        settings_.callback = settings_.image.callback = nullptr;
        settings_.callback2 = nullptr;
    }
    ~HostSilence()
    {
        settings_.callback = progress_;
        settings_.image.callback = imageProgress_;
        settings_.callback2 = second_;
    }
    HostSilence(const HostSilence &) = delete;
    HostSilence &operator=(const HostSilence &) = delete;

private:
    ThreadSettingsBlock &settings_ = *ZovGetThreadSettings();
    const LPCALLBACKFN progress_ = settings_.callback, imageProgress_ = settings_.image.callback;
    const LPCALLBACKFN2 second_ = settings_.callback2;
};
