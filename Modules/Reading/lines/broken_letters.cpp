// Blobs that stand closely above each other are one letter. Those farther apart are, too, when together they are no higher than
// the letters that came out so. What is joined wrongly is a mark with its letter, or two letters of one line. In sound print only words
// are joined most of whose letters are in pieces.
#include <algorithm>
#include <numeric>
#include <tuple>
#include <utility>

#include "joined_numbers.h"
#include "lines/lines.h"

namespace reading {
namespace {

constexpr int NEAR = 8;   // parts of a letter's height between its pieces
constexpr int WIDEST = 8; // times as wide as the letters are high: several that touch

int highest_of(int height) { return height + height / 10; }

struct Gap {
    int rows; // 0 and less: one reaches into the box of the other
    uint32_t above, below;
};

// Between blobs that share columns, the smallest first. One may reach `deepest` rows into the box of the other, as the parts of a
// slanted stroke do, but a comma close behind a 7 ends hardly below it.
std::vector<Gap> find_gaps(const Ink &ink, int deepest, int highest, int widest)
{
    const auto place = [&](uint32_t i) { return std::pair(ink.blobs[i].box.top, ink.blobs[i].box.left); };
    std::vector<uint32_t> order(ink.blobs.size());
    std::iota(order.begin(), order.end(), 0u);
    std::ranges::sort(order, {}, place);
    std::vector<Gap> gaps;
    for (uint32_t above = 0; above < order.size(); ++above) {
        const Box &box = ink.blobs[above].box;
        for (int top = box.bottom - deepest; top <= box.bottom + highest; ++top)
            for (auto i = std::ranges::lower_bound(order, std::pair(top, box.left - widest), {}, place);
                 i != order.end() && place(*i) < std::pair(top, box.right); ++i)
                if (*i != above && ink.blobs[*i].box.right > box.left &&
                    (top >= box.bottom - 1 || ink.blobs[*i].box.bottom > box.bottom + deepest))
                    gaps.push_back({top - box.bottom, above, *i});
    }
    std::ranges::stable_sort(gaps, {}, &Gap::rows);
    return gaps;
}

struct Letters {
    Ink wholes;                  // their boxes and areas
    std::vector<int> pieces;     // height of the highest piece
    std::vector<int> areas;      // of the largest piece
    std::vector<uint32_t> homes; // the letter of each blob
};

// Gaps of more than `near` rows are closed where the letter stays within `highest`.
Letters join_pieces(const Ink &ink, int near, int far, int highest, int deepest = 1)
{
    std::vector<Blob> wholes = ink.blobs;
    JoinedNumbers groups(wholes.size());
    for (const Gap &gap : find_gaps(ink, deepest, far, WIDEST * std::max(far, highest))) {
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
            letters.areas.push_back(0);
        } else {
            letters.homes.push_back(letters.homes[first]);
        }
        int &highestPiece = letters.pieces[letters.homes[i]];
        highestPiece = std::max(highestPiece, ink.blobs[i].box.height());
        int &largestPiece = letters.areas[letters.homes[i]];
        largestPiece = std::max(largestPiece, ink.blobs[i].area);
    }
    return letters;
}

// A mark is no letter.
bool is_letter(const Box &box, int height) { return 3 * box.height() >= 2 * height; }

// A letter beside specks has a piece that is nearly as high, and letters of two lines are a narrow one together.
bool is_broken(const Letters &letters, size_t i)
{
    constexpr int NARROW = 3; // times as high as wide
    const Box &box = letters.wholes.blobs[i].box;
    return 4 * letters.pieces[i] < 3 * box.height() && box.height() < NARROW * box.width();
}

bool are_many_broken(const Letters &letters, int height)
{
    constexpr int MANY = 4;   // one letter of so many; in a dark copy one in five touches the line below
    constexpr int FEWEST = 5; // broken ones: beside a picture its pieces may be all that is as high
    constexpr int DUST = 50;  // specks for each letter, more than any printer has dots for it
    int broken = 0, all = 0;
    for (size_t i = 0; i < letters.pieces.size(); ++i)
        if (is_letter(letters.wholes.blobs[i].box, height)) {
            ++all;
            broken += is_broken(letters, i);
        }
    return broken >= FEWEST && MANY * broken > all && letters.homes.size() < size_t(DUST * all);
}

// Letters across which a line of the print is missing. Two rows that nearly touch look like them, but mostly have others as near
// above or below them. Of several rows of small print beside large letters, each is lower than the larger half of a letter.
std::vector<bool> find_cut_letters(const Letters &letters, int near, int height)
{
    constexpr float HALF = 0.4f; // of a letter's height has its highest piece at least
    constexpr float MARK = 0.7f; // of a letter's ink is in its largest piece where the others are a dot or an accent
    const auto isRow = [](const Blob &other, const Blob &letter) { // rather than a mark, or the stroke of a pen
        return 3 * other.box.height() >= letter.box.height() && other.box.height() <= 2 * letter.box.height();
    };
    const std::vector<Blob> &wholes = letters.wholes.blobs;
    std::vector<bool> isCut(wholes.size());
    for (size_t i = 0; i < wholes.size(); ++i)
        isCut[i] = is_broken(letters, i) && float(letters.pieces[i]) > HALF * float(wholes[i].box.height()) &&
                   float(letters.areas[i]) < MARK * float(wholes[i].area);
    for (const Gap &gap : find_gaps(letters.wholes, near, near, WIDEST * height)) {
        const Blob &above = wholes[gap.above], &below = wholes[gap.below];
        if (isRow(below, above))
            isCut[gap.above] = false;
        if (isRow(above, below))
            isCut[gap.below] = false;
    }
    return isCut;
}

// Which letters stand in words, or amounts, that are cut for the greater part, while the rest of the text is whole.
std::vector<bool> letters_of_cut_words(const Letters &letters, const std::vector<bool> &isCut, int height)
{
    constexpr int FEWEST = 2;     // letters
    constexpr float NEXT = 0.8f;  // heights of a letter: there may be a point between two figures
    constexpr float WIDE = 0.45f; // heights: a colon is narrower
    const std::vector<Blob> &wholes = letters.wholes.blobs;
    std::vector<uint32_t> order;
    for (uint32_t i = 0; i < wholes.size(); ++i)
        if (is_letter(wholes[i].box, height) && float(wholes[i].box.width()) > WIDE * float(wholes[i].box.height()))
            order.push_back(i);
    std::ranges::sort(order, {}, [&](uint32_t i) { return wholes[i].box.left; });
    JoinedNumbers words(wholes.size());
    for (size_t i = 0; i < order.size(); ++i) {
        const Box &box = wholes[order[i]].box;
        for (size_t next = i + 1; next < order.size(); ++next) {
            const Box &other = wholes[order[next]].box;
            if (float(other.left - box.right) > NEXT * float(height))
                break;
            if (2 * overlap(box.top, box.bottom, other.top, other.bottom) > std::min(box.height(), other.height()))
                words.join(order[i], order[next]);
        }
    }
    std::vector<int> all(wholes.size()), cut(wholes.size());
    for (const uint32_t i : order) {
        ++all[words.find(i)];
        cut[words.find(i)] += isCut[i];
    }
    std::vector<bool> found(wholes.size());
    for (const uint32_t i : order)
        found[i] = all[words.find(i)] >= FEWEST && 2 * cut[words.find(i)] >= all[words.find(i)];
    return found;
}

// Makes one blob of those that have one home.
void join_blobs(Ink &ink, const std::vector<uint32_t> &homes)
{
    std::vector<std::pair<uint32_t, Run>> runs;
    for (size_t i = 0; i < ink.blobs.size(); ++i)
        for (const Run &run : ink.runs_of(ink.blobs[i]))
            runs.emplace_back(homes[i], run);
    std::ranges::sort(runs, {}, [](const auto &run) { return std::tuple(run.first, run.second.y, run.second.left); });
    ink = {};
    for (size_t i = 0; i < runs.size(); ++i) {
        const auto &[home, run] = runs[i];
        if (i == 0 || home != runs[i - 1].first)
            ink.blobs.push_back({{}, 0, uint32_t(i), 0});
        Blob &blob = ink.blobs.back();
        blob.box.add({run.left, run.y, run.right, run.y + 1});
        blob.area += run.right - run.left;
        ++blob.runCount;
        ink.runs.push_back(run);
    }
}

// Joins the letters of words that are cut for the greater part. Where rows nearly touch, `height` is that of several: no letter is
// much higher than those that are whole, of which most may be small ones.
void join_cut_words(Ink &ink, int height)
{
    constexpr float CAPITAL = 1.7f; // heights of a small letter at most
    height = std::min(height, int(CAPITAL * float(typical_height(ink))));
    const int near = 1 + height / NEAR;
    const Letters letters = join_pieces(ink, -near - 1, near, highest_of(height), near);
    const std::vector<bool> isJoined = letters_of_cut_words(letters, find_cut_letters(letters, near, height), height);
    if (std::ranges::find(isJoined, true) == isJoined.end())
        return;
    std::vector<uint32_t> homes(ink.blobs.size()), first(isJoined.size(), UINT32_MAX);
    for (uint32_t i = 0; i < homes.size(); ++i) {
        uint32_t &letter = first[letters.homes[i]];
        letter = std::min(letter, i);
        homes[i] = isJoined[letters.homes[i]] ? letter : i;
    }
    join_blobs(ink, homes);
}

} // namespace

void join_broken_letters(Ink &ink)
{
    constexpr int FAR = 2, PASSES = 3; // a part of a letter's height; pieces grow, and their gaps with them
    int height = typical_height(ink), near = 0;
    Letters letters;
    for (int pass = 0; pass < PASSES && 1 + height / NEAR > near; ++pass) {
        near = 1 + height / NEAR;
        letters = join_pieces(ink, near, near, height);
        height = typical_height(letters.wholes);
    }
    if (are_many_broken(letters, height)) {
        join_blobs(ink, join_pieces(ink, near, height / FAR, highest_of(height)).homes);
        return;
    }
    join_cut_words(ink, height);
}

} // namespace reading
