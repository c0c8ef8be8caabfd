// Rubber stamps. Over black print the two are one text in black and white; their inks tell them apart.
//
// Letters and rules in other shades stand on paper of their own, and level. The ink of a stamp runs into the letters below it, again
// and again, or its lines are slanted.
#pragma once

#include <optional>
#include <vector>

#include "IMG/image_calls.h"
#include "ImgProc/overprint/stamp_removal.h"
#include "stamps_over_print.h"

struct StampCells {
    std::vector<POINT> cells;
    bool touchesPrint;
    std::optional<double> slope; // degrees, of slanted lines
};

class Stamps {
public:
    explicit Stamps(CImage *page); // of 8 or 24 bits

    bool may_be_any() const { return inks_ != nullptr; }
    bool find(); // whether there is one
    // Takes them out of the page's greys, and answers those that were. What may be print stays to be read.
    std::vector<StampOverPrint> clear_from(CImage &greys) const;

private:
    int size_of_cells() const;
    PixelMap pixels_of(const StampCells &stamp) const;
    double slope_of(const StampCells &stamp) const; // 0 where it has no lines

    CImage *const image_;
    const LockedPixels page_;
    const std::unique_ptr<StampInks> inks_;
    int cellSize_ = 0; // pixels
    std::vector<StampCells> found_;
};
