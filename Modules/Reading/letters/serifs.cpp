#include "letters/letters.h"
#include "print/ink_rows.h"

namespace reading {
namespace {

constexpr std::u32string_view MARKS = U"'\"\u2018\u2019\u201C\u201D";

// How far the stem of a letter leans to the right, up to its top.
float lean_of(const std::vector<InkRow> &rows, float height)
{
    constexpr float HIGH = 0.45f, LOW = 0.8f, UP = 0.6f; // rows of the stem, and from there to the top
    constexpr float UPRIGHT = 0.08f;                     // heights of the letter, at most
    const auto middle_at = [&](float part) { return float(row_at(rows, part).left + row_at(rows, part).right) / 2; };
    const float lean = (middle_at(HIGH) - middle_at(LOW)) / (LOW - HIGH) * UP;
    return lean > UPRIGHT * height ? lean : 0;
}

// The arms of a T are equally long, seen from the top of its stem. One with a mark in front of it is longer, also where both touch.
// Where the right arm is broken, shorter than the rest of the left one, the length tells, unless the mark is a double one, beside
// what may be an I. Before a slanted T, a mark is slender and hangs from the top; the flourish of a written one begins further down.
bool is_left_arm(const Box &mark, const PlacedLetter &letter)
{
    constexpr float CLOSE = 0.06f, EVEN = 0.12f, LONGEST = 0.52f, SERIF = 0.3f, DOWN = 0.11f; // heights of the letter
    constexpr float BROKEN = 0.75f;                                                           // of the other arm
    constexpr float SLENDER = 0.6f;                                                           // of its own height
    const Box &box = letter.box;
    const float height = float(box.height());
    if (letter.character.code != U'T' || float(box.left - mark.right) > CLOSE * height)
        return false;
    const std::vector<InkRow> rows = rows_of(letter);
    const float lean = lean_of(rows, height);
    if (lean > 0 && float(mark.top - box.top) > DOWN * height)
        return float(mark.width()) <= SERIF * height;
    if (lean > 0 && float(mark.width()) < SLENDER * float(mark.height()))
        return false;
    const InkRow stem = row_at(rows, 0.6f);
    const float own = float(stem.left) + lean, right = float(box.width() - stem.right) - lean;
    const float left = float(box.left - mark.left) + own;
    return left <= right + EVEN * height ||
           (right < BROKEN * own && left <= LONGEST * height && float(mark.width()) <= SERIF * height);
}

// Cut out of a letter, and lower than any mark hangs beside it.
bool is_side(const Box &mark, const Box &letter)
{
    return mark.right >= letter.left && 10 * (mark.bottom - letter.top) > 7 * letter.height();
}

} // namespace

void join_serifs(std::vector<PlacedLetter> &line)
{
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        PlacedLetter &mark = line[i], &letter = line[i + 1];
        if (!is_any_of(mark, MARKS) || !(i == 0 || mark.character.startsWord) || letter.character.startsWord ||
            !(is_left_arm(mark.box, letter) || is_side(mark.box, letter.box)))
            continue;
        for (const Run &run : mark.ink)
            letter.take(run);
        letter.character.startsWord = true;
        line.erase(line.begin() + long(i));
    }
}

} // namespace reading
