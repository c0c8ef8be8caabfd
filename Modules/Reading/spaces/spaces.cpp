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

// Of single letters only a and I are words, and what looks like an l is one of "Part I is" or "1 l of".
bool may_be_word(const std::vector<PlacedLetter> &line, size_t first, size_t end)
{
    constexpr std::u32string_view WORDS = U"aAIl";
    return end - first > 1 || WORDS.find(line[first].character.code) != WORDS.npos;
}

// The models overlook the space in "A small", "on a lead" and "K 11". A gap like the other spaces, and unlike those between letters,
// is one, unless it holds ink: that of a letter that was not read. A 1 may have much room behind it.
void part_words(std::vector<PlacedLetter> &line, const std::vector<int> &spaces, const Ink &ink,
                const std::vector<uint32_t> &blobs)
{
    constexpr size_t ENOUGH_SPACES = 3, ENOUGH_GAPS = 6;
    constexpr float LEAST = 0.75f, MOST = 1.4f;                 // of a usual space
    constexpr float WIDER = 1.8f;                               // than all but the widest gaps within words
    constexpr float LEAST_OF_TWO = 0.52f, WIDER_OF_TWO = 1.55f; // in "thename", which makes two words of the language
    constexpr float BEHIND_ONE = 0.9f;
    const auto is_letter = [](const PlacedLetter &letter) { return ChrIsAlpha(U2I(char16_t(letter.character.code))); };
    const auto has_ink = [&](int left, int right) {
        return std::ranges::any_of(blobs, [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            return box.left >= left && box.right <= right;
        });
    };
    const auto has_figure = [&](size_t i) {
        const bool isFigure = is_digit(line[i].character.code), isLastFigure = is_digit(line[i - 1].character.code);
        const bool isLast = i + 1 == line.size() || line[i + 1].character.startsWord; // "31" for 3 l
        const bool isBehindStop =
            is_any_of(line[i - 1], U".,") && (is_letter(line[i]) || (isFigure && i > 1 && is_letter(line[i - 2])));
        return isBehindStop || (isFigure && is_letter(line[i - 1])) || (isLastFigure && is_letter(line[i])) ||
               (isLastFigure && isLast && is_any_of(line[i], U"1") && !is_any_of(line[i - 1], U"1"));
    };
    std::vector<size_t> within;
    std::vector<int> gaps;
    for (size_t i = 1; i < line.size(); ++i)
        if (!line[i].character.startsWord) {
            const bool areLetters = is_letter(line[i - 1]) && is_letter(line[i]);
            if (areLetters || has_figure(i))
                within.push_back(i);
            if (areLetters)
                gaps.push_back(gap(line[i - 1], line[i]));
        }
    if (spaces.size() < ENOUGH_SPACES || gaps.size() < ENOUGH_GAPS)
        return;
    const float usual = float(median(spaces));
    const float wide = float(std::max(1, value_at(gaps, gaps.size() - 2 - gaps.size() / 20)));
    for (size_t i : within) {
        const float space = float(gap(line[i - 1], line[i]));
        const bool areTwo = line[i].character.mayStartWord && is_small(line[i].character.code) && // no name in capitals
                            !is_any_of(line[i - 1], U"j"); // which has room behind it
        const bool isBehindOne = is_any_of(line[i - 1], U"1");
        if (space < (areTwo        ? LEAST_OF_TWO
                     : isBehindOne ? BEHIND_ONE
                                   : LEAST) *
                        usual ||
            space > MOST * usual || space < (areTwo ? WIDER_OF_TWO : WIDER) * wide ||
            has_ink(line[i - 1].box.right, line[i].box.left))
            continue;
        if (has_figure(i)) {
            line[i].character.startsWord = true;
            continue;
        }
        size_t first = i - 1, end = i + 1;
        while (first > 0 && !line[first].character.startsWord)
            --first;
        while (end < line.size() && !line[end].character.startsWord)
            ++end;
        line[i].character.startsWord = may_be_word(line, first, i) && may_be_word(line, i, end);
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
