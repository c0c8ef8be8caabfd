// Blobs that stand closely above each other are one letter. Those farther apart are, too, when together they are no higher than
// the letters that came out so. What is joined wrongly is a mark with its letter, or two letters of one line.
#include <algorithm>
#include <numeric>
#include <tuple>
#include <utility>

#include "joined_numbers.h"
#include "lines/lines.h"

namespace reading {
namespace {

struct Gap {
    int rows; // 0 and less: one reaches into the box of the other
    uint32_t above, below;
};

// Between blobs that share columns, the smallest first.
std::vector<Gap> find_gaps(const Ink &ink, int highest, int widest)
{
    const auto place = [&](uint32_t i) { return std::pair(ink.blobs[i].box.top, ink.blobs[i].box.left); };
    std::vector<uint32_t> order(ink.blobs.size());
    std::iota(order.begin(), order.end(), 0u);
    std::ranges::sort(order, {}, place);
    std::vector<Gap> gaps;
    for (uint32_t above = 0; above < order.size(); ++above) {
        const Box &box = ink.blobs[above].box;
        for (int top = box.bottom - 1; top <= box.bottom + highest; ++top)
            for (auto i = std::ranges::lower_bound(order, std::pair(top, box.left - widest), {}, place);
                 i != order.end() && place(*i) < std::pair(top, box.right); ++i)
                if (*i != above && ink.blobs[*i].box.right > box.left)
                    gaps.push_back({top - box.bottom, above, *i});
    }
    std::ranges::stable_sort(gaps, {}, &Gap::rows);
    return gaps;
}

struct Letters {
    Ink wholes;                  // their boxes and areas
    std::vector<int> pieces;     // height of the highest piece
    std::vector<uint32_t> homes; // the letter of each blob
};

// Gaps of more than `near` rows are closed where the letter stays within `highest`.
Letters join_pieces(const Ink &ink, int near, int far, int highest)
{
    constexpr int WIDEST = 8; // times as wide as the letters are high: several that touch
    std::vector<Blob> wholes = ink.blobs;
    JoinedNumbers groups(wholes.size());
    for (const Gap &gap : find_gaps(ink, far, WIDEST * std::max(far, highest))) {
        const uint32_t a = groups.find(gap.above), b = groups.find(gap.below);
        Box box = wholes[a].box;
        box.add(wholes[b].box);
        if (a == b || (gap.rows > near && box.height() > highest))
            continue;
        groups.join(a, b);
        const int area = wholes[a].area + wholes[b].area;
        wholes[groups.find(a)] = {box, area, 0, 0};
    }
    Letters letters;
    for (uint32_t i = 0; i < ink.blobs.size(); ++i) {
        const uint32_t first = groups.find(i);
        if (first == i) {
            letters.homes.push_back(uint32_t(letters.pieces.size()));
            letters.wholes.blobs.push_back({wholes[i].box, wholes[i].area, 0, 0});
            letters.pieces.push_back(0);
        } else {
            letters.homes.push_back(letters.homes[first]);
        }
        int &highestPiece = letters.pieces[letters.homes[i]];
        highestPiece = std::max(highestPiece, ink.blobs[i].box.height());
    }
    return letters;
}

// A letter beside specks has a piece that is nearly as high, and letters of two lines are a narrow one together.
bool are_many_broken(const Letters &letters, int height)
{
    constexpr int MANY = 4;   // one letter of so many; in a dark copy one in five touches the line below
    constexpr int FEWEST = 5; // broken ones: beside a picture its pieces may be all that is as high
    constexpr int NARROW = 3; // times as high as wide
    constexpr int DUST = 50;  // specks for each letter, more than any printer has dots for it
    int broken = 0, all = 0;
    for (size_t i = 0; i < letters.pieces.size(); ++i)
        if (const Box &box = letters.wholes.blobs[i].box; 3 * box.height() >= 2 * height) {
            ++all;
            broken += 4 * letters.pieces[i] < 3 * box.height() && box.height() < NARROW * box.width();
        }
    return broken >= FEWEST && MANY * broken > all && letters.homes.size() < size_t(DUST * all);
}

} // namespace

void join_broken_letters(Ink &ink)
{
    constexpr int NEAR = 8, FAR = 2, PASSES = 3; // parts of a letter's height; pieces grow, and their gaps with them
    int height = typical_height(ink), near = 0;
    Letters letters;
    for (int pass = 0; pass < PASSES && 1 + height / NEAR > near; ++pass) {
        near = 1 + height / NEAR;
        letters = join_pieces(ink, near, near, height);
        height = typical_height(letters.wholes);
    }
    if (!are_many_broken(letters, height))
        return;
    letters = join_pieces(ink, near, height / FAR, height + height / 10);
    std::vector<std::pair<uint32_t, Run>> runs;
    for (size_t i = 0; i < ink.blobs.size(); ++i)
        for (const Run &run : ink.runs_of(ink.blobs[i]))
            runs.emplace_back(letters.homes[i], run);
    std::ranges::sort(runs, {}, [](const auto &run) { return std::tuple(run.first, run.second.y, run.second.left); });
    ink = std::move(letters.wholes);
    for (const auto &[letter, run] : runs) {
        Blob &blob = ink.blobs[letter];
        if (blob.runCount++ == 0)
            blob.firstRun = uint32_t(ink.runs.size());
        ink.runs.push_back(run);
    }
}

} // namespace reading
