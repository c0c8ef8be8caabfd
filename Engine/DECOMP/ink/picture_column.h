// The place where the pictures of a list stand below each other, on the page as it came. All lengths are those of the reduced page.
//
// Some of them are known. Pale ones leave hardly anything in black and white, light parts of others are missing there, and text may
// touch them; but all stand between the same edges, with paper or a ruling line between one and the next.
#pragma once

#include <utility>
#include <vector>

#include "DECOMP/page/page.h"
#include "img.h"

namespace decomp {

// A part of that page, as small as the reduced one.
class Greys {
public:
    Greys(const Context &, const RECT &place);
    int height() const { return height_; } // 0 when there are none
    int level(int x, int y) const;

private:
    CImage greys_;
    int height_ = 0;
};

class PictureColumn {
public:
    // `known`: at least one. The column may go on above and below `place`.
    PictureColumn(const Context &, RECT place, const std::vector<RECT> &known);

    void leave_out(const RECT &);

    // As wide as the column, and about as high.
    std::vector<RECT> pictures(int height) const;

private:
    struct Rows {
        int top, bottom;
    };
    bool holds_letters(const RECT &) const;
    bool is_text(const Rows &) const;
    Rows without_text(const Rows &) const;
    bool is_picture(const std::vector<Rows> &, int height) const;
    RECT rect_of(const std::vector<Rows> &) const;
    int mean_of(int y) const;
    int paper_at(int y) const;
    bool is_inked(int y) const;
    void find_paper(const std::vector<RECT> &known);
    void leave_out_rules();

    const Context &c_;
    const RECT place_;
    Greys greys_;
    const std::vector<RECT> bars_;
    std::vector<int> means_;                 // of the rows
    std::vector<std::pair<int, int>> paper_; // rows, and its levels there
    std::vector<bool> inked_;                // rows
};

// Those that stand below the first one, and it: they leave `pictures`, which are sorted by top. `goes_on(above, below)` tells two
// that follow each other.
template <class GoesOn>
std::vector<RECT> TakeColumn(std::vector<RECT> &pictures, GoesOn goes_on)
{
    std::vector<RECT> column = {pictures.front()}, others;
    for (auto picture = pictures.begin() + 1; picture != pictures.end(); ++picture)
        (goes_on(column.back(), *picture) ? column : others).push_back(*picture);
    pictures = std::move(others);
    return column;
}

} // namespace decomp
