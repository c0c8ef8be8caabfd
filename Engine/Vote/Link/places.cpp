// Which of two paired fragments does not belong where its engine put it.
//
// A fragment that belongs to its place stands beside its neighbours, at their height and not far away, and does not reach
// into the next line.
#include <algorithm>
#include <cstdlib>

#include "Vote/Link/ordering.h"

namespace voting::link {

// What stands before and behind a fragment in its line, but for marks and whatever is out of order itself.
struct Ordering::Neighbours {
    Box box;              // of both; empty: there is none
    int32_t distance = 0; // between the centres, to the nearer one

    bool any() const { return !box.empty(); }
};

Ordering::Neighbours Ordering::neighbours(int s) const
{
    const Side &own = side(s);
    const CFragment &fragment = chosen(s);
    const CVoteRes &objects = own.result();
    const auto counts = [&](uint32_t i) {
        const CVStrI text = objects[i];
        return !(own.links().GetDiff(i) & (DIFF_ORDER | DIFF_ALONE)) && !is_mark(objects.GetString(text), text.length);
    };
    const auto centre = [](const Box &box) { return (box.left + box.right) / 2; };
    Neighbours found;
    int32_t distances[2];
    int number = 0;
    const auto take = [&](const Box &box, bool beside) {
        found.box = found.box.united(box);
        distances[number++] = beside ? std::abs(centre(box) - centre(fragment.box)) : 0;
    };
    for (uint32_t i = fragment.first; i-- > 0 && !objects[i].Has(VOTE_LINE_END);)
        if (counts(i)) {
            take(objects[i], Box(objects[i]).right <= fragment.box.left);
            break;
        }
    for (uint32_t i = fragment.end(); i && i < objects.GetObjNum() && !objects[i - 1].Has(VOTE_LINE_END); ++i)
        if (counts(i)) {
            take(objects[i], Box(objects[i]).left >= fragment.box.right);
            break;
        }
    if (number)
        found.distance = number == 2 ? std::min(distances[0], distances[1]) : distances[0];
    return found;
}

void Ordering::decide()
{
    const Neighbours near[2] = {neighbours(0), neighbours(1)};
    const bool straddles[2] = {side(0).straddles(pair_.at[0]), side(1).straddles(pair_.at[1])};
    int32_t gap[2], shared[2], height[2];
    for (int s : {0, 1}) {
        const Box &box = chosen(s).box, &other = near[s].box;
        gap[s] = std::max(box.left, other.left) - std::min(box.right, other.right);
        shared[s] = near[s].any() ? std::max(box.overlap(other), 0) : 0;
        height[s] = box.height();
    }
    if (near[0].any() && near[1].any()) {
        const int32_t unit = (near[0].box.height() + height[0] + near[1].box.height() + height[1]) / 6;
        const bool far = gap[0] > 3 * unit || gap[1] > 3 * unit;
        for (int s : {0, 1}) {
            const int o = 1 - s;
            const int32_t distance = near[s].distance;
            const bool isFar =
                distance > 6 * height[s] || (distance > (2 * near[s].box.height() + height[s]) / 3 && shared[o] > unit);
            outOfPlace_[s] = far ? straddles[s] && !straddles[o]
                                 : (!shared[s] && (shared[o] > unit || (shared[o] && !straddles[o]))) ||
                                       (!straddles[o] && shared[o] && isFar);
        }
    } else {
        const int32_t unit = (near[0].box.height() + height[0] + near[1].box.height() + height[1]) / 6;
        for (int s : {0, 1}) {
            outOfPlace_[s] = !near[s].any() && !side(s).isSureOfLine(pair_.at[s]);
            if (outOfPlace_[s] && near[1 - s].any() && shared[1 - s] <= unit) { // a speck above a line is no part of it
                outOfPlace_[0] = outOfPlace_[1] = false;
                return;
            }
        }
        const bool single = groups_[0].size() == 1 && groups_[1].size() == 1 && !straddles[0] && !straddles[1];
        Box lines[2];
        if (!outOfPlace_[0] && !outOfPlace_[1] && single && side(0).lineBox(side(0).lineIndex(pair_.at[0]), lines[0]) &&
            side(1).lineBox(side(1).lineIndex(pair_.at[1]), lines[1])) {
            const int64_t a = int64_t(lines[0].height()) * height[1], b = int64_t(lines[1].height()) * height[0];
            outOfPlace_[a > b ? 0 : 1] = true;
        }
    }
    if (!outOfPlace_[0] || !outOfPlace_[1])
        return;
    if (near[0].any())
        outOfPlace_[0] = near[1].any() || !shared[0];
    else if (near[1].any())
        outOfPlace_[1] = !shared[1];
    else {
        const std::optional<bool> a = misfits(0), b = misfits(1);
        if (a && b) {
            outOfPlace_[0] = *a;
            outOfPlace_[1] = *b;
        }
    }
}

// Nobody knows of a fragment that is alone on its line.
std::optional<bool> Ordering::misfits(int s) const
{
    const std::vector<CFragment> &all = side(s).fragments;
    const uint32_t own = pair_.at[s];
    const Box &box = all[own].box;
    Group mates;
    for (uint32_t i = 0; i < all.size(); ++i)
        if (i != own && all[i].box.overlap(box) > 0)
            mates.push_back(i);
    if (mates.empty())
        return std::nullopt;
    if (all[mates.front()].box.left > box.right)
        return own > mates.front();
    if (all[mates.back()].box.right < box.left)
        return own < mates.back();
    for (size_t i = mates.size() - 1; i-- > 0;)
        if (all[mates[i]].box.right < box.left && all[mates[i + 1]].box.left > box.right)
            return own < mates[i] || own > mates[i + 1];
    return true;
}

} // namespace voting::link
