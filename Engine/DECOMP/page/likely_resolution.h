// The page with a resolution that fits its print: where the file's figure is wrong, the steps see the same pixels with
// the likely one (IMG/likely_resolution.h).
#pragma once

#include "DECOMP/page/context.h"
#include "DECOMP/page/page.h"
#include "IMG/likely_resolution.h"

namespace decomp {

class LikelyResolution {
public:
    explicit LikelyResolution(Context &context) : c_(context), page_(context.image), view_(*context.image)
    {
        if (&view_.image() == page_)
            return;
        c_.image = &view_.image();
        MeasurePage(c_);
    }
    ~LikelyResolution() { c_.image = page_; }
    LikelyResolution(const LikelyResolution &) = delete;
    LikelyResolution &operator=(const LikelyResolution &) = delete;

private:
    Context &c_;
    CImage *const page_; // as it came
    const InSizeOfPrint view_;
};

} // namespace decomp
