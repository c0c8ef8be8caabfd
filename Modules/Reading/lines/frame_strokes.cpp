// What is left of the frames around a text stands beside its letters like one of them, but higher. So do ticks.
#include <algorithm>
#include <functional>
#include <utility>

#include "lines/growing_lines.h"
#include "medians.h"

namespace reading {
namespace {

constexpr float TOO_HIGH = 1.65f; // for a letter, in capitals

// How much of its box is ink.
float blackness(const Blob &blob) { return float(blob.area) / (float(blob.box.width()) * float(blob.box.height())); }

float blackness_of_letters(const Ink &ink, const std::vector<uint32_t> &blobs)
{
    std::vector<float> all;
    for (uint32_t blob : blobs)
        if (const Blob &letter = ink.blobs[blob]; !is_thin(letter.box))
            all.push_back(blackness(letter));
    return median(std::move(all));
}

// Someone ticked the line, or drew a ring around it. The Q and the J of a light type are as sparse, but so are the letters beside
// them.
bool is_pen_stroke(const Blob &blob, int highest, float ofLetters)
{
    constexpr float SPARSER = 3;
    return blob.is_sparse() && !is_thin(blob.box) && float(blob.box.height()) >= TOO_HIGH * float(highest) &&
           SPARSER * blackness(blob) < ofLetters;
}

// The side to which both ends of a stroke are drawn out: 1 for [, -1 for ], 0 for others.
int bracket_side(const Ink &ink, const Blob &blob)
{
    constexpr int HIGHEST_HOOK = 8; // parts of the height
    const Box &box = blob.box;
    Box top, stem, foot;
    for (const Run &run : ink.runs_of(blob)) {
        const bool isTop = HIGHEST_HOOK * (run.y - box.top) < box.height(),
                   isFoot = HIGHEST_HOOK * (box.bottom - 1 - run.y) < box.height();
        (isTop ? top : isFoot ? foot : stem).add({run.left, run.y, run.right, run.y + 1});
    }
    return int(top.right > stem.right && foot.right > stem.right) - int(top.left < stem.left && foot.left < stem.left);
}

// Square brackets may be as high as the sides of a cell, which the rules above and below it leave with the same hooks. But
// they come in pairs, close around their words.
std::vector<uint32_t> square_brackets(const Ink &ink, int capital, const std::vector<uint32_t> &blobs)
{
    constexpr float HIGHEST = 1.8f, CLOSE = 0.35f; // in capitals
    std::vector<uint32_t> sorted = blobs, brackets;
    const auto box_of = [&](uint32_t blob) -> const Box & { return ink.blobs[blob].box; };
    std::ranges::sort(sorted, {}, [&](uint32_t blob) { return box_of(blob).left; });
    const auto is_close = [&](size_t i) {
        return float(box_of(sorted[i + 1]).left - box_of(sorted[i]).right) < CLOSE * float(capital);
    };
    size_t open = SIZE_MAX;
    for (size_t i = 0; i < sorted.size(); ++i) {
        const Box &box = box_of(sorted[i]);
        const bool mayBe = box.height() > capital && float(box.height()) < HIGHEST * float(capital) &&
                           5 * box.width() <= 2 * box.height();
        const int side = mayBe ? bracket_side(ink, ink.blobs[sorted[i]]) : 0;
        if (side > 0 && i + 1 < sorted.size() && is_close(i))
            open = i;
        else if (side < 0 && open != SIZE_MAX && is_close(i - 1))
            brackets.insert(brackets.end(), {sorted[std::exchange(open, SIZE_MAX)], sorted[i]});
    }
    return brackets;
}

// The height that a few letters of a line reach, where most may be small ones. The stems of b, d, h and l are no higher: they stand
// alone where the thin strokes of their letters are lost. Nor is an italic J much higher.
int highest_letters(const Ink &ink, const std::vector<uint32_t> &blobs)
{
    constexpr size_t FEW = 3;
    std::vector<int> heights;
    for (uint32_t blob : blobs)
        if (const Blob &letter = ink.blobs[blob]; !is_thin(letter.box) && !letter.is_sparse())
            heights.push_back(letter.box.height());
    if (heights.size() < FEW)
        return 0;
    std::ranges::nth_element(heights, heights.begin() + (FEW - 1), std::greater());
    return heights[FEW - 1];
}

} // namespace

// The strokes of a broken frame stand beside the text like the letters I, l or |, but are too high for any of them: a |
// is 1.5 times as high as a capital. A tall I at the start of a text stands close to its word, but is no hairline; where
// there are more such strokes, they part the cells of a row.
void drop_frame_strokes(const Ink &ink, int capital, std::vector<uint32_t> &blobs)
{
    constexpr float CELL = 1.55f, APART = 0.35f; // in capitals
    constexpr int HAIRLINE = 9;                  // times as high as wide
    constexpr size_t PROSE = 32; // letters: a pen hides no such line, but its strokes have letters hanging on them
    const auto isHigh = [&](const Box &box, float least) {
        return 5 * box.width() <= box.height() && float(box.height()) >= least * float(capital);
    };
    const bool hasCells =
        std::count_if(blobs.begin(), blobs.end(), [&](uint32_t blob) { return isHigh(ink.blobs[blob].box, CELL); }) > 1;
    const int letterHeight = highest_letters(ink, blobs);
    const auto isStroke = [&](const Box &box) {
        return 10 * box.height() > 11 * letterHeight &&
               (hasCells ? isHigh(box, CELL) : is_thin(box) && isHigh(box, TOO_HIGH));
    };
    if (blobs.size() < PROSE)
        std::erase_if(blobs, [&, ofLetters = blackness_of_letters(ink, blobs)](uint32_t blob) {
            return is_pen_stroke(ink.blobs[blob], std::max(capital, letterHeight), ofLetters);
        });
    const std::vector<uint32_t> brackets = square_brackets(ink, capital, blobs);
    std::vector<Box> letters;
    for (uint32_t blob : blobs)
        if (const Box &box = ink.blobs[blob].box; !isStroke(box) && 2 * box.height() > capital)
            letters.push_back(box);
    std::erase_if(blobs, [&](uint32_t blob) {
        const Box &box = ink.blobs[blob].box;
        return isStroke(box) && std::ranges::find(brackets, blob) == brackets.end() &&
               (hasCells || box.height() >= HAIRLINE * box.width() ||
                std::all_of(letters.begin(), letters.end(), [&](const Box &letter) {
                    return float(-overlap(box.left, box.right, letter.left, letter.right)) > APART * float(capital);
                }));
    });
}

} // namespace reading
