// The word "I" of a font without serifs comes out as a bar or an l, and an l as an i. Their places and their ink tell them apart.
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

// Its foot is as broad as its head; that of a T is narrower.
bool has_foot_of_capital_i(const PlacedLetter &letter)
{
    constexpr float EVEN = 0.12f, WIDEST = 0.65f; // of the foot; of its height
    const std::vector<InkRow> rows = rows_of(letter);
    const size_t serif = std::max<size_t>(1, rows.size() / 6);
    const auto widest = [&](std::span<const InkRow> part) {
        int width = 0;
        for (const InkRow &row : part)
            width = std::max(width, row.width());
        return float(width);
    };
    const float head = widest(std::span(rows).first(serif)), foot = widest(std::span(rows).last(serif));
    return std::abs(head - foot) <= EVEN * foot && float(letter.box.width()) <= WIDEST * float(rows.size());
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

// A bar reaches below the line and mostly above it; what is as high as the letters around it is one of them.
void read_bars_in_words(std::vector<PlacedLetter> &line)
{
    constexpr int FEW_LETTERS = 4;
    std::vector<int> tops, bottoms;
    for (const PlacedLetter &letter : line)
        if (letter.character.code != U'|') {
            tops.push_back(letter.box.top);
            bottoms.push_back(letter.box.bottom);
        }
    if (int(tops.size()) < FEW_LETTERS)
        return;
    std::nth_element(tops.begin(), tops.begin() + long(tops.size() / 8), tops.end());
    const int top = tops[tops.size() / 8], bottom = median(bottoms), tolerance = std::max(1, (bottom - top) / 8);
    for (size_t i = 0; i < line.size(); ++i) {
        PlacedLetter &bar = line[i];
        const int lower = bar.box.top - top; // capitals may be lower than an l
        if (bar.character.code != U'|' || std::clamp(lower, -tolerance, 2 * tolerance) != lower ||
            std::abs(bar.box.bottom - bottom) > tolerance)
            continue;
        const bool afterSmall = !bar.character.startsWord && i > 0 && line[i - 1].character.code >= U'a';
        bar.character.code = afterSmall ? U'l' : U'I';
    }
}

// A bar far from the words on both sides of it is the numeral I of a column, or belongs to a frame.
void read_bars_apart(std::vector<PlacedLetter> &line)
{
    constexpr int FAR = 2;         // heights of the bar
    constexpr float LEVEL = 0.08f; // of the line's tall letters
    const float tall = tall_height(line);
    std::vector<bool> isGone(line.size());
    for (size_t i = 0; i < line.size(); ++i) {
        const int height = line[i].box.height();
        if (line.size() == 1 || line[i].character.code != U'|' || (i > 0 && gap(line[i - 1], line[i]) < FAR * height) ||
            (i + 1 < line.size() && gap(line[i], line[i + 1]) < FAR * height))
            continue;
        const PlacedLetter &next = line[i > 0 ? i - 1 : i + 1];
        const int lower =
            std::min(std::abs(line[i].box.bottom - next.box.bottom), std::abs(line[i].box.top - next.box.top));
        if (std::max(std::abs(float(height) - tall), float(lower)) <= std::max(1.0f, LEVEL * tall))
            line[i].character.code = U'I';
        else
            isGone[i] = true;
    }
    std::erase_if(line, [&](const PlacedLetter &letter) { return isGone[size_t(&letter - line.data())]; });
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

void read_bars_as_letters(std::vector<PlacedLetter> &line)
{
    read_bars_in_words(line);
    read_bars_apart(line);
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

// "\u201CI have" and "\u201CIt is" come out as "\u201CT have" and "\u201CTt is".
void read_first_capitals(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view BEHIND = U"tnfs"; // It, In, If, Is
    for (size_t i = 0; i < line.size(); ++i) {
        const bool isFirst = i == 0 || line[i].character.startsWord ||
                             (is_quotation_mark(line[i - 1].character.code) && line[i - 1].character.startsWord);
        const bool mayBeWord =
            i + 1 == line.size() || line[i + 1].character.startsWord || is_any_of(line[i + 1], BEHIND);
        if (is_any_of(line[i], U"T") && isFirst && mayBeWord && has_foot_of_capital_i(line[i]))
            line[i].character.code = U'I';
    }
}

} // namespace reading
