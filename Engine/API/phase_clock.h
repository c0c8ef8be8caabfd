// How long a phase of the work takes, without the time that the host spends in its callbacks meanwhile.
#pragma once

#include <atomic>

#include "zovcore.h"

// Milliseconds spent in the host's callbacks, by what they reported.
struct HostTimes {
    std::atomic<uint32_t> load{0}, preprocess{0}, zones{0}, recognition{0};
};
HostTimes &host_times();

class PhaseClock {
public:
    explicit PhaseClock(const std::atomic<uint32_t> &host)
        : host_(host), hostAtStart_(host), start_(ZovGetTimeMSec())
    {
    }
    uint32_t elapsed() const
    {
        uint32_t all = ZovGetTimeMSec() - start_, host = host_ - hostAtStart_;
        return all > host ? all - host : 0;
    }

private:
    const std::atomic<uint32_t> &host_;
    uint32_t hostAtStart_, start_;
};
