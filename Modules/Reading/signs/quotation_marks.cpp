// A double quotation mark comes out as two single ones, or one of its strokes as another sign.
#include <algorithm>

#include "signs/signs.h"

namespace reading {
namespace {

bool is_opening(char32_t code) { return code == U'\u2018' || code == U'\u201C'; }

// One stroke of a double mark, whatever it was taken for.
bool is_single_stroke(const PlacedLetter &letter)
{
    return is_quotation_mark(letter.character.code) && letter.box.width() < letter.box.height();
}

// Most rows cross both of them.
bool has_two_strokes(const PlacedLetter &letter)
{
    return 3 * letter.box.width() > 2 * letter.box.height() && int(letter.ink.size()) * 2 > letter.box.height() * 3;
}

// As large and at the same height: beside one stroke of a double mark, that is the other, read as a sign.
bool are_twins(const PlacedLetter &a, const PlacedLetter &b)
{
    const std::u32string_view mistaken = U"\u00A2\u00A9<>(){}[]*%&+=~^\u00B0?2379";
    if (mistaken.find(a.character.code) == mistaken.npos && mistaken.find(b.character.code) == mistaken.npos)
        return false;
    const int tolerance = std::max(1, a.box.height() / 6);
    return std::abs(a.box.top - b.box.top) <= tolerance && std::abs(a.box.bottom - b.box.bottom) <= tolerance &&
           std::abs(a.box.width() - b.box.width()) <= 2 * tolerance;
}

} // namespace

// The strokes of a double mark stand about their own width apart.
void join_quotation_marks(std::vector<PlacedLetter> &line)
{
    for (PlacedLetter &letter : line)
        if (is_quotation_mark(letter.character.code) && has_two_strokes(letter))
            letter.character.code = is_opening(letter.character.code) ? U'\u201C'
                                    : letter.character.code < 0x80    ? U'"'
                                                                      : U'\u201D';
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        PlacedLetter &first = line[i], &second = line[i + 1];
        const bool one = is_single_stroke(first), other = is_single_stroke(second);
        if (!(one && other) && !((one || other) && are_twins(first, second)))
            continue;
        if (second.character.startsWord || gap(first, second) >= first.box.height())
            continue;
        const bool straight = first.character.code < 0x80 && second.character.code < 0x80;
        const bool opening = is_opening(first.character.code) || is_opening(second.character.code);
        first.character.code = straight ? U'"' : opening ? U'\u201C' : U'\u201D';
        first.character.confidence = std::max(first.character.confidence, second.character.confidence);
        first.box.add(second.box);
        first.ink.insert(first.ink.end(), second.ink.begin(), second.ink.end());
        line.erase(line.begin() + long(i) + 1);
    }
}

} // namespace reading
