// Rubber stamps over black print. In black and white the two are one text; their inks tell them apart.
//
// Letters and rules in other shades stand on paper of their own. The ink of a stamp runs into the letters below it, again and
// again.
#pragma once

#include <vector>

#include "IMG/image_calls.h"
#include "ImgProc/black_white/stamp_inks.h"
#include "stamps_over_print.h"

class Stamps {
public:
    explicit Stamps(CImage *page); // of 8 or 24 bits

    bool may_be_any() const { return inks_ != nullptr; }
    bool find(); // whether there is one
    // Takes them out of the page's greys, and answers those that were. What stands on free paper, or may be print, stays to be read.
    std::vector<StampOverPrint> clear_from(CImage &greys) const;

private:
    const LockedPixels page_;
    const int cellSize_;
    std::unique_ptr<StampInks> inks_;
    std::vector<std::vector<POINT>> found_; // their cells
};
