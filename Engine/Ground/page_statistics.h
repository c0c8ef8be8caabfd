// What is counted about the last page: letters, and how long each phase of the work took.
#pragma once

#include <atomic>
#include <mutex>

#include "Platform/locks.h"
#include "zovcore.h"

struct PageStatistics {
    platform::Mutex mutex; // guards the record
    STATISTIC record{};
};
PageStatistics &page_statistics();

// Milliseconds spent in the host's callbacks, by what they reported.
struct HostTimes {
    std::atomic<uint32_t> load{0}, preprocess{0}, zones{0}, recognition{0};
};
HostTimes &host_times();

// For how long, in milliseconds, a recognition has been waiting for its host to come back from the progress callback.
uint32_t recognition_held_up();

// The time of one phase without what the host spends in its callbacks meanwhile:
//   PhaseClock clock(host_times().load); ... clock.store(&STATISTIC::loadTime);
class PhaseClock {
public:
    explicit PhaseClock(const std::atomic<uint32_t> &host) : host_(host), hostAtStart_(host), start_(ZovGetTimeMSec())
    {
    }

    uint32_t elapsed() const
    {
        uint32_t all = ZovGetTimeMSec() - start_, host = host_ - hostAtStart_;
        return all > host ? all - host : 0;
    }
    void store(uint32_t STATISTIC::*time) const
    {
        std::lock_guard lock(page_statistics().mutex);
        page_statistics().record.*time = elapsed();
    }

private:
    const std::atomic<uint32_t> &host_;
    uint32_t hostAtStart_, start_;
};
