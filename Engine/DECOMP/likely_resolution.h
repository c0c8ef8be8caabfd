// The page with a resolution that fits its letters.
//
// Scanners, fax and mail programs write wrong figures into their files, and every step of the layout counts in parts
// of an inch. Where another resolution makes the page common paper, or the letters would be far smaller or larger than
// common print, the steps see the same pixels with the resolution that fits. The image itself keeps its figure.
#pragma once

#include <memory>

#include "DECOMP/context.h"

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
