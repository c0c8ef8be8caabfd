// The straight line that follows a broken one best, over its whole length and not only at its corners.
#pragma once

#include "geometry.h"

class PolylineFit {
public:
    void add(const IMG3D_SEGMENT &s)
    {
        if (pieces_++ == 0)
            origin_ = left_ = right_ = s.x1;
        const double x1 = s.x1 - origin_, x2 = s.x2 - origin_, length = x2 - x1;
        one_ += length;
        x_ += (x2 * x2 - x1 * x1) / 2;
        xx_ += (x2 * x2 * x2 - x1 * x1 * x1) / 3;
        y_ += (s.y1 + s.y2) * length / 2;
        xy_ += (2 * x1 * s.y1 + x1 * s.y2 + x2 * s.y1 + 2 * x2 * s.y2) * length / 6;
        left_ = std::min(left_, s.x1), right_ = std::max(right_, s.x2);
    }

    int pieces() const { return pieces_; }

    // The line from the leftmost to the rightmost point.
    bool solve(IMG3D_SEGMENT &line) const
    {
        const double determinant = one_ * xx_ - x_ * x_;
        if (!(determinant > 0))
            return false;
        const double slope = (one_ * xy_ - x_ * y_) / determinant, start = (xx_ * y_ - x_ * xy_) / determinant;
        line = {left_, start + slope * (left_ - origin_), right_, start + slope * (right_ - origin_)};
        return true;
    }

private:
    int pieces_ = 0;
    double origin_ = 0, left_ = 0, right_ = 0;
    double one_ = 0, x_ = 0, xx_ = 0, y_ = 0, xy_ = 0;
};
