// Progress: from the modules to the callbacks of the host, always in the host's thread.
#include <algorithm>

#include "Ground/early_work.h"
#include "Ground/job_worker.h"
#include "Ground/page_statistics.h"
#include "Ground/thread_settings.h"

namespace {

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
    case 0: return &times.load;
    case 2: return &times.preprocess;
    case 3: return &times.zones;
    case 4:
    case 5:
    case 7:
    case 8:
    case 9:
    case 10: return &times.recognition;
    default: return nullptr;
    }
}

} // namespace

PageStatistics &page_statistics()
{
    static PageStatistics &statistics = *new PageStatistics;
    EarlyWork *early = EarlyWork::here().get();
    return early ? early->statistics : statistics;
}

HostTimes &host_times()
{
    static HostTimes &times = *new HostTimes;
    return times;
}

namespace {

std::atomic<uint32_t> heldUpSince{0}; // 0: it is not

class HeldUp {
public:
    explicit HeldUp(const PROGRESSMONITOR &record) : mine_(record.process == 4 || record.process == 5)
    {
        if (mine_)
            heldUpSince = std::max(ZovGetTimeMSec(), 1u);
    }
    ~HeldUp()
    {
        if (mine_)
            heldUpSince = 0;
    }
    HeldUp(const HeldUp &) = delete;
    HeldUp &operator=(const HeldUp &) = delete;

private:
    const bool mine_;
};

} // namespace

uint32_t recognition_held_up()
{
    const uint32_t since = heldUpSince;
    return since ? ZovGetTimeMSec() - since : 0;
}

ZOVERR apicallback(PROGRESSMONITOR *record)
{
    if (!record)
        return ZOV_NULL_POINTER;
    const auto timed_call = [](PROGRESSMONITOR *report) {
        const HeldUp waits(*report);
        uint32_t start = ZovGetTimeMSec();
        ZOVERR answer = call_host(report);
        if (std::atomic<uint32_t> *time = time_of(report->process))
            *time += ZovGetTimeMSec() - start;
        return answer;
    };
    return report_to_host(timed_call, record);
}
