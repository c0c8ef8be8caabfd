#include "letters/spellings.h"

#include <algorithm>

#include "chr.h"

namespace reading {
namespace {

using enum Kind;

size_t count(std::u16string_view text, Kind kind)
{
    return size_t(std::ranges::count_if(text, [&](char16_t code) { return kind_of(code) == kind; }));
}

// "I10", "O80.1" and "O-02", but neither "I992" nor "O.05".
bool is_code(std::u16string_view text)
{
    constexpr std::u16string_view FIGURES = u"0123456789";
    const bool hasDash = text.size() > 1 && text[1] == u'-';
    const std::u16string_view number = text.substr(hasDash ? 2 : 1);
    const size_t point = std::min(number.find_first_not_of(FIGURES), number.size());
    const bool isWhole =
        point == number.size() || (number[point] == u'.' && has_only(number.substr(point + 1), FIGURES));
    return text[0] != u'l' && isWhole && (hasDash ? point > 0 : point == 2 && number[0] != u'0');
}

// From letter to letter.
float cost_of_changes(std::u16string_view text)
{
    constexpr float NEXT[3][3] = {{0, 1.5f, 2}, {1, 0, 0}, {2.5f, 4, 0}}; // after a figure, a capital, a small letter
    constexpr float SMALL_AMID_CAPITALS = 3;
    float cost = 0;
    Kind last = OTHER;
    for (size_t i = 0; i < text.size(); ++i) {
        const Kind kind = kind_of(text[i]);
        if (last != OTHER && kind != OTHER)
            cost += NEXT[int(last)][int(kind)];
        if (i > 1 && kind == SMALL && last == CAPITAL && kind_of(text[i - 2]) == CAPITAL)
            cost += SMALL_AMID_CAPITALS; // "AIfred"
        if (kind != OTHER || !is_any_of(text[i], u".,"))
            last = kind;
    }
    return cost;
}

// "Il" is an article, and "Ill" a word, where no numeral is expected.
float cost_of_numeral(const Word &word)
{
    constexpr float NO_NUMERAL = 8, UNEXPECTED = 4, PERHAPS = 1;
    const std::u16string &text = word.text;
    const bool isWord = text == u"Il" || text == u"Ill";
    if (!isWord && has(text, SMALL) && has_only(text, u"IVXLCDMl"))
        return NO_NUMERAL; // "VIl"
    if (word.isNumeral)
        return has(text, SMALL) ? UNEXPECTED : 0;
    return has_only(text, u"Il") && !isWord ? PERHAPS : 0;
}

// The litre of "2 l", the word I, and a number.
float cost_alone(char16_t sign, const Word &word)
{
    constexpr float SMALL_ALONE = 3, NO_LITRE = 5, PERHAPS_LITRE = 0.5f, TWO_NUMBERS = 1;
    if (!word.isBehindNumber)
        return sign == u'l' ? SMALL_ALONE : 0;
    return sign == u'I' ? (word.isBeforeWord ? PERHAPS_LITRE : NO_LITRE) : sign == u'l' ? 0 : TWO_NUMBERS;
}

} // namespace

Kind kind_of(char16_t code)
{
    const uint16_t letter = U2I(code);
    return ChrIsDigit(letter) ? FIGURE : ChrIsUpper(letter) ? CAPITAL : ChrIsLower(letter) ? SMALL : OTHER;
}

bool has_only(std::u16string_view text, std::u16string_view codes)
{
    return text.find_first_not_of(codes) == text.npos;
}

bool has(std::u16string_view text, Kind kind) { return count(text, kind) > 0; }

float cost_of(const Word &word, bool isListed)
{
    constexpr float UNEXPECTED = 4, AMONG_CODES = 7, UNLISTED = 3, SMALL_FIRST = 1.5f, NO_CODE = 4;
    constexpr size_t FEW = 2; // small letters, as of "11th"
    const std::u16string &text = word.text;
    if (word.expected != OTHER)
        return count(text, word.expected) == text.size() ? 0 : UNEXPECTED;
    if (word.isCode)
        return kind_of(text[0]) == CAPITAL ? 0 : AMONG_CODES;
    if (text.size() == 1)
        return cost_alone(text[0], word);
    const bool hasFigure = has(text, FIGURE),
               isName = hasFigure || has(text, OTHER) ? count(text, SMALL) > FEW : !isListed;
    const std::u16string_view rest = std::u16string_view(text).substr(1);
    const bool isFalseCode =
        hasFigure && is_any_of(text[0], u"IOl") && !has(rest, CAPITAL) && !has(rest, SMALL) && !is_code(text);
    return cost_of_changes(text) + cost_of_numeral(word) + (isName ? UNLISTED : 0) + (isFalseCode ? NO_CODE : 0) +
           (word.beginsSentence && kind_of(text[0]) == SMALL ? SMALL_FIRST : 0);
}

float least_gain(std::u16string_view read, std::u16string_view other)
{
    constexpr float LETTER = 3, STROKE = 1.5f, TO_FIGURE = 1.5f, FROM_FIGURE = 3; // a false letter in a number is worse
    for (size_t i = 0; i < read.size(); ++i)
        if ((kind_of(read[i]) == FIGURE) != (kind_of(other[i]) == FIGURE))
            return kind_of(read[i]) == FIGURE ? FROM_FIGURE : TO_FIGURE;
    return has_only(read, STROKES) ? STROKE : LETTER;
}

} // namespace reading
