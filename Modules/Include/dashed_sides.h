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

    /* Dots leave more room than dashes: `dotsApart` pixels at most. */
    explicit DashedSides(float dotsApart = 0) : dotsApart_(dotsApart) {}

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
        const bool passesBy = !side && open_[strip] && is_near(sides_[open_[strip] - 1].last, box);
        if (!side) {
            sides_.push_back({{}, box, box});
            side = sides_.size();
        }
        sides_[side - 1].dashes.push_back(number);
        sides_[side - 1].last = box;
        if (!passesBy) /* a dot of a line that crosses the side */
            open_[strip] = side;
    }

    const std::vector<Side> &all() const { return sides_; }

private:
    static float height(const Box &dash) { return float(std::max(int(dash.bottom - dash.top), 2)); }

    bool is_near(const Box &last, const Box &dash) const
    {
        constexpr float DASHES = 1.5f, DOTS = 2.5f; /* heights of one */
        const float h = height(last);
        return float(dash.top - last.bottom) <= std::max(DASHES * h, std::min(DOTS * h, dotsApart_));
    }

    bool goes_on(const Box &last, const Box &dash) const
    {
        constexpr float UNEVEN = 1.5f, FRAYED = 1; /* pixels */
        return dash.top > last.bottom && is_near(last, dash) &&
               float(dash.bottom - dash.top) <= UNEVEN * height(last) + FRAYED && dash.left < last.right &&
               last.left < dash.right;
    }

    float dotsApart_;
    std::vector<Side> sides_;
    std::vector<size_t> open_; /* the last side in each strip of the page, from 1 */
};

#endif
#endif
