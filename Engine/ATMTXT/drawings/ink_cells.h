// The ink of a page in cells of 8 x 8 pixels, and the strokes that hang together there.
#pragma once

#include <vector>

#include "img.h"
#include "joined_cells.h"

namespace atm {

// Bars of charts are as straight as ruling lines, but thick and solid: no rule takes them.
enum class Ink : uint8_t { NONE, RULE, FREE, SOLID };

class Cells {
public:
    static constexpr int SIZE = 8; // pixels of the black-and-white page

    // `bits` is the page in black and white, which may be larger than the page.
    Cells(CImage &page, CImage &bits);

    RECT all() const { return {0, 0, width_, height_}; }
    Ink &at(int x, int y) { return ink_[size_t(y) * size_t(width_) + size_t(x)]; }

    bool has_ink(const RECT &area) const; // cells

    // All cells with ink that a place on the page touches.
    void mark(const RECT &place, Ink ink);

    RECT of_page(const RECT &place) const;
    RECT on_page(const RECT &cells) const;

private:
    CImage &page_;
    const int width_, height_;
    std::vector<Ink> ink_;
};

// On the black-and-white page.
RECT pixels_of(const RECT &cells, const CImage &bits);

// Of one that is dashed, broken, or a little askew: thin lines along two sides, and nothing between them. `inch` in cells.
bool is_corner_of_frame(const Cells &ink, const RECT &part, int inch);

struct Stroke {
    RECT rect{}; // cells
    int free = 0, rules = 0;
};

// Those that begin in an area, however small; they leave the page.
std::vector<Stroke> take_strokes(Cells &cells, const RECT &area);

} // namespace atm
