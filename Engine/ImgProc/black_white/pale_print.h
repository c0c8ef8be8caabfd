// Grey and coloured print beside black print, which a threshold between black ink and paper loses.
#pragma once

#include <memory>
#include <vector>

#include "IMG/pixel_rows.h"
#include "ImgProc/black_white/local_thresholds.h"
#include "img.h"

// Takes lines of the page that are cut twice more: close below the paper, where all print is black and letters are too
// bold, and so dark that only black ink is left.
class PalePrint {
public:
    PalePrint(SIZE size, SIZE resolution);

    void take(int y, const LocalThresholds::CutLine &line);
    // What is not black ink and stands in a row as letters do becomes black on the page.
    void add_to(CImage *page);

private:
    uint64_t *dark_line(int y) { return dark_.data() + (y + 1) * pitch_ + 1; }
    void spread(int y, int from);
    bool take_out_black();
    bool is_piece(const BitmapView &pale, const RECT &box) const;

    const std::unique_ptr<CImage> pale_;
    const int bytes_, words_, pitch_;
    std::vector<uint64_t> dark_;      // with a white word before and after each line, and a white line above and below
    std::vector<uint8_t> thresholds_; // one for each cell, which cut the pale print
};
