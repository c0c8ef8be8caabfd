// Everything that the context holds before the page is segmented is resized.
#include <cmath>

#include "DECOMP/page/page.h"
#include "Ground/side_by_side.h"
#include "img.h"

namespace decomp {

namespace {

constexpr int COMMON_RESOLUTION = 300; // dpi; the steps' lengths were chosen for it
constexpr int LEAST_RESOLUTION = 51;   // below it, the image does not know its own
constexpr int SETTINGS = 100;          // scanners are set to multiples of it
constexpr int EVEN = 4;                // fifths of the finer resolution; fax pages have less, and lines of their own
constexpr double CLOSE = 1.3;          // as near as this, a page stays as it is
constexpr double CLOSE_GUESS = 1.9;    // the same where the resolution was guessed from the height of the letters

double factor_for(const Context &c)
{
    const int coarse = std::min(c.xres, c.yres), fine = std::max(c.xres, c.yres);
    if (coarse < LEAST_RESOLUTION || 5 * coarse < EVEN * fine)
        return 1;
    const double factor = double(COMMON_RESOLUTION) / coarse;
    const double close = coarse % SETTINGS ? CLOSE_GUESS : CLOSE;
    return factor < close && factor * close > 1 ? 1 : factor;
}

std::unique_ptr<CImage> resized(CImage *image, double factor)
{
    auto other = std::make_unique<CImage>();
    const SIZE size = {int(image->Width() * factor), int(image->Height() * factor)};
    const auto how = factor < 1 ? IMG_STRETCH_OR : IMG_STRETCH_DELETE; // thin strokes stay
    return other->GetImageArea(image, nullptr, &size, how) ? std::move(other) : nullptr;
}

struct Resize {
    double factor;

    int operator()(int v) const { return int(std::lround(v * factor)); }
    RECT operator()(const RECT &r) const
    {
        return {(*this)(r.left), (*this)(r.top), (*this)(r.right), (*this)(r.bottom)};
    }
    void operator()(std::vector<RuleLine> &rules) const
    {
        for (RuleLine &r : rules) {
            for (int RuleLine::*length : {&RuleLine::x1, &RuleLine::y1, &RuleLine::x2, &RuleLine::y2, &RuleLine::x,
                                          &RuleLine::y, &RuleLine::length})
                r.*length = (*this)(r.*length);
            r.thickness = std::max(1, (*this)(r.thickness));
        }
    }
};

} // namespace

PrintSize::PrintSize(Context &context) : PrintSize(context, factor_for(context)) {}

PrintSize::PrintSize(Context &context, double factor) : c_(context), image_(c_.image), difference_(c_.difference)
{
    const Resize to{factor};
    if (to.factor == 1)
        return;
    side_by_side([&] { resizedDifference_ = difference_ ? resized(difference_, to.factor) : nullptr; },
                 [&] { resizedImage_ = resized(image_, to.factor); });
    if (!resizedImage_ || (difference_ && !resizedDifference_))
        return; // without memory it goes on in its own size

    c_.image = resizedImage_.get();
    c_.difference = resizedDifference_.get();
    c_.resized *= to.factor;
    c_.scale *= to.factor;
    MeasurePage(c_);
    c_.area = Intersect(to(c_.area), {0, 0, c_.pageWidth, c_.pageHeight});
    for (std::vector<RECT> *pictures : {&c_.photographs, &c_.barCodes})
        for (RECT &picture : *pictures)
            picture = to(picture);
    to(c_.horizontalRules);
    to(c_.verticalRules);
    for (RuleBox &box : c_.boxes)
        box = {to(box.rect), to(box.leftThickness), to(box.topThickness), to(box.rightThickness),
               to(box.bottomThickness)};
}

PrintSize::~PrintSize()
{
    c_.image = image_;
    c_.difference = difference_;
}

} // namespace decomp
