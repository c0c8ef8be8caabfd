// Dashed frames are ruling lines, as coupons, tickets and visiting cards have them.
//
// While a SolidDashes lives, the steps see a copy of the page on which such lines are solid; the page itself stays as it is.
#pragma once

#include <memory>

#include "DECOMP/page/context.h"

namespace decomp {

class SolidDashes {
public:
    explicit SolidDashes(Context &);
    ~SolidDashes() { c_.image = page_; }
    SolidDashes(const SolidDashes &) = delete;
    SolidDashes &operator=(const SolidDashes &) = delete;

private:
    Context &c_;
    CImage *const page_;
    std::unique_ptr<CImage> copy_;
};

} // namespace decomp
