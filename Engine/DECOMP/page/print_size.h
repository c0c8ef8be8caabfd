// Every page is decomposed at one resolution, so that its print has one size.
//
// The steps see the page reduced to a quarter, join what stands some of those pixels apart, and take an inch for 200 to
// 600 pixels: the same sheet fell into other blocks with each scanner's resolution. Coordinates in the context, ruling
// lines included, are those of the resized page from then on; Context::scale brings them back to the zones.
#pragma once

#include <memory>

#include "DECOMP/page/context.h"

namespace decomp {

class PrintSize {
public:
    explicit PrintSize(Context &);
    PrintSize(Context &, double factor); // in another size all the same
    ~PrintSize();
    PrintSize(const PrintSize &) = delete;
    PrintSize &operator=(const PrintSize &) = delete;

private:
    Context &c_;
    CImage *const image_, *const difference_; // as they came
    std::unique_ptr<CImage> resizedImage_, resizedDifference_;
};

} // namespace decomp
