// Progress of a decomposition, in steps of eight percent.
#include "DECOMP/steps.h"
#include "Ground/job_worker.h"

namespace decomp {

void ReportDecompProgress(Context &c, int percent)
{
    stop_point();
    if (!c.callback || c.percent > 100)
        return;
    if (percent >= 0)
        c.percent = percent;
    PROGRESSMONITOR report{};
    report.process = 3;
    report.percent = uint32_t(c.percent);
    if (report_to_host(c.callback, &report) != ZOV_OK)
        throw JobStopped{};
    const bool below = c.percent < 100;
    c.percent += 8;
    if (below && c.percent > 100)
        c.percent = 100;
}

} // namespace decomp
