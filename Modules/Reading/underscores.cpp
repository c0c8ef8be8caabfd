// An underscore is twice as wide as a space. Of 680 spaces and 210 underscores on underlines the gaps measured 0.3 to 0.7 and
// 0.7 to 0.95 of a tall letter's height; only a typewriter's spaces are as wide as its letters.
#include "underscores.h"

#include <algorithm>

#include "chr.h"
#include "medians.h"

namespace reading {
namespace {

bool is_alphanumeric(const PlacedLetter &letter) { return ChrIsAlNum(U2I(char16_t(letter.character.code))); }

// Whether the word that ends there may be the first part of a name. "16.1 Notes" has a wide space, since a 1 is narrow.
bool is_name(const std::vector<PlacedLetter> &line, size_t end)
{
    size_t first = end - 1;
    while (first > 0 && !line[first].character.startsWord)
        --first;
    return is_alphanumeric(line[end - 1]) &&
           std::any_of(line.begin() + long(first), line.begin() + long(end),
                       [](const PlacedLetter &letter) { return ChrIsAlpha(U2I(char16_t(letter.character.code))); });
}

// What may be an underscore: near the feet of two letters, and between them.
Box find_stroke(const PlacedLetter &last, const PlacedLetter &next, float tall, const Ink &ink,
                const std::vector<uint32_t> &blobs, const std::vector<Box> &rules)
{
    constexpr float WIDEST = 0.98f, NEAR = 4; // of a tall letter's height
    constexpr int FLAT = 4, RIM = 2;          // times as long as high; pixels
    const int foot = std::max(last.box.bottom, next.box.bottom), reach = std::max(3, int(tall) / 3);
    const Box gap{last.box.right, foot - reach, next.box.left, foot + reach};
    const auto isAtFoot = [&](const Box &stroke) { return stroke.top >= gap.top && stroke.top <= gap.bottom; };
    bool isUnderlined = false;
    for (const Box &rule : rules) {
        if (!isAtFoot(rule) || float(overlap(rule.left, rule.right, gap.left, gap.right)) < -NEAR * tall)
            continue;
        isUnderlined = true; // a short stroke is a piece of it
        if (float(gap.width()) <= WIDEST * tall && rule.left <= gap.left && rule.right >= gap.right)
            return {gap.left + 1, rule.top, gap.right - 1, rule.bottom};
    }
    for (uint32_t blob : blobs)
        if (const Box &box = ink.blobs[blob].box; !isUnderlined && isAtFoot(box) &&
                                                  box.width() >= FLAT * box.height() && 2 * box.width() > gap.width() &&
                                                  box.left >= gap.left - RIM && box.right <= gap.right + RIM)
            return box;
    return {};
}

PlacedLetter underscore(const Box &box)
{
    PlacedLetter letter{{U'_', box, 100, false}, box, {}};
    for (int y = box.top; y < box.bottom; ++y)
        letter.ink.push_back({y, box.left, box.right});
    return letter;
}

} // namespace

void read_underscores(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                      const std::vector<Box> &rules)
{
    constexpr float NARROWEST = 0.68f; // of a tall letter's height
    constexpr float WIDER = 1.35f;     // than the line's spaces, which may be wide themselves
    std::vector<int> spaces;
    const float tall = tall_height(line);
    std::vector<std::pair<size_t, Box>> found; // from the last to the first, by the letter behind
    for (size_t i = line.size(); i-- > 1;) {
        const int gap = line[i].box.left - line[i - 1].box.right;
        if (!line[i].character.startsWord || !is_alphanumeric(line[i - 1]) || !is_alphanumeric(line[i]))
            continue;
        Box stroke;
        if (float(gap) >= NARROWEST * tall && is_name(line, i))
            stroke = find_stroke(line[i - 1], line[i], tall, ink, blobs, rules);
        if (stroke.empty())
            spaces.push_back(gap);
        else
            found.emplace_back(i, stroke);
    }
    const float space = float(median(spaces));
    for (const auto &[i, stroke] : found)
        if (float(line[i].box.left - line[i - 1].box.right) > WIDER * space) {
            line[i].character.startsWord = false;
            line.insert(line.begin() + long(i), underscore(stroke));
        }
}

} // namespace reading
