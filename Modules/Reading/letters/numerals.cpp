// Roman numerals: the models know few of them, and see other words of strokes.
#include <algorithm>
#include <span>

#include "chr.h"
#include "letters/letters.h"
#include "letters/strokes.h"
#include "print/ink_rows.h"

namespace reading {
namespace {

// A stroke with a dot above it. Specks over an l make it higher than the line's other letters.
bool has_dot(const PlacedLetter &letter, float tall)
{
    constexpr float HIGHEST = 1.1f, DOT = 0.3f, APART = 0.25f,
                    WIDEST = 0.5f; // of the line's tall letters; of its height
    const std::vector<InkRow> rows = rows_of(letter);
    const auto hasInk = [](const InkRow &row) { return row.ink > 0; };
    const auto dot = std::ranges::find_if_not(rows, hasInk), stem = std::find_if(dot, rows.end(), hasInk);
    const float height = float(rows.size());
    const auto widest =
        std::max_element(rows.begin(), dot, [](const InkRow &a, const InkRow &b) { return a.width() < b.width(); });
    return stem != rows.end() && height <= HIGHEST * tall && float(dot - rows.begin()) <= DOT * height &&
           float(stem - dot) <= APART * height && widest->width() > 1 && float(widest->width()) <= WIDEST * height;
}

// "Part Il", "Ill. Findings": where a font has no serifs, I and l are one stroke. A sentence may well begin with "Ill", but none is so
// short; a picture is "Ill. 3". "Il" is a word of French and Italian, but behind a name.
bool is_of_strokes(const std::vector<PlacedLetter> &line, size_t first, size_t end)
{
    constexpr std::u32string_view BEFORE_SENTENCE = U".!?:\u201C\"", APOSTROPHES = U"'\u2019";
    const Box &one = line[first].box;
    const size_t count = end - first;
    if (count < 2 || count > 3 ||
        !std::all_of(line.begin() + long(first), line.begin() + long(end), [&](const PlacedLetter &letter) {
            return is_any_of(letter, U"Il|") && std::abs(letter.box.width() - one.width()) <= 1 &&
                   std::abs(letter.box.height() - one.height()) <= 1 && has_serifs(letter) == has_serifs(line[first]);
        }))
        return false;
    const auto next_is = [&](size_t i, auto is) {
        return i < line.size() && is(U2I(char16_t(line[i].character.code)));
    };
    if (line[first].character.code == U'l')
        return first == 0 || !is_any_of(line[first - 1], APOSTROPHES);
    const bool beginsSentence = first > 0 && is_any_of(line[first - 1], BEFORE_SENTENCE);
    if (end + 1 < line.size() && is_any_of(line[end], U".") && !next_is(end + 1, ChrIsDigit))
        return count == 2 || !beginsSentence; // "312 pages : Ill."
    const auto follows_name = [&] {
        size_t word = first - 1;
        while (word > 0 && !line[word].character.startsWord)
            --word;
        return next_is(first - 1, ChrIsAlNum) && next_is(word, ChrIsUpper);
    };
    return first > 0 && !beginsSentence && (count == 3 || (follows_name() && !next_is(end, ChrIsUpper)));
}

} // namespace

// Page numbers like "vii" and "iii" come out as "Vil" and "111": the models know few words of strokes. Beside an i, whose dot
// is as high as a capital, a small v or x is told by its size.
void read_small_numerals(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view STROKES = U"l1I|", LARGE = U"VX", SMALL = U"vx";
    constexpr float LOW = 0.85f; // of an i
    const float tall = tall_height(line);
    const auto is_part = [&](const PlacedLetter &letter) {
        const char32_t code = letter.character.code;
        return code == U'i' || STROKES.find(code) != STROKES.npos || LARGE.find(code) != LARGE.npos ||
               SMALL.find(code) != SMALL.npos;
    };
    for (size_t first = 0, end; first < line.size(); first = end) {
        for (end = first + 1; end < line.size() && !line[end].character.startsWord;)
            ++end;
        const std::span<PlacedLetter> word(line.data() + first, end - first);
        if (!std::ranges::all_of(word, is_part))
            continue;
        int dotted = 0; // height of an i
        for (PlacedLetter &letter : word)
            if (letter.character.code == U'i' ||
                (STROKES.find(letter.character.code) != STROKES.npos && has_dot(letter, tall))) {
                letter.character.code = U'i';
                dotted = std::max(dotted, letter.box.height());
            }
        for (PlacedLetter &letter : word)
            if (const size_t place = LARGE.find(letter.character.code);
                place != LARGE.npos && float(letter.box.height()) < LOW * float(dotted))
                letter.character.code = SMALL[place];
    }
}

// The models know few numerals, and read "Vill" and "XIl". "X11" is none.
void read_numerals(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view NUMERALS = U"IVXLCDM";
    for (size_t first = 0, last; first < line.size(); first = last) {
        size_t end = first;
        bool told = false; // V and X are in few other words
        for (; end < line.size() && (end == first || !line[end].character.startsWord); ++end) {
            const char32_t code = line[end].character.code;
            if (NUMERALS.find(code) == NUMERALS.npos && !is_upright_stroke(line[end]))
                break;
            told |= code == U'V' || code == U'X';
        }
        for (last = std::max(end, first + 1); last < line.size() && !line[last].character.startsWord;)
            ++last;
        const bool isWhole = end == last || !ChrIsAlNum(U2I(char16_t(line[end].character.code)));
        told |= is_of_strokes(line, first, end);
        const bool isCode = end - first > 2 && std::all_of(line.begin() + long(first) + 1, line.begin() + long(end),
                                                           [](const PlacedLetter &l) { return is_any_of(l, U"1"); });
        for (size_t i = first; i < end && told && isWhole && !isCode; ++i)
            if (is_upright_stroke(line[i]))
                line[i].character.code = U'I';
    }
}

} // namespace reading
