// The shades of a grey page: its paper, tints and photographs, and what is lighter or darker than all of them.
#pragma once

#include <vector>

#include "ImgProc/black_white/line_levels.h"

class PageLevels {
public:
    explicit PageLevels(CImage *source); // looks at some of its lines

    int paper() const { return paper_; }
    int below_paper() const { return paper_ * 4 / 5; }

    // Of a photograph that fills the page the usual shade is taken for paper, and white print is far lighter. 0 elsewhere.
    int white() const;
    // The same for black print, which is white in the page's negative.
    int white_of_negative() const;

    // An even tint is a peak among the levels that the edges of letters have.
    bool has_tint() const;
    // A quarter of the page is neither dark nor light, over the height of a small line: a bar in a tint that may change.
    bool has_bar() const;
    // A third of the page is shaded, over three quarters of an inch. Between lines of text there is paper.
    bool has_photograph() const;

private:
    int paper_level() const;
    uint32_t least_print() const;
    template <class Fits>
    bool has_rows(int height, Fits fits) const;

    std::vector<LevelCounts> lines_;
    LevelCounts all_{};
    const int resolution_;
    int paper_ = 255;
};
