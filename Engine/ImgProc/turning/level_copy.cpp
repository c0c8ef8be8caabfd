#include "ImgProc/turning/level_copy.h"

#include <cmath>

#include "IMG/image_calls.h"
#include "IMG/job_copy.h"
#include "ImgProc/turning/line_slope.h"
#include "imgproc.h"
#include "rects.h"
#include "zovcore.h"

namespace {

constexpr int LEAST_SLOPE = 10; // per mille; prepared pages keep up to 9, and lines up to there are read as well

} // namespace

LevelCopy::LevelCopy(CImage &page, int32_t kind) : page_(page)
{
    if (page.GetGray() || page.GetBinmode() & (BINMODE_OWN | BINMODE_KEEP))
        return;
    CImage *blackWhite = GetBinImg(&page, kind);
    const int slope = blackWhite ? slope_of_lines(*blackWhite) : 0;
    if (std::abs(slope) < LEAST_SLOPE)
        return;
    copy_ = check(copy_for_job(page, PageUse::READS));
    copy_->AttachBin(nullptr, 0, 0);
    slope_ = slope / 1000.0;
    for (int32_t i = 0; i < copy_->ZoneCount(); ++i)
        zones_.push_back({page.Zone(i).rect, on_copy(page.Zone(i).rect)});
    const POINT along = {slope, 1000};
    check(ImageDeskew(copy_.get(), &along, 0));
    for (int32_t i = 0; i < copy_->ZoneCount(); ++i) {
        copy_->RescaleZone(i, &zones_[size_t(i)].onPage); // straightening has moved it
        copy_->RescaleZone(i, &zones_[size_t(i)].onCopy);
        zones_[size_t(i)].onCopy = copy_->Zone(i).rect; // one at the edge may have no place there
    }
}

POINT LevelCopy::to_page(POINT p) const
{
    const double across = slope_ / (1 + slope_ * slope_);
    const double x = p.x - across * (p.y - page_.Height() / 2), y = p.y + slope_ * (x - page_.Width() / 2);
    return {int32_t(std::lround(x)), int32_t(std::lround(y))};
}

RECT LevelCopy::on_page(const RECT &r) const
{
    const POINT corners[] = {to_page({r.left, r.top}), to_page({r.right, r.top}), to_page({r.left, r.bottom}),
                             to_page({r.right, r.bottom})};
    RECT around = {corners[0].x, corners[0].y, corners[0].x, corners[0].y};
    for (const POINT &corner : corners)
        around = {std::min(around.left, corner.x), std::min(around.top, corner.y), std::max(around.right, corner.x),
                  std::max(around.bottom, corner.y)};
    return Intersect(around, page_.Bounds());
}

// A host may have drawn it so close that the slanting one would be nothing: half of it stays.
RECT LevelCopy::on_copy(const RECT &drawn) const
{
    const RECT r = Intersect(drawn, page_.Bounds());
    const double slope = std::abs(slope_), width = Width(r), height = Height(r);
    const double high = std::max(height - slope * width, height / 2), wide = std::max(width - slope * high, width / 2);
    const double middleX = (r.left + r.right) / 2.0, middleY = (r.top + r.bottom) / 2.0;
    const double y = middleY - slope_ * (middleX - page_.Width() / 2);
    const double x = middleX + slope_ / (1 + slope_ * slope_) * (y - page_.Height() / 2);
    const RECT inside = {int32_t(std::lround(x - wide / 2)), int32_t(std::lround(y - high / 2)),
                         int32_t(std::lround(x + wide / 2)), int32_t(std::lround(y + high / 2))};
    return Intersect(inside, page_.Bounds());
}

void LevelCopy::bring_back_zones()
{
    take_back_zones(page_, *copy_);
    for (int32_t i = 0; i < page_.ZoneCount(); ++i) {
        const RECT &now = page_.Zone(i).rect;
        const auto given =
            std::find_if(zones_.begin(), zones_.end(), [&](const Place &zone) { return SameRect(zone.onCopy, now); });
        const RECT place = given == zones_.end() ? on_page(now) : given->onPage;
        page_.RescaleZone(i, &place);
    }
}

void LevelCopy::bring_back_letters()
{
    int32_t count = 0;
    LETTER *letters = copy_->Detach(&count);
    for (int32_t i = 0; i < count; ++i) {
        LETTER &letter = letters[i];
        const POINT middle = to_page({letter.left + letter.width / 2, letter.top + letter.height / 2});
        const int left = middle.x - letter.width / 2, top = middle.y - letter.height / 2;
        letter.left = uint16_t(std::clamp(left, 0, std::max(page_.Width() - letter.width, 0)));
        letter.top = uint16_t(std::clamp(top, 0, std::max(page_.Height() - letter.height, 0)));
    }
    check(page_.Attach(letters, count));
}
