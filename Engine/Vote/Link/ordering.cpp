/*
 * Takes the open fragments of side 0 that are out of order one at a time until none waits, then
 * mends the ends of lines and words on both sides. A pass gathers the linked group, has a pair and
 * its misplaced side determined, and leaves the statuses and the move to settle. Groups and pair
 * hold places in the fragment vectors, so they are good for one pass and go stale once a move
 * inserts or shifts something. Each pass must change the fragment's status, or the next round
 * closes it as CHECKED.
 */
#include "Vote/Link/ordering.h"

#include <algorithm>

#include "Ground/stop_point.h"

namespace voting::link {

// `value` must be in the list. The result counts places in the list, with `end` exclusive: for 3
// in {2, 3, 4, 7} it is {0, 3}.
Run run_of(const Group &sorted, uint32_t value)
{
    size_t first = size_t(std::find(sorted.begin(), sorted.end(), value) - sorted.begin()), end = first + 1;
    while (first > 0 && sorted[first - 1] + 1 == sorted[first])
        --first;
    while (end < sorted.size() && sorted[end - 1] + 1 == sorted[end])
        ++end;
    return {first, end};
}

void Ordering::run()
{
    puzzleInitials();
    uint32_t last = VOTE_NONE;
    for (uint32_t fragment; next(fragment);) {
        stop_point();
        CFragment &open = side(0).fragments[fragment];
        if (open.first == last) { // the last pass could not settle it
            open.status = CFragment::CHECKED;
            continue;
        }
        // Remembered by object number, since a pass can shift the fragment's place.
        last = open.first;
        pass(fragment);
    }
    finish();
}

bool Ordering::next(uint32_t &fragment)
{
    const Side &a = side(0);
    const auto waits = [&](const CFragment &one) {
        if (one.status != CFragment::OPEN || !(one.difference & DIFF_ORDER))
            return false;
        for (uint32_t i = one.first; i < one.end(); ++i)
            if (a.has_partner(i))
                return true;
        return false;
    };
    const auto at = std::find_if(a.fragments.begin(), a.fragments.end(), waits);
    fragment = uint32_t(at - a.fragments.begin());
    return at != a.fragments.end();
}

void Ordering::pass(uint32_t fragment)
{
    Side &a = side(0), &b = side(1);
    groups_[0].clear();
    groups_[1].clear();
    if (!b.connect(a, a.fragments[fragment], groups_[1])) {
        a.fragments[fragment].status = CFragment::CHECKED;
        return;
    }
    close_groups();
    a.findLines();
    b.findLines();
    outOfPlace_[0] = outOfPlace_[1] = byInitial_ = false;
    if (!find_accent() && !find_initial()) {
        if (!choose())
            return;
        decide();
    }
    settle();
}

// Everything that is linked with the first fragment, over any number of steps.
void Ordering::close_groups()
{
    // The sides take turns. Once one side gains nothing, the other has nothing new to follow, so
    // both are complete.
    for (int s = 0;; s = 1 - s) {
        Group &group = groups_[s];
        const Group others = groups_[1 - s];
        const size_t before = group.size();
        for (size_t i = others.size(); i-- > 0;)
            side(s).connect(side(1 - s), side(1 - s).fragments[others[i]], group);
        if (group.size() == before)
            return;
    }
}

void Ordering::settle()
{
    // Read before the groups are settled, which changes the statuses. If both sides or neither are
    // out of place, there is no telling which to move, and the group is just CHECKED.
    const bool open = chosen(0).status == CFragment::OPEN && chosen(1).status == CFragment::OPEN;
    const bool moves = outOfPlace_[0] != outOfPlace_[1];
    for (int s : {0, 1})
        side(s).settle(groups_[s], open && !moves ? CFragment::CHECKED : CFragment::LINKED);
    if (open && moves)
        move(outOfPlace_[0] ? 0 : 1);
}

namespace {

// Deleted fragments in the order of their objects; those between them keep their order.
void adjustDeletedFragments(std::vector<CFragment> &fragments)
{
    for (size_t i = 0; i < fragments.size(); ++i) {
        if (fragments[i].status != CFragment::DELETED)
            continue;
        // The lowest deleted one is rotated to place i and the rest shift back by one: deleted 5,
        // kept 4, deleted 3 becomes 3, 5, 4.
        size_t lowest = i;
        for (size_t k = i; k < fragments.size(); ++k)
            if (fragments[k].status == CFragment::DELETED && fragments[k].first < fragments[lowest].first)
                lowest = k;
        const auto begin = fragments.begin();
        std::rotate(begin + ptrdiff_t(i), begin + ptrdiff_t(lowest), begin + ptrdiff_t(lowest) + 1);
    }
}

} // namespace

void Ordering::finish()
{
    const auto untouched = [](const Side *side) {
        return std::all_of(side->fragments.begin(), side->fragments.end(), [](const CFragment &fragment) {
            return fragment.status == CFragment::OPEN || fragment.status == CFragment::CHECKED;
        });
    };
    if (!untouched(sides_[0]) || !untouched(sides_[1]))
        for (Side *side : sides_) {
            side->findLines();
            side->correctLineEnds();
            side->correctWordEnds();
        }
    for (Side *side : sides_)
        adjustDeletedFragments(side->fragments);
}

} // namespace voting::link
