// Boxes that ruling lines form: frames, cells, tables.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "img.h"

class BoxSearch {
public:
    struct Shortest {
        int horizontal, vertical;
    }; // lines that take part

    // `bin` is the black-and-white image of `image`, in whose coordinates the lines are.
    BoxSearch(const CImage *image, CImage *bin, std::span<const tagZOVLINE> horizontal,
              std::span<const tagZOVLINE> vertical, Shortest shortest);

    std::vector<tagZOVBOX> run() const;

private:
    // In the order in which one goes around clockwise. Corner i lies between side i and the next.
    enum Side { Top, Right, Bottom, Left };
    using Sides = std::array<tagZOVLINE, 4>;
    struct Outline {
        Sides sides{};
        std::array<int, 4> indices{-1, -1, -1, -1};
        int found = 0; // sides, the top line included when it was met again
    };

    bool find_box(int top, Sides &box) const;
    Outline clockwise(int top, bool &closed, bool &lost) const;
    Outline anticlockwise(int top) const;
    int next(const Outline &outline, int known, int wanted, int corner) const;
    int nearest(const Outline &outline, int side, bool secondEnd, POINT point) const;
    bool meet(const tagZOVLINE &horizontal, const tagZOVLINE &vertical, int corner) const;

    bool mend_corner(int corner, Sides &box) const;
    bool join_side(int side, const tagZOVLINE &clockwise, const tagZOVLINE &anticlockwise, tagZOVLINE &joined) const;
    int covered(bool horizontal, POINT from, POINT to) const;
    bool find_missing_side(int side, Sides &box) const;
    bool is_mostly_black(POINT from, POINT to) const;

    const CImage *image_;
    CImage *bin_;
    const std::span<const tagZOVLINE> horizontal_, vertical_;
    const Shortest shortest_;
    const int xres_, yres_; // of the caller's image
};
