#include "IMG/likely_resolution.h"

#include "DECOMP/page/page.h"
#include "img.h"

namespace decomp {

LikelyResolution::LikelyResolution(Context &context) : c_(context), page_(context.image)
{
    const SIZE likely = resolution_of_print(*page_);
    if (likely.cx == page_->XRes() && likely.cy == page_->YRes())
        return;
    lock_ = std::make_unique<BitmapLock>(page_);
    if (!*lock_)
        return;
    tagIMAGE pixels{};
    pixels.bits = lock_->bits();
    pixels.width = page_->Width();
    pixels.height = page_->Height();
    pixels.bytesPerLine = page_->BytesPerLine();
    pixels.xres = likely.cx;
    pixels.yres = likely.cy;
    pixels.bitsPerPixel = 1;
    view_ = std::make_unique<CImage>();
    if (!view_->Attach(pixels))
        return;
    c_.image = view_.get();
    MeasurePage(c_);
}

LikelyResolution::~LikelyResolution() { c_.image = page_; }

} // namespace decomp
