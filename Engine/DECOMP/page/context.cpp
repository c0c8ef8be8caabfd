// How a decomposition's state begins, which tables it owns, and what the host hears of its progress.
#include "DECOMP/page/context.h"

#include "DECOMP/page/page.h"
#include "Ground/job_worker.h"
#include "IMG/likely_resolution.h"
#include "even_tints.h"
#include "img.h"
#include "imgapi.h"
#include "joined_dots.h"

namespace decomp {

Context::Context() : blocks(RECORD_COUNT) {}

Context::Context(const Context &) = default;
Context &Context::operator=(Context &&) = default;
Context::~Context() = default;

Context::Tables::~Tables()
{
    for (CTable *table : *this)
        ImgDeleteTable(table);
}

CTable *Context::NewTable(int width, int height, int cells)
{
    tables_.reserve(tables_.size() + 1);
    const SIZE size = {width, height}, resolution = {xres, yres};
    CTable *table = ImgNewTable(&size, &resolution, cells);
    if (table)
        tables_.push_back(table);
    return table;
}

CTable *Context::GiveTable(CTable *table)
{
    std::erase(tables_, table);
    return table;
}

void ReportDecompProgress(Context &c, int percent)
{
    constexpr int STEP_PERCENT = 8;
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
    c.percent += STEP_PERCENT;
    if (below && c.percent > 100)
        c.percent = 100;
}

void StartPage(Context &c, CImage *image, const RECT &area)
{
    c.image = image;
    CImage *source = image->GetGray();
    c.target = source ? source : image;
    c.even = image->GetBinmode() & BINMODE_EVEN_TINTS ? without_overprint(c.target) : nullptr;
    c.patterned = image->GetBinmode() & BINMODE_PATTERN_LEFT_OUT;
    c.scale = source && source->GetEnhancementFactor() > 0 ? source->GetEnhancementFactor() : 1;
    MeasurePage(c);
    c.area = Intersect(area, {0, 0, c.pageWidth, c.pageHeight});
}

void MeasurePage(Context &c)
{
    c.pageWidth = c.image->Width();
    c.pageHeight = c.image->Height();
    c.xres = c.image->XRes();
    c.yres = c.image->YRes();
    c.unit = std::clamp(plausible_resolution(c.xres), 200, 600);
    c.reduceX = 4;
    c.reduceY = c.xres >= 2 * c.yres ? 2 : 4; // fax pages have half the lines
}

std::vector<RECT> TurnedAreas(const Context &c)
{
    std::vector<RECT> areas;
    const auto resized = [&](int v) { return int(v * c.resized); };
    if (c.turned)
        for (const RECT &r : c.turned->all())
            areas.push_back({resized(r.left), resized(r.top), resized(r.right), resized(r.bottom)});
    return areas;
}

} // namespace decomp
