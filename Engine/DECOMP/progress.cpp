// Progress of a decomposition, in steps of eight percent.
#include "steps.h"

namespace decomp {

void ReportDecompProgress(Context &c, int percent)
{
    if (!c.callback || c.percent > 100)
        return;
    if (percent >= 0)
        c.percent = percent;
    PROGRESSMONITOR report{};
    report.process = 3;
    report.percent = uint32_t(c.percent);
    c.callback(&report);
    const bool below = c.percent < 100;
    c.percent += 8;
    if (below && c.percent > 100)
        c.percent = 100;
}

} // namespace decomp
