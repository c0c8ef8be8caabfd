#include <algorithm>

#include "chr.h"
#include "medians.h"
#include "spaces/spaces.h"

namespace reading {

void join_thin_spaces(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view OPENING = U"\u201C\u2018", CLOSING = U":;!?\u201D\u2019", DASH = U"\u2014";
    constexpr size_t ENOUGH = 3;
    constexpr float CLEARLY = 0.88f;    // thinner than a usual space: some print has whole ones before its signs
    constexpr float BESIDE_DASH = 0.8f; // of the narrowest space: all of today's print may have whole ones there
    const auto begins = [&](size_t i) { return i == line.size() || line[i].character.startsWord; };
    const auto is_alnum = [&](size_t i) { return ChrIsAlNum(U2I(char16_t(line[i].character.code))) != 0; };
    std::vector<int> spaces; // between letters
    for (size_t i = 1; i < line.size(); ++i)
        if (begins(i) && is_alnum(i - 1) && is_alnum(i))
            spaces.push_back(gap(line[i - 1], line[i]));
    if (spaces.size() < ENOUGH || pitch_of(line).value_or(0) > 0)
        return;
    const float usual = float(median(spaces)), narrowest = float(std::ranges::min(spaces));
    const auto is_thinner = [&](size_t i, float space) { return float(gap(line[i - 1], line[i])) < space; };
    for (size_t i = 1; i < line.size(); ++i) {
        const bool opens = is_any_of(line[i - 1], OPENING) && (i == 1 || begins(i - 1));
        const bool closes = // not in "a != b"
            is_any_of(line[i], CLOSING) && (begins(i + 1) || !(is_alnum(i + 1) || is_any_of(line[i + 1], U"=")));
        if ((opens || closes) && is_thinner(i, CLEARLY * usual))
            line[i].character.startsWord = false;
        if (is_any_of(line[i], DASH) && i + 1 < line.size() && is_thinner(i, BESIDE_DASH * narrowest) &&
            is_thinner(i + 1, BESIDE_DASH * narrowest))
            line[i].character.startsWord = line[i + 1].character.startsWord = false;
    }
}

} // namespace reading
