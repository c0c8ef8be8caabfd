// Holes of a punch are no text: one beside a list would be a cell of it, in which the number of the row is lost.
//
// While a WithoutHoles lives, the steps see a copy of the page on which there are none; the page itself stays as it is.
#pragma once

#include <memory>

#include "DECOMP/page/context.h"

namespace decomp {

class WithoutHoles {
public:
    explicit WithoutHoles(Context &);
    ~WithoutHoles() { c_.image = page_; }
    WithoutHoles(const WithoutHoles &) = delete;
    WithoutHoles &operator=(const WithoutHoles &) = delete;

private:
    Context &c_;
    CImage *const page_;
    std::unique_ptr<CImage> copy_;
};

} // namespace decomp
