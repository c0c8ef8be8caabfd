#include "Ground/early_work.h"

#include <mutex>
#include <utility>

#include "Ground/job_worker.h"

namespace {

std::shared_ptr<EarlyWork> &early_work()
{
    thread_local std::shared_ptr<EarlyWork> work;
    return work;
}

} // namespace

EarlyWork::Here::Here(std::shared_ptr<EarlyWork> work) : outer_(std::exchange(early_work(), std::move(work))) {}
EarlyWork::Here::~Here() { early_work() = std::move(outer_); }

const std::shared_ptr<EarlyWork> &EarlyWork::here() { return early_work(); }

ZOVERR EarlyWork::keep(LPCALLBACKFN callback, const PROGRESSMONITOR &report)
{
    reports_.push_back({callback, {report.process, report.percent, report.spare1, report.spare2, 0, nullptr}});
    return unwanted_ ? ZOV_STOPPED : ZOV_OK;
}

ZOVERR EarlyWork::tell_host()
{
    {
        PageStatistics &told = page_statistics();
        const std::lock_guard lock(told.mutex);
        told.record.loadTime = statistics.record.loadTime;
        told.record.preprocessTime = statistics.record.preprocessTime;
        told.record.zoneTime = statistics.record.zoneTime;
    }
    for (Report &report : reports_)
        if (report_to_host(report.callback, &report.record) != ZOV_OK)
            return ZovSetError(ZOV_STOPPED, 0, "");
    ZovSetError(error.code, error.detail, error.text);
    return ZOV_OK;
}
