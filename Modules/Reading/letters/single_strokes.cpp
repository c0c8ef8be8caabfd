// In type without serifs an l comes out as an i, and a capital I within a name as an l. Their ink tells them apart.
#include <algorithm>
#include <span>
#include <string_view>

#include "chr.h"
#include "letters/letters.h"
#include "letters/strokes.h"
#include "medians.h"
#include "print/ink_rows.h"

namespace reading {
namespace {

std::vector<int> widths_of_rows(const PlacedLetter &letter)
{
    std::vector<int> widths;
    for (const InkRow &row : rows_of(letter))
        widths.push_back(row.ink);
    return widths;
}

// With any accent.
bool is_vowel(const PlacedLetter &letter)
{
    const auto plain = char(U2I(char16_t(letter.character.code)) & 0xFF);
    return std::string_view("aeouyAEIOUY").find(plain) != std::string_view::npos;
}

// Whether the word that a letter belongs to has another vowel than i.
bool has_vowel(const std::vector<PlacedLetter> &line, size_t letter)
{
    size_t first = letter, end = letter + 1;
    while (first > 0 && !line[first].character.startsWord)
        --first;
    while (end < line.size() && !line[end].character.startsWord)
        ++end;
    return std::any_of(line.begin() + ptrdiff_t(first), line.begin() + ptrdiff_t(end), is_vowel);
}

// Dark or coarse scans join them with their strokes.
bool dots_stand_apart(const std::vector<PlacedLetter> &line)
{
    constexpr int SEVERAL = 2;
    int apart = 0, joined = 0;
    for (const PlacedLetter &letter : line)
        if (letter.character.code == U'i')
            ++(is_unbroken(letter) ? joined : apart);
    return apart >= SEVERAL && apart >= joined;
}

} // namespace

// The abbreviations "mln" and "dlrs" come out as "min" and "dirs", and "Intangible" as "intangible". In print of that size the dot
// of an i stands apart, or swells the stroke where it touches it. What was cut out of a larger piece of ink tells nothing.
void read_even_strokes(std::vector<PlacedLetter> &line)
{
    constexpr int LARGE = 22;     // pixels
    constexpr float TALL = 0.85f; // of the line's tall letters
    const float tall = tall_height(line);
    for (size_t i = 0; i < line.size(); ++i) {
        PlacedLetter &letter = line[i];
        const int height = letter.box.height();
        const bool isCut = (i > 0 && line[i - 1].box.right == letter.box.left) ||
                           (i + 1 < line.size() && line[i + 1].box.left == letter.box.right);
        const bool isFirst =
            (i == 0 || letter.character.startsWord) && i + 1 < line.size() && !line[i + 1].character.startsWord;
        if (letter.character.code != U'i' || height < LARGE || float(height) < TALL * tall || isCut)
            continue;
        const bool hasVowel = has_vowel(line, i);
        const auto is_joined = [&](const PlacedLetter &other) { // with its dot, as in a blurred picture
            return &other != &letter && other.character.code == U'i' && is_unbroken(other);
        };
        if (hasVowel && (!isFirst || std::ranges::any_of(line, is_joined)))
            continue;
        const std::vector<int> widths = widths_of_rows(letter);
        const auto [least, most] = std::minmax_element(widths.begin() + height / 7, widths.end() - height / 7);
        if (*least > 0 && *most - *least <= 1)
            letter.character.code = hasVowel ? U'I' : U'l';
    }
}

// In names like BinaryInputError an I comes out as an l or an i; no word has these letters behind an l. An i that lost its dot, as
// in "find", is lower; in "points" it may be as high.
void read_inner_capitals(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view BEHIND = U"ptfdsv";
    constexpr float TALL = 0.85f; // of the line's tall letters
    const float tall = tall_height(line);
    const auto is_capital = [&](const PlacedLetter &letter) {
        const std::vector<InkRow> rows = rows_of(letter);
        return float(rows.size()) > TALL * tall && 3 * size_t(row_at(rows, 0.7f).width()) < rows.size() &&
               is_unbroken(letter);
    };
    const bool areApart = dots_stand_apart(line);
    for (size_t i = 1; i + 2 < line.size(); ++i) {
        char32_t &code = line[i].character.code;
        const auto goes_on = [&](size_t j) { return !line[j].character.startsWord; };
        if (((code == U'l' && !has_flag(line[i])) ||
             (code == U'i' && !line[i].character.known && areApart && is_capital(line[i]))) &&
            is_small(line[i - 1].character.code) && goes_on(i) && goes_on(i + 1) && goes_on(i + 2) &&
            line[i + 1].character.code == U'n' && BEHIND.find(line[i + 2].character.code) != BEHIND.npos)
            code = U'I';
    }
}

} // namespace reading
