// The networks tell spaces from the letters around them, and rightly so in all but one of a thousand words: a gap alone says
// less, as it depends on the two letters beside it. They err where no word is in their lists: between numbers, in addresses,
// around slashes, and in typewritten text, which they see as if it were spaced.
#include <algorithm>

#include "chr.h"
#include "medians.h"
#include "spaces/steps.h"

namespace reading {
namespace {

// Of the gaps between words, without those between columns.
std::vector<int> spaces_of(const std::vector<PlacedLetter> &line, float height)
{
    constexpr float COLUMNS = 1.2f; // heights of a letter
    std::vector<int> spaces;
    for (size_t i = 1; i < line.size(); ++i)
        if (const int space = gap(line[i - 1], line[i]);
            line[i].character.startsWord && float(space) < COLUMNS * height)
            spaces.push_back(space);
    return spaces;
}

bool is_letter(const PlacedLetter &letter) { return ChrIsAlpha(U2I(char16_t(letter.character.code))); }

// Of single letters vowels are words in some language, what looks like an l is one of "Part I is", and behind a number stand units, as in
// "12 h et".
bool may_be_word(const std::vector<PlacedLetter> &line, size_t first, size_t end)
{
    constexpr std::u32string_view WORDS = U"aAIlyY\u00E0\u00C0eEoO\u00E8\u00C8\u00E9\u00C9iu";
    return end - first > 1 || is_any_of(line[first], WORDS) || (first > 0 && is_digit(line[first - 1].character.code));
}

// Whether what stands before it may be a word, and what it begins.
bool parts_words(const std::vector<PlacedLetter> &line, size_t letter)
{
    size_t first = letter - 1, end = letter + 1;
    while (first > 0 && !line[first].character.startsWord)
        --first;
    while (end < line.size() && !line[end].character.startsWord)
        ++end;
    return may_be_word(line, first, letter) && may_be_word(line, letter, end);
}

// "K 11", "2 l", which may be read as "21", and "n. 0".
bool stands_beside_figure(const std::vector<PlacedLetter> &line, size_t i)
{
    const PlacedLetter &last = line[i - 1], &next = line[i];
    if (is_any_of(last, U".,"))
        return is_letter(next) || (is_digit(next.character.code) && i > 1 && is_letter(line[i - 2]));
    if (!is_digit(last.character.code))
        return is_letter(last) && is_digit(next.character.code);
    const bool isLast = i + 1 == line.size() || line[i + 1].character.startsWord;
    return is_letter(next) || (isLast && is_any_of(next, U"1") && !is_any_of(last, U"1"));
}

// The models overlook the space in "A small", "on a lead" and "K 11". A gap like the other spaces, and unlike those between letters,
// is one, unless it holds ink: that of a letter that was not read. A 1 may have much room behind it.
void part_words(std::vector<PlacedLetter> &line, const std::vector<int> &spaces, const Ink &ink,
                const std::vector<uint32_t> &blobs)
{
    constexpr size_t ENOUGH_SPACES = 3, ENOUGH_GAPS = 6;
    constexpr float LEAST = 0.75f, BEHIND_ONE = 0.9f, MOST = 1.4f; // of a usual space
    constexpr float WIDER = 1.8f;                                  // than all but the widest gaps within words
    constexpr float LEAST_OF_TWO = 0.52f, WIDER_OF_TWO = 1.55f; // in "thename", which makes two words of the language
    if (spaces.size() < ENOUGH_SPACES)
        return;
    const float usual = float(median(spaces));
    const auto has_ink = [&](int left, int right) {
        return std::ranges::any_of(blobs, [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            return box.left >= left && box.right <= right;
        });
    };
    std::vector<int> gaps; // within words
    for (size_t i = 1; i < line.size(); ++i)
        if (const int space = gap(line[i - 1], line[i]);
            !line[i].character.startsWord && is_letter(line[i - 1]) && is_letter(line[i]) &&
            (float(space) < LEAST * usual ||
             !ChrIsLower(U2I(char16_t(line[i].character.code))))) // a till's capitals stand apart
            gaps.push_back(space);
    if (gaps.size() < ENOUGH_GAPS)
        return;
    const float wide = float(std::max(1, value_at(gaps, gaps.size() - 2 - gaps.size() / 20)));
    for (size_t i = 1; i < line.size(); ++i) {
        const PlacedLetter &last = line[i - 1];
        PlacedLetter &next = line[i];
        const bool isBesideFigure = stands_beside_figure(line, i);
        if (next.character.startsWord || !(isBesideFigure || (is_letter(last) && is_letter(next))))
            continue;
        const bool areTwo = next.character.mayStartWord && is_small(next.character.code) && // no name in capitals
                            !is_any_of(last, U"j");                                         // which has room behind it
        const float least = areTwo ? LEAST_OF_TWO : is_any_of(last, U"1") ? BEHIND_ONE : LEAST;
        const float space = float(gap(last, next));
        if (space >= least * usual && space <= MOST * usual && space >= (areTwo ? WIDER_OF_TWO : WIDER) * wide &&
            !has_ink(last.box.right, next.box.left))
            next.character.startsWord = isBesideFigure || parts_words(line, i);
    }
}

} // namespace

void correct_spaces(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs)
{
    if (const float pitch = pitch_of(line).value_or(0); pitch > 0 && !has_narrow_spaces(line, pitch)) {
        part_typewritten(line, pitch);
        part_listed_numbers(line); // of another font
        return;
    }
    part_numbers(line);
    join_minus_signs(line);
    part_listed_numbers(line);
    join_typewritten_thousands(line);
    part_measures(line);
    std::vector<int> heights;
    for (const PlacedLetter &letter : line)
        heights.push_back(letter.box.height());
    const float height = float(median(heights));
    join_at_signs(line, spaces_of(line, height));
    const std::vector<int> spaces = spaces_of(line, height);
    part_words(line, spaces, ink, blobs);
    part_at_strokes(line, spaces);
    join_addresses(line, spaces, height);
    join_typewritten(line);
    join_calls(line);
}

} // namespace reading
