// A second, more careful binarisation of a grey page.
//
// While one lives, the steps see what either of the two found, and Context::difference tells where they disagree: there are
// shades, and a text block with many of them is a picture. The page itself stays as it is; others use it.
#pragma once

#include <memory>

#include "DECOMP/page/context.h"

namespace decomp {

class SecondBinarisation {
public:
    SecondBinarisation(Context &, std::unique_ptr<CImage> cut); // null: there is none
    ~SecondBinarisation();
    SecondBinarisation(const SecondBinarisation &) = delete;
    SecondBinarisation &operator=(const SecondBinarisation &) = delete;

private:
    void merge();

    Context &c_;
    CImage *const page_; // as it came
    std::unique_ptr<CImage> difference_, merged_;
};

} // namespace decomp
