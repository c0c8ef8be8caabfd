#include "units.h"

#include <string_view>

namespace reading {
namespace {

bool is_figure(const PlacedLetter &letter) { return is_any_of(letter, U"0123456789\u00BC\u00BD\u00BE"); }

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

} // namespace

void correct_units(std::vector<PlacedLetter> &line)
{
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        const PlacedLetter &before = line[i - 1];
        PlacedLetter &first = line[i], &second = line[i + 1];
        if (!first.character.startsWord || second.character.startsWord || !is_figure(before) ||
            goes_on_in_letters(line, i + 2))
            continue;
        if (is_any_of(first, U"I1|") && is_any_of(second, U"b")) {
            first.character.code = U'l';
        } else if (is_any_of(first, U"0oO") && is_any_of(second, U"2zZ") && is_lower(first, before) &&
                   is_lower(second, before)) {
            first.character.code = U'o';
            second.character.code = U'z';
        }
    }
}

} // namespace reading
