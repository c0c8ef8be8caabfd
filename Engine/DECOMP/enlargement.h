// A coarse page is decomposed in double size.
//
// The steps take an inch for at least 200 pixels, and see the page reduced to a quarter: at 100 dpi the gutter between
// two columns closes as soon as words are joined. Magazine pages of that resolution are read with 90 to 97 per cent of
// their characters in place, and with 63 to 84 in their own size. Coordinates in the context, ruling lines included,
// are those of the enlarged page from then on; Context::scale brings them back to the zones.
#pragma once

#include <memory>

#include "DECOMP/context.h"

namespace decomp {

class Enlargement {
public:
    explicit Enlargement(Context &);
    ~Enlargement();
    Enlargement(const Enlargement &) = delete;
    Enlargement &operator=(const Enlargement &) = delete;

private:
    Context &c_;
    CImage *const image_, *const difference_; // as they came
    std::unique_ptr<CImage> largeImage_, largeDifference_;
};

} // namespace decomp
