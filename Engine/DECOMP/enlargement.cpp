// Everything that the context holds before the page is segmented is doubled.
#include "DECOMP/enlargement.h"

#include "DECOMP/flow.h"
#include "img.h"

namespace decomp {

namespace {

constexpr int FINE_RESOLUTION = 150; // dpi; from here on, large tables swallow the text around them when enlarged
constexpr int LEAST_RESOLUTION = 51; // below it, the image does not know its own

std::unique_ptr<CImage> doubled(CImage *image)
{
    auto large = std::make_unique<CImage>();
    const SIZE size = {2 * image->Width(), 2 * image->Height()};
    return large->GetImageArea(image, nullptr, &size, IMG_STRETCH_DELETE) ? std::move(large) : nullptr;
}

RECT doubled(const RECT &r) { return {2 * r.left, 2 * r.top, 2 * r.right, 2 * r.bottom}; }

void double_rules(std::vector<RuleLine> &rules)
{
    for (RuleLine &r : rules)
        for (int RuleLine::*length : {&RuleLine::x1, &RuleLine::y1, &RuleLine::x2, &RuleLine::y2, &RuleLine::x,
                                      &RuleLine::y, &RuleLine::length, &RuleLine::thickness})
            r.*length *= 2;
}

} // namespace

Enlargement::Enlargement(Context &context) : c_(context), image_(c_.image), difference_(c_.difference)
{
    if (std::min(c_.xres, c_.yres) < LEAST_RESOLUTION || std::max(c_.xres, c_.yres) >= FINE_RESOLUTION)
        return;
    largeImage_ = doubled(image_);
    largeDifference_ = difference_ ? doubled(difference_) : nullptr;
    if (!largeImage_ || (difference_ && !largeDifference_))
        return; // without memory it goes on in its own size

    c_.image = largeImage_.get();
    c_.difference = largeDifference_.get();
    c_.enlarged = 2;
    c_.scale *= 2;
    c_.area = doubled(c_.area);
    MeasurePage(c_);
    double_rules(c_.horizontalRules);
    double_rules(c_.verticalRules);
    for (RuleBox &box : c_.boxes)
        box = {doubled(box.rect), 2 * box.leftThickness, 2 * box.topThickness, 2 * box.rightThickness,
               2 * box.bottomThickness};
}

Enlargement::~Enlargement()
{
    c_.image = image_;
    c_.difference = difference_;
}

} // namespace decomp
