// The l behind a number is a unit where it stands apart or rises above the figures.
#include <algorithm>
#include <span>

#include "figures/figures.h"
#include "letters/strokes.h"

namespace reading {
namespace {

// Whether a digit's neighbour is as far away as a space, and three times as far as its other one, if there is one.
bool stands_apart(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr float SPACE = 0.37f, CLEAR_SPACE = 0.45f; // heights of a digit
    if (is_any_of(line[i - 1], U"1") && are_as_large(line[i - 1].box, line[i].box))
        return false; // each 1 has as much room as a broader figure
    const float space = float(gap(line[i - 1], line[i])) / float(line[i - 1].box.height());
    return i > 1 ? space > SPACE && gap(line[i - 1], line[i]) >= 3 * std::max(1, gap(line[i - 2], line[i - 1]))
                 : space > CLEAR_SPACE;
}

// As an l does above old figures: 0, 1 and 2 are as low as an x, 6 and 8 are not, and the others hang below the line.
bool rises_above(const PlacedLetter &stroke, const PlacedLetter &digit)
{
    constexpr float HIGHER = 0.15f, LOWER = 0.1f, LONGER = 1.25f; // heights of the digit
    constexpr float LONGEST = 2;                                  // a frame's bars are longer
    const float height = float(digit.box.height()), length = float(stroke.box.height());
    const bool hangs = float(digit.box.bottom - stroke.box.bottom) > LOWER * height;
    return float(digit.box.top - stroke.box.top) > HIGHER * height && length < LONGEST * height &&
           (is_any_of(digit, U"012") ? length > LONGER * height
                                     : !is_any_of(digit, U"68") && hangs && length > 0.9f * height);
}

} // namespace

// "0.5 l" of a menu or "Milk 2 l" of a receipt: the models know no unit there, and see a 1, or "0.51". An l with serifs has a flag
// like a 1, but may be higher than the figures; close behind a decimal number no 1 would stand.
void read_litres(std::vector<PlacedLetter> &line)
{
    constexpr int MOST_DIGITS = 2; // of a whole number
    constexpr float CLOSE = 0.6f;  // heights of a digit
    const auto ends_word = [&](size_t i) { return i + 1 == line.size() || line[i + 1].character.startsWord; };
    for (size_t i = 1; i < line.size(); ++i) {
        PlacedLetter &stroke = line[i];
        const bool isLast = i + 1 == line.size() || !is_figure(line[i + 1]);
        const bool rises = isLast && rises_above(stroke, line[i - 1]);
        const bool isApart = stroke.character.startsWord || stands_apart(line, i);
        if (!(isApart || rises) || !ends_word(i) || !is_figure(line[i - 1]) || !is_upright_stroke(stroke) ||
            is_any_of(stroke, U"|"))
            continue;
        const Box &digit = line[i - 1].box;
        const int tolerance = std::max(1, digit.height() / 12); // bars reach lower
        size_t first = i - 1;
        while (first > 0 && !line[first].character.startsWord)
            --first;
        const std::span<const PlacedLetter> number(line.data() + first, i - first);
        const auto isPoint = [](const PlacedLetter &letter) {
            return letter.character.code == U'.' || letter.character.code == U',';
        };
        const auto points = std::ranges::count_if(number, isPoint), digits = std::ranges::count_if(number, is_figure);
        const bool isNoOne = !has_flag(stroke) || stroke.box.top < digit.top - tolerance;
        const bool isDecimal = points == 1 && float(gap(line[i - 1], stroke)) < CLOSE * float(digit.height());
        if (points + digits != std::ssize(number) || !(points == 1 || digits <= MOST_DIGITS) ||
            !(isDecimal || (isApart && isNoOne) || rises) || stroke.box.bottom > digit.bottom + tolerance ||
            (!rises && stroke.box.bottom < digit.bottom - tolerance) || stroke.box.top > digit.top + tolerance)
            continue;
        stroke.character.code = U'l';
        stroke.character.startsWord = true;
    }
}

} // namespace reading
