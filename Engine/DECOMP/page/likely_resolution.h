// The page with a resolution that fits its print: where the file's figure is wrong, the steps see the same pixels with
// the likely one (IMG/likely_resolution.h). The image itself keeps its figure.
#pragma once

#include <memory>

#include "DECOMP/page/context.h"

class BitmapLock;

namespace decomp {

class LikelyResolution {
public:
    explicit LikelyResolution(Context &);
    ~LikelyResolution();
    LikelyResolution(const LikelyResolution &) = delete;
    LikelyResolution &operator=(const LikelyResolution &) = delete;

private:
    Context &c_;
    CImage *const page_; // as it came
    std::unique_ptr<BitmapLock> lock_;
    std::unique_ptr<CImage> view_; // of the page's pixels
};

} // namespace decomp
