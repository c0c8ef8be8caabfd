#include "DECOMP/page/grey_page.h"

#include <functional>
#include <optional>
#include <utility>

#include "Ground/side_by_side.h"
#include "Ground/thread_settings.h"
#include "IMG/job_copy.h"
#include "ImgProc/page_for_reading.h"
#include "ImgProc/rules/pale_rules.h"
#include "img.h"
#include "imgapi.h"
#include "imgproc.h"

namespace decomp {

namespace {

std::unique_ptr<CImage> cut_again(CImage *source)
{
    int32_t method = 0;
    if ((source->BitsPerPixel() != 8 && source->BitsPerPixel() != 24) || ImgGetBinMethode(&method) != ZOV_OK ||
        method != 0)
        return nullptr;
    std::unique_ptr<CImage> cut(ImageNew());
    if (!cut || ImgConvert2BW(source, IMG_CONV_AUTO_UPPER, 50, 0, IMG_RESENH_NO, cut.get()) != ZOV_OK)
        return nullptr;
    if (ZovGetThreadSettings()->despeckle)
        ClearDust(cut.get()); // as the page was
    return cut;
}

} // namespace

// An image that is made of the grey page when it is asked for, or before.
class GreyPage::Made {
public:
    using Make = std::function<std::unique_ptr<CImage>(CImage *source)>;

    Made(CImage *source, Make make) : source_(source), make_(std::move(make)) {}

    void begin()
    {
        sameSource_ = same_pixels(*source_);
        if (sameSource_)
            part_.emplace([this] { image_ = make_(sameSource_.get()); });
    }
    std::unique_ptr<CImage> take()
    {
        if (!part_)
            return make_(source_);
        part_->finish();
        return std::move(image_);
    }

private:
    CImage *const source_;
    const Make make_;
    std::unique_ptr<CImage> sameSource_, image_; // a bitmap serves one thread
    std::optional<PartBeside> part_;
};

GreyPage::GreyPage(const Context &c)
{
    if (c.patterned) // both would have the squares of the paper again
        return;
    second_ = std::make_unique<Made>(c.greys(), cut_again);
    rules_ = std::make_unique<Made>(c.greys(), [size = c.image->Size(), resolution = c.image->Resolution()](
                                                   CImage *source) { return PaleRules(size, resolution, source); });
}

GreyPage::~GreyPage() = default;

void GreyPage::look_ahead()
{
    for (Made *made : {second_.get(), rules_.get()})
        if (made)
            made->begin();
}

std::unique_ptr<CImage> GreyPage::second_cut() { return second_ ? second_->take() : nullptr; }
std::unique_ptr<CImage> GreyPage::pale_rules() { return rules_ ? rules_->take() : nullptr; }

} // namespace decomp
