#include "DECOMP/page/page.h"
#include "ImgProc/white_print/dark_boxes.h"
#include "img.h"

namespace decomp {

SecondBinarisation::SecondBinarisation(Context &context, std::unique_ptr<CImage> cut)
    : c_(context), page_(context.image), difference_(std::move(cut))
{
    if (!difference_)
        return;
    if (difference_->Width() != page_->Width() || difference_->Height() != page_->Height() ||
        difference_->BytesPerLine() != page_->BytesPerLine())
        return;
    if (c_.turned)
        c_.turned->clear(difference_.get());
    merge();
}

SecondBinarisation::~SecondBinarisation()
{
    c_.difference = nullptr;
    c_.image = page_;
}

void SecondBinarisation::merge()
{
    merged_.reset(ImageNew());
    if (!merged_ || !merged_->GetImageArea(page_, nullptr, nullptr, IMG_STRETCH_DELETE) ||
        merged_->BytesPerLine() != page_->BytesPerLine())
        return;
    const BitmapLock merged(merged_.get()), difference(difference_.get());
    if (!merged || !difference)
        return;
    const size_t bytes = size_t(page_->BytesPerLine()) * size_t(page_->Height());
    for (size_t i = 0; i < bytes; ++i) {
        const uint8_t both = merged.bits()[i] | difference.bits()[i];
        difference.bits()[i] ^= merged.bits()[i];
        merged.bits()[i] = both;
    }
    c_.image = merged_.get();
    c_.difference = difference_.get();
}

} // namespace decomp
