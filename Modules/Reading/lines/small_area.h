// The pixels of a small area, to look at one by one.
#pragma once

#include <algorithm>
#include <vector>

#include "lines/ink.h"

namespace reading {

class Pixels {
public:
    explicit Pixels(const Box &area)
        : area_(area), black_(size_t(std::max(0, area.width())) * size_t(std::max(0, area.height())))
    {
    }

    void add(const Run &run)
    {
        if (run.y < area_.top || run.y >= area_.bottom)
            return;
        for (int x = std::max(run.left, area_.left); x < std::min(run.right, area_.right); ++x)
            black_[place(x, run.y)] = true;
    }
    const Box &area() const { return area_; }
    bool at(int x, int y) const { return black_[place(x, y)]; }
    bool any(const Box &part) const
    {
        for (int y = part.top; y < part.bottom; ++y)
            for (int x = part.left; x < part.right; ++x)
                if (at(x, y))
                    return true;
        return false;
    }
    int count() const { return int(std::count(black_.begin(), black_.end(), true)); }
    Box ink() const
    {
        Box box;
        for (int y = area_.top; y < area_.bottom; ++y)
            for (int x = area_.left; x < area_.right; ++x)
                if (at(x, y))
                    box.add({x, y, x + 1, y + 1});
        return box;
    }

private:
    size_t place(int x, int y) const { return size_t(y - area_.top) * size_t(area_.width()) + size_t(x - area_.left); }

    Box area_;
    std::vector<bool> black_;
};

} // namespace reading
