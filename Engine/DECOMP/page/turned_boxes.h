// White print on dark boxes is text like any other.
//
// While a TurnedBoxes lives, the steps see a copy of the page on which such boxes are black on white; the page itself
// stays as it is. The host can switch this off together with the inversion of zones.
#pragma once

#include <memory>

#include "DECOMP/page/context.h"
#include "Ground/thread_settings.h"
#include "ImgProc/white_print/dark_boxes.h"
#include "imgapi.h"

namespace decomp {

class TurnedBoxes {
public:
    explicit TurnedBoxes(Context &context) : c_(context), page_(context.image)
    {
        if (ZovGetThreadSettings()->invert != IMG_INVERT_AUTO)
            return;
        boxes_ = dark_boxes_of(c_.image, c_.greys(), IMG_RESENH_NO);
        if (boxes_->empty())
            return;
        copy_.reset(ImageNew());
        if (!copy_ || !copy_->GetImageArea(c_.image, nullptr, nullptr, IMG_STRETCH_DELETE))
            return;
        boxes_->turn(copy_.get());
        c_.image = copy_.get();
        c_.turned = boxes_.get();
    }
    ~TurnedBoxes()
    {
        c_.image = page_;
        c_.turned = nullptr;
    }

private:
    Context &c_;
    CImage *page_;
    std::shared_ptr<const DarkBoxes> boxes_;
    std::unique_ptr<CImage> copy_;
};

} // namespace decomp
