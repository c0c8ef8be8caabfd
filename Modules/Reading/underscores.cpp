// On an underline an underscore shows by its own stroke, which lies a little lower: of 300 such underscores and 2,270 spaces it
// made the line 0.03 to 0.14 of a tall letter's height thicker and at most 0.05. Where that leaves a doubt, the gap tells: most
// underscores are wider than a space.
#include "underscores.h"

#include <algorithm>
#include <climits>
#include <optional>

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

// The rows at the feet of two letters, and between them.
Box gap_between(const PlacedLetter &last, const PlacedLetter &next, float tall)
{
    const int foot = std::max(last.box.bottom, next.box.bottom), reach = std::max(3, int(tall) / 3);
    return {last.box.right, foot - reach, next.box.left, foot + reach};
}

bool is_at_foot(const Box &stroke, const Box &gap) { return stroke.top >= gap.top && stroke.top <= gap.bottom; }

// The underline below a gap; nullptr where there is none.
const Box *find_underline(const Box &gap, const std::vector<Box> &rules)
{
    const auto rule = std::ranges::find_if(
        rules, [&](const Box &box) { return is_at_foot(box, gap) && box.left <= gap.left && box.right >= gap.right; });
    return rule == rules.end() ? nullptr : &*rule;
}

// Black rows below the foot of the letters, on average.
float ink_below(const Bitmap &page, int left, int right, int foot, int reach)
{
    int count = 0;
    for (int y = foot + 1; y <= std::min(foot + reach, page.height() - 1); ++y)
        for (int x = left; x < right; ++x)
            count += page.is_black(x, y);
    return float(count) / float(std::max(1, right - left));
}

// How much thicker an underline is between two letters than below those around, in heights of a tall one. Nothing where they
// have none.
std::optional<float> thicker_between(const std::vector<PlacedLetter> &line, size_t last, size_t next, float tall,
                                     const Bitmap &page)
{
    constexpr std::u32string_view HANGING = U"gjpqyQJ,;()[]{}|/_";
    constexpr size_t BESIDE = 8;
    constexpr float REACH = 0.4f;
    const int reach = int(REACH * tall), left = line[last].box.right, right = line[next].box.left;
    int foot = 0, nearest = INT_MAX;
    std::vector<float> usual;
    for (size_t j = next - std::min(next, BESIDE); j < std::min(line.size(), next + BESIDE); ++j) {
        const Box &box = line[j].box;
        if (HANGING.find(line[j].character.code) != HANGING.npos || 2 * float(box.height()) < tall)
            continue;
        usual.push_back(ink_below(page, box.left, box.right, box.bottom, reach));
        if (const int away = -overlap(left, right, box.left, box.right); away < nearest) {
            nearest = away;
            foot = box.bottom;
        }
    }
    const float underline = median(usual);
    if (underline < 0.5f)
        return std::nullopt;
    const int rim = (right - left) / 4;
    return (ink_below(page, left + rim, right - rim, foot, reach) - underline) / tall;
}

constexpr float POSSIBLE = 0.02f; // of a tall letter's height

// Whether the line that a letter is part of runs on below one of its neighbours.
bool goes_on(const Box &stroke, const Box &neighbour, const Bitmap &page)
{
    constexpr int SLOPE = 1; // pixels
    const int middle = (neighbour.left + neighbour.right) / 2;
    for (int y = std::max(neighbour.bottom + 1, stroke.top - SLOPE); y < std::min(stroke.bottom + SLOPE, page.height());
         ++y)
        if (page.is_black(middle, y))
            return true;
    return false;
}

// Browsers leave the tail of a g out of an underline; what is left of it below a space was read as an underscore.
void drop_pieces_of_underlines(std::vector<PlacedLetter> &line, float tall, const Bitmap &page)
{
    for (size_t i = line.size(); i-- > 2;)
        if (const Box &stroke = line[i - 1].box;
            line[i - 1].character.code == U'_' && !line[i].character.startsWord &&
            (goes_on(stroke, line[i - 2].box, page) || goes_on(stroke, line[i].box, page)) &&
            thicker_between(line, i - 2, i, tall, page).value_or(1) < POSSIBLE) {
            line[i].character.startsWord = true;
            line.erase(line.begin() + long(i) - 1);
        }
}

// Whether an underline holds an underscore before a letter.
bool is_on_underline(const std::vector<PlacedLetter> &line, size_t i, float tall, const Bitmap &page)
{
    constexpr float SURE = 0.055f, NARROWEST = 0.55f, WIDER = 0.68f, WIDEST = 1.15f; // of a tall letter's height
    const float width = float(line[i].box.left - line[i - 1].box.right) / tall;
    if (width < NARROWEST || width > WIDEST)
        return false;
    const float thicker = thicker_between(line, i - 1, i, tall, page).value_or(0);
    return thicker > SURE || (thicker > POSSIBLE && width >= WIDER);
}

// A stroke of its own, where nothing is underlined: there a short one is a piece of the line.
Box find_stroke(const Box &gap, float tall, const Ink &ink, const std::vector<uint32_t> &blobs,
                const std::vector<Box> &rules)
{
    constexpr float NEAR = 4;        // heights of a tall letter
    constexpr int FLAT = 4, RIM = 2; // times as long as high; pixels
    if (std::ranges::any_of(rules, [&](const Box &rule) {
            return is_at_foot(rule, gap) && float(overlap(rule.left, rule.right, gap.left, gap.right)) >= -NEAR * tall;
        }))
        return {};
    for (uint32_t blob : blobs)
        if (const Box &box = ink.blobs[blob].box; is_at_foot(box, gap) && box.width() >= FLAT * box.height() &&
                                                  2 * box.width() > gap.width() && box.left >= gap.left - RIM &&
                                                  box.right <= gap.right + RIM)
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
                      const std::vector<Box> &rules, const Bitmap &page)
{
    constexpr float NARROWEST = 0.68f, WIDEST = 0.98f; // of a tall letter's height
    constexpr float WIDER = 1.35f;                     // than the line's spaces, which may be wide themselves
    struct Found {
        size_t letter; // behind it
        Box box;
        bool shows; // by its own stroke
    };
    std::vector<Found> all; // from the last to the first
    std::vector<int> spaces;
    const float tall = tall_height(line);
    drop_pieces_of_underlines(line, tall, page);
    for (size_t i = line.size(); i-- > 1;) {
        if (!line[i].character.startsWord || !is_alphanumeric(line[i - 1]) || !is_alphanumeric(line[i]))
            continue;
        const Box gap = gap_between(line[i - 1], line[i], tall), *rule = find_underline(gap, rules);
        const bool mayBe = float(gap.width()) >= NARROWEST * tall && is_name(line, i);
        const bool shows = rule && is_on_underline(line, i, tall, page);
        Box stroke;
        if (shows || (mayBe && rule && float(gap.width()) <= WIDEST * tall))
            stroke = {gap.left + 1, rule->top, gap.right - 1, rule->bottom};
        else if (mayBe && !rule)
            stroke = find_stroke(gap, tall, ink, blobs, rules);
        if (stroke.empty())
            spaces.push_back(gap.width());
        else
            all.push_back({i, stroke, shows || !rule});
    }
    const float space = float(median(spaces));
    const auto is_wide = [&](size_t i) { return float(line[i].box.left - line[i - 1].box.right) > WIDER * space; };
    for (const Found &found : all)
        if (found.shows || (!spaces.empty() && is_wide(found.letter))) {
            line[found.letter].character.startsWord = false;
            line.insert(line.begin() + long(found.letter), underscore(found.box));
        }
}

} // namespace reading
