#include "units.h"

#include <algorithm>
#include <string_view>

namespace reading {
namespace {

bool is_figure(const PlacedLetter &letter) { return is_any_of(letter, U"0123456789%\u00BC\u00BD\u00BE"); }

bool goes_on_in_letters(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr std::u32string_view ENDS = U".,;:)]!?";
    return i < line.size() && !line[i].character.startsWord && !is_any_of(line[i], ENDS);
}

// An "o" and a "z" are lower than the figures before them.
bool is_lower(const PlacedLetter &letter, const PlacedLetter &figure)
{
    constexpr int LOW = 85; // hundredths
    return 100 * letter.box.height() < LOW * figure.box.height();
}

// Open above, where a "p" has its bowl, and with a foot that neither an "a" nor a "u" has.
bool is_micro(const PlacedLetter &letter, const PlacedLetter &next)
{
    constexpr float FOOT = 0.15f, OPEN = 0.5f; // heights of the next letter
    const float height = float(next.box.height());
    const int middle = (letter.box.left + letter.box.right) / 2;
    int top = letter.box.bottom;
    for (const Run &run : letter.ink)
        if (run.left <= middle && middle < run.right)
            top = std::min(top, run.y);
    return float(letter.box.bottom - next.box.bottom) > FOOT * height && float(top - next.box.top) > OPEN * height;
}

// The unit is known by what stands before it and by its ink.
void put(PlacedLetter &letter, char32_t code)
{
    constexpr float SURE = 99.6f; // per cent
    letter.character.code = code;
    letter.character.confidence = std::max(letter.character.confidence, SURE);
}

} // namespace

void correct_units(std::vector<PlacedLetter> &line)
{
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        const PlacedLetter &before = line[i - 1];
        PlacedLetter &first = line[i], &second = line[i + 1];
        if (!first.character.startsWord || second.character.startsWord || !is_figure(before) ||
            goes_on_in_letters(line, i + 2))
            continue;
        if (is_any_of(first, U"I1l|") && is_any_of(second, U"b")) {
            put(first, U'l');
        } else if (is_any_of(first, U"0oO") && is_any_of(second, U"27zZ") && is_lower(first, before) &&
                   is_lower(second, before)) {
            put(first, U'o');
            put(second, U'z');
        } else if (is_any_of(first, U"aupy") && is_any_of(second, U"m") && is_micro(first, second)) {
            put(first, U'\u00B5');
        }
    }
}

} // namespace reading
