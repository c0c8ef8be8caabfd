// The blocks next to each other: above and below, left and right.
#include <algorithm>

#include "Ground/stop_point.h"
#include "Letters/tables/text_page.h"

namespace letters {

namespace {

bool over_each_other(const RECT &a, const RECT &b) { return a.left <= b.right && b.left <= a.right; }

// The first blocks below a block, from left to right; what lies behind one of them is not seen.
void look_down(TextPage &page, size_t place)
{
    TextBlock &block = page.block(page.order[place]);
    const int middle = (block.rect.top + block.rect.bottom) / 2;
    for (size_t k = place + 1; k < page.order.size(); ++k) {
        const RECT &rect = page.block(page.order[k]).rect;
        if (rect.top < middle || !over_each_other(block.rect, rect))
            continue;
        const auto hides = [&](int other) {
            return rect.top > page.block(other).rect.bottom || over_each_other(page.block(other).rect, rect);
        };
        if (std::any_of(block.below.begin(), block.below.end(), hides))
            return;
        const auto behind = std::find_if(block.below.begin(), block.below.end(),
                                         [&](int other) { return page.block(other).rect.left > rect.left; });
        block.below.insert(behind, page.order[k]);
    }
}

bool rule_between(const TextPage &page, const RECT &a, const RECT &b)
{
    const int top = std::min(a.top, b.top), bottom = std::max(a.bottom, b.bottom);
    return std::any_of(page.rules.vertical.begin(), page.rules.vertical.end(), [&](const Rule &rule) {
        return rule.overlap(top, bottom) > 0 && rule.low <= std::max(a.left, b.left) &&
               rule.high >= std::min(a.right, b.right);
    });
}

} // namespace

void find_stacked(TextPage &page)
{
    for (const int i : page.order) {
        page.block(i).above.clear();
        page.block(i).below.clear();
    }
    for (size_t place = 0; place < page.order.size(); ++place) {
        stop_point();
        look_down(page, place);
    }
    for (const int i : page.order)
        for (const int below : page.block(i).below) {
            std::vector<int> &above = page.block(below).above;
            const int top = page.block(i).rect.top;
            if (std::all_of(above.begin(), above.end(), [&](int k) { return page.block(k).rect.bottom < top; }))
                above.clear();
            above.push_back(i);
        }
}

void find_side_by_side(TextPage &page)
{
    size_t start = 0;
    for (const int i : page.order) {
        TextBlock &block = page.block(i);
        block.left = block.right = -1;
        if (!block.candidate)
            continue;
        stop_point();
        const RECT &rect = block.rect;
        while (start < page.order.size() && page.block(page.order[start]).rect.bottom <= rect.top)
            ++start;
        int leftGap = INT32_MAX, rightGap = INT32_MAX;
        for (size_t k = start; k < page.order.size() && page.block(page.order[k]).rect.top < rect.bottom; ++k) {
            const int other = page.order[k];
            const RECT &beside = page.block(other).rect;
            if (other == i || beside.bottom <= rect.top)
                continue;
            if (rule_between(page, rect, beside))
                break;
            if (beside.left >= rect.right && beside.left - rect.right <= rightGap) {
                rightGap = beside.left - rect.right;
                block.right = other;
            } else if (beside.left < rect.left && beside.right <= rect.left && rect.left - beside.right <= leftGap) {
                leftGap = rect.left - beside.right;
                block.left = other;
            }
        }
        for (int *side : {&block.left, &block.right})
            if (*side >= 0 && !page.block(*side).candidate)
                *side = -1;
    }
}

} // namespace letters
