// The largest free rectangles end at texts on all sides: each is as high as the lowest column of free cells above its last row. One
// walk along that row finds all of them, and sums of the ink tell at once how much each holds.
#include "ATMTXT/ink_between_texts.h"

#include <vector>

#include "rects.h"

namespace atm {

namespace {

class InkSums {
public:
    InkSums(Cells &ink, const RECT &area) : area_(area), sums_(size_t(Width(area) + 1) * size_t(Height(area) + 1))
    {
        each_cell(area, [&](int x, int y) {
            at(x + 1, y + 1) = (ink.at(x, y) != Ink::NONE) + at(x, y + 1) + at(x + 1, y) - at(x, y);
        });
    }

    int in(const RECT &r)
    {
        return at(r.right, r.bottom) - at(r.left, r.bottom) - at(r.right, r.top) + at(r.left, r.top);
    }

private:
    int &at(int x, int y) { return sums_[size_t(y - area_.top) * size_t(Width(area_) + 1) + size_t(x - area_.left)]; }

    const RECT area_;
    std::vector<int> sums_; // of all cells above and to the left
};

RECT around_ink(Cells &ink, const RECT &area)
{
    RECT around{};
    each_cell(area, [&](int x, int y) {
        if (ink.at(x, y) != Ink::NONE)
            around = Hull(around, {x, y, x + 1, y + 1});
    });
    return around;
}

} // namespace

RECT most_ink_between_texts(Cells &ink, Cells &texts, const RECT &area)
{
    struct Begun {
        int left, height;
    };
    InkSums sums(ink, area);
    RECT best{};
    int most = 0;
    std::vector<int> free(size_t(Width(area)) + 1); // cells above each column; the one behind the last has none
    std::vector<Begun> begun;
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x <= area.right; ++x) {
            int &height = free[size_t(x - area.left)];
            height = x < area.right && texts.at(x, y) == Ink::NONE ? height + 1 : 0;
            int left = x;
            for (; !begun.empty() && begun.back().height >= height; begun.pop_back()) {
                left = begun.back().left;
                const RECT rect{left, y + 1 - begun.back().height, x, y + 1};
                if (const int found = sums.in(rect); found > most) {
                    most = found;
                    best = rect;
                }
            }
            if (height > 0)
                begun.push_back({left, height});
        }
    }
    return around_ink(ink, best);
}

} // namespace atm
