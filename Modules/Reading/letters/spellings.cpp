#include "letters/spellings.h"

#include <algorithm>

#include "chr.h"

namespace reading {
namespace {

using enum Kind;

constexpr std::u16string_view LIKE_FIGURES = u"OISZBl";

size_t count(std::u16string_view text, Kind kind)
{
    return size_t(std::ranges::count_if(text, [&](char16_t code) { return kind_of(code) == kind; }));
}

size_t count_sure(std::u16string_view text)
{
    return size_t(std::ranges::count_if(text, [](char16_t code) {
        return (kind_of(code) == CAPITAL || kind_of(code) == SMALL) && !is_any_of(code, LIKE_FIGURES);
    }));
}

// Beside figures few letters look like one: "IE00B" and "0x1F", but "NO2". `last`: the kind of the sign before it, without points.
bool is_unlikely(std::u16string_view text, size_t at, Kind last)
{
    if (!is_any_of(text[at], LIKE_FIGURES) || !has(text, FIGURE))
        return false;
    const auto is_figure = [&](size_t i) { return i < text.size() && (kind_of(text[i]) == FIGURE || text[i] == u'O'); };
    const std::u16string_view start = text.substr(0, 2);
    return at == 0 ? start == u"Ox" : start != u"NO" && (last == FIGURE || is_figure(at - 1) || is_figure(at + 1));
}

// Letters between figures, or figures between letters.
bool is_mixed(std::u16string_view text)
{
    int changes = 0;
    Kind last = OTHER;
    for (const char16_t code : text)
        if (const Kind kind = kind_of(code); kind != OTHER) {
            changes += last != OTHER && (kind == FIGURE) != (last == FIGURE);
            last = kind;
        } else if (!is_any_of(code, u".,") && changes < 2) {
            changes = 0;
            last = OTHER;
        }
    return changes > 1;
}

// From sign to sign.
float cost_of_changes(std::u16string_view text)
{
    constexpr float NEXT[3][3] = {{0, 1.5f, 2}, {1, 0, 0}, {1.5f, 4, 0}}; // after a figure, a capital, a small letter
    constexpr float UNLIKELY = 2.5f, SMALL_AMID_CAPITALS = 3, FIGURE_AMID_CAPITALS = 1.5f;
    const bool isLitre = text.back() == u'l' && is_number(text.substr(0, text.size() - 1)); // "5l"
    float cost = 0;
    Kind last = OTHER;
    bool isCode = false; // capitals and figures may follow each other
    for (size_t i = text.substr(0, 2) == u"0x" ? 2 : 0; i < text.size() - isLitre; ++i) {
        const Kind kind = kind_of(text[i]);
        if (last != OTHER && kind != OTHER && last != kind) {
            const bool isMixed = kind != SMALL && last != SMALL;
            const bool isNumbered = kind == FIGURE && last == CAPITAL && text[i - 1] == u'.'; // "NO.17"
            cost += isNumbered || (isMixed && isCode) ? 0 : NEXT[int(last)][int(kind)];
            isCode |= isMixed;
        }
        if (is_unlikely(text, i, last))
            cost += UNLIKELY;
        if (kind == FIGURE && last == CAPITAL && i + 1 < text.size() && kind_of(text[i + 1]) == CAPITAL)
            cost += FIGURE_AMID_CAPITALS; // "P0S01"
        if (i > 1 && kind == SMALL && last == CAPITAL && kind_of(text[i - 2]) == CAPITAL)
            cost += SMALL_AMID_CAPITALS; // "AIfred"
        if (kind != OTHER || !is_any_of(text[i], u".,"))
            last = kind;
    }
    return cost;
}

// "Il" is an article, "Ill" a word, and "Dl" a title, where no numeral is expected.
float cost_of_numeral(const Word &word, bool isListed)
{
    constexpr float NO_NUMERAL = 8, UNEXPECTED = 4, PERHAPS = 1;
    const std::u16string &text = word.text;
    const bool isWord = isListed && has(text, SMALL) && kind_of(text[0]) == CAPITAL;
    if (!isWord && has(text, SMALL) && has_only(text, u"IVXLCDMl"))
        return NO_NUMERAL; // "VIl"
    if (word.isNumeral)
        return has(text, SMALL) ? UNEXPECTED : 0;
    return has_only(text, u"Il") && !isWord ? PERHAPS : 0;
}

// The litre of "2 l", the word I, and a number.
float cost_alone(char16_t sign, const Word &word)
{
    constexpr float BAR = 4, SMALL_ALONE = 3, NO_LITRE = 5, PERHAPS_LITRE = 0.5f, TWO_NUMBERS = 1, IN_TEXT = 2;
    if (sign == u'|')
        return BAR;
    if (!word.isBehindNumber)
        return sign == u'l' ? SMALL_ALONE : 0;
    return sign == u'I'             ? (word.isBeforeWord ? PERHAPS_LITRE : NO_LITRE)
           : is_any_of(sign, u"lL") ? 0
           : word.isInText          ? IN_TEXT
                                    : TWO_NUMBERS;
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

bool is_number(std::u16string_view text) { return has(text, FIGURE) && !has(text, CAPITAL) && !has(text, SMALL); }

bool is_code(std::u16string_view text)
{
    constexpr std::u16string_view FIGURES = u"0123456789";
    const bool hasDash = text.size() > 1 && text[1] == u'-';
    const std::u16string_view number = text.substr(hasDash ? 2 : 1);
    const size_t point = std::min(number.find_first_not_of(FIGURES), number.size());
    constexpr size_t CENTS = 3; // with the point, of amounts
    const bool isWhole = point == number.size() || (number[point] == u'.' && number.size() != point + CENTS &&
                                                    has_only(number.substr(point + 1), FIGURES));
    return text[0] != u'l' && isWhole && (hasDash ? point > 0 : point == 2 && number[0] != u'0');
}

float cost_of(const Word &word, bool isListed)
{
    constexpr float UNEXPECTED = 6, AMONG_CODES = 7, UNLISTED = 3, APART = 1.5f, SMALL_FIRST = 3, NO_CODE = 4;
    constexpr size_t FEW = 2;      // small letters, as of "11th"
    constexpr size_t FEW_SURE = 3; // letters that look like no figure
    const std::u16string &text = word.text;
    if (word.expected != OTHER)
        return count(text, word.expected) == text.size() ? 0 : UNEXPECTED;
    if (word.isCode)
        return kind_of(text[0]) == CAPITAL ? 0 : AMONG_CODES;
    if (text.size() == 1)
        return cost_alone(text[0], word);
    const bool hasFigure = has(text, FIGURE);
    if (hasFigure && isListed)
        return 0; // "1st"
    const bool isName =
        hasFigure || has(text, OTHER)
            ? count(text, SMALL) > FEW || (count_sure(text) > FEW_SURE && count(text, FIGURE) == 1) || is_mixed(text)
            : !isListed;
    if (word.endsApart && text.back() == u'1' && has_only(text, u"0123456789"))
        return APART; // "51" for 5 l
    const std::u16string_view rest = std::u16string_view(text).substr(1);
    const bool isFalseCode =
        hasFigure && is_any_of(text[0], u"IOl|") && !has(rest, CAPITAL) && !has(rest, SMALL) && !is_code(text);
    return cost_of_changes(text) + cost_of_numeral(word, isListed) + (isName ? UNLISTED : 0) +
           (isFalseCode ? NO_CODE : 0) + (word.beginsSentence && kind_of(text[0]) == SMALL ? SMALL_FIRST : 0);
}

float least_gain(std::u16string_view read, std::u16string_view other)
{
    // A false letter in a number is worse than others.
    constexpr float LETTER = 3, STROKE = 2, ALONE = 2.5f, TO_FIGURE = 2, IN_PAIR = 1, FROM_FIGURE = 2, FROM_NUMBER = 4;
    float figures = 0, letters = 0; // that it would bring
    for (size_t i = 0; i < read.size(); ++i)
        if (read[i] != other[i]) {
            figures += kind_of(other[i]) == FIGURE;
            letters += kind_of(read[i]) == FIGURE;
        }
    if (figures + letters == 0)
        return read.size() == 1 || has_only(read, u"1Il|!") ? STROKE : LETTER;
    if (read.size() == 1 && letters > 0 && other != u"l")
        return FROM_NUMBER;
    if (read.size() == 1 || (is_number(read) && other.back() == u'l'))
        return ALONE; // "5l"
    return std::max(letters * (is_number(read) ? FROM_NUMBER : FROM_FIGURE), read.size() == 2 ? IN_PAIR : TO_FIGURE);
}

} // namespace reading
