#include "letters/letters.h"
#include "print/ink_rows.h"

namespace reading {
namespace {

constexpr std::u32string_view MARKS = U"'\"\u2018\u2019\u201C\u201D";

// The arms of a T are equally long, seen from the top of its stem, which may lean. One with a mark in front of it is longer, also
// where both touch, and only a mark is slender. Where the right arm is broken, shorter than the rest of the left one, the length
// tells, unless the mark is a double one, beside what may be an I.
bool is_left_arm(const Box &mark, const PlacedLetter &letter)
{
    constexpr float CLOSE = 0.06f, EVEN = 0.12f, LONGEST = 0.52f, SERIF = 0.3f; // heights of the letter
    constexpr float BROKEN = 0.75f;                                             // of the other arm
    constexpr float SLENDER = 0.6f;                                             // of its own height
    constexpr float HIGH = 0.45f, STEM = 0.6f, LOW = 0.8f;                      // rows of the stem
    const Box &box = letter.box;
    const float height = float(box.height());
    if (letter.character.code != U'T' || float(box.left - mark.right) > CLOSE * height ||
        float(mark.width()) < SLENDER * float(mark.height()))
        return false;
    const std::vector<InkRow> rows = rows_of(letter);
    const auto middle_at = [&](float part) { return float(row_at(rows, part).left + row_at(rows, part).right) / 2; };
    const InkRow stem = row_at(rows, STEM);
    const float lean = std::max(0.0f, (middle_at(HIGH) - middle_at(LOW)) / (LOW - HIGH) * STEM); // up to the arms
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
