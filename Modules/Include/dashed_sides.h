/* Dashes or dots in a line, as coupons and tickets have them around them, for the library and its modules. */
#ifndef DASHED_SIDES_H
#define DASHED_SIDES_H

#ifdef __cplusplus
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

/* The upright ones; level ones are found where boxes come turned. */
template <class Box>
class DashedSides {
public:
    struct Side {
        std::vector<uint32_t> dashes; /* from top to bottom */
        Box first, last;
        int length() const { return last.bottom - first.top; }
    };

    /* Boxes come from top to bottom, each with a number of the caller. */
    void add(uint32_t number, const Box &box)
    {
        constexpr int STRIP = 4; /* pixels that a side may move from dash to dash */
        const size_t strip = size_t(box.left + box.right) / 2 / STRIP + 1;
        if (open_.size() < strip + 2)
            open_.resize(strip + 2);
        size_t side = 0;
        for (const size_t near : {strip, strip - 1, strip + 1})
            if (!side && open_[near] && goes_on(sides_[open_[near] - 1].last, box))
                side = open_[near];
        if (!side) {
            sides_.push_back({{}, box, box});
            side = sides_.size();
        }
        sides_[side - 1].dashes.push_back(number);
        sides_[side - 1].last = box;
        open_[strip] = side;
    }

    const std::vector<Side> &all() const { return sides_; }

private:
    static bool goes_on(const Box &last, const Box &dash)
    {
        constexpr float GAP = 1.5f, UNEVEN = 1.5f; /* heights of a dash */
        const int gap = dash.top - last.bottom;
        const float height = float(std::max(int(last.bottom - last.top), 2));
        return gap > 0 && float(gap) <= GAP * height && float(dash.bottom - dash.top) <= UNEVEN * height &&
               dash.left < last.right && last.left < dash.right;
    }

    std::vector<Side> sides_;
    std::vector<size_t> open_; /* the last side in each strip of the page, from 1 */
};

#endif
#endif
