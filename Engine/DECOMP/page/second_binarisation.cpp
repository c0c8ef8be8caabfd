#include "DECOMP/page/page.h"
#include "Ground/thread_settings.h"
#include "ImgProc/black_white/dark_boxes.h"
#include "ImgProc/page_for_reading.h"
#include "img.h"
#include "imgapi.h"
#include "imgproc.h"

namespace decomp {

SecondBinarisation::SecondBinarisation(Context &context) : c_(context), page_(context.image)
{
    CImage *source = c_.greys();
    int32_t method = 0;
    if ((source->BitsPerPixel() != 8 && source->BitsPerPixel() != 24) || ImgGetBinMethode(&method) != ZOV_OK ||
        method != 0)
        return;
    difference_.reset(ImageNew());
    if (!difference_ || ImgConvert2BW(source, IMG_CONV_AUTO_UPPER, 50, 0, IMG_RESENH_NO, difference_.get()) != ZOV_OK)
        return;
    if (ZovGetThreadSettings()->despeckle)
        ClearDust(difference_.get()); // as the page was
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
