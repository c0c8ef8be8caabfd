#include "readers/known_letters.h"

#include "chr.h"

namespace reading {
namespace {

// From U+1F00 on. Whatever mark stands above a vowel in today's print is the one accent.
constexpr std::u32string_view GREEK = U"άάάάάάάάΆΆΆΆΆΆΆΆέέέέέέέέΈΈΈΈΈΈΈΈ"
                                      U"ήήήήήήήήΉΉΉΉΉΉΉΉίίίίίίίίΊΊΊΊΊΊΊΊ"
                                      U"όόόόόόόόΌΌΌΌΌΌΌΌύύύύύύύύΎΎΎΎΎΎΎΎ"
                                      U"ώώώώώώώώΏΏΏΏΏΏΏΏάάέέήήίίόόύύώώώώ"
                                      U"άάάάάάάάΆΆΆΆΆΆΆΆήήήήήήήήΉΉΉΉΉΉΉΉ"
                                      U"ώώώώώώώώΏΏΏΏΏΏΏΏάάάαάάάάΆΆΆΆΑ’ι’"
                                      U"’’ήηήήήήΈΈΉΉΗ’’’ίίΐΐΐΐίΐΊΊΊΊΊ’’’"
                                      U"ύύΰΰρρύΰΎΎΎΎΡ’’’ώώώωώώώώΌΌΏΏΩ’’’";
constexpr char32_t FIRST_GREEK = 0x1F00;
static_assert(GREEK.size() == 256);

struct Form {
    char32_t code;
    std::u32string_view letters;
};
constexpr Form FORMS[] = {{U'Ĳ', U"IJ"}, {U'ĳ', U"ij"}, {U'ϐ', U"β"}, {U'ϑ', U"θ"},
                          {U'ϕ', U"φ"},  {U'ϱ', U"ρ"},  {U'΄', U"’"}, {U'͵', U","}};

constexpr char32_t MICRO_SIGN = U'µ';

bool is_greek(char32_t code) { return (code >= 0x370 && code < 0x400) || code - FIRST_GREEK < GREEK.size(); }

// Where the Greek model wavers between two forms of a letter, or its accents, it says both of them, one upon the other.
bool are_one(const Character &last, const Character &next)
{
    const auto plain = [](char32_t code) {
        return uint8_t(U2I(char16_t(known_letters(code == MICRO_SIGN ? U'μ' : code).front())));
    };
    return !next.startsWord && next.code != last.code && next.rough.left < last.rough.right &&
           (is_greek(last.code) || last.code == MICRO_SIGN) && plain(last.code) == plain(next.code);
}

void join_wavering(CharacterLine &line)
{
    for (size_t i = 1; i < line.size();) {
        Character &last = line[i - 1], &next = line[i];
        if (!are_one(last, next)) {
            ++i;
            continue;
        }
        next.rough.add(last.rough);
        next.startsWord = last.startsWord;
        if (last.confidence > next.confidence) {
            next.code = last.code;
            next.confidence = last.confidence;
        }
        line.erase(line.begin() + long(i) - 1);
    }
}

// Alone, "Ἡ" and "Ὁ" are articles, which have lost their marks.
void read_articles(CharacterLine &line)
{
    constexpr std::u32string_view ACCENTED = U"ΉΌ", PLAIN = U"ΗΟ";
    for (size_t i = 0; i < line.size(); ++i) {
        const bool isAlone = (i == 0 || line[i].startsWord) && (i + 1 == line.size() || line[i + 1].startsWord);
        if (const size_t place = ACCENTED.find(known_letters(line[i].code).front());
            isAlone && line[i].code >= FIRST_GREEK && place != ACCENTED.npos)
            line[i].code = PLAIN[place];
    }
}

// In a Greek word it is the letter.
void read_micro_signs_as_letters(CharacterLine &line)
{
    for (size_t i = 0; i < line.size(); ++i) {
        const bool behind = i > 0 && !line[i].startsWord && is_greek(line[i - 1].code);
        const bool before = i + 1 < line.size() && !line[i + 1].startsWord && is_greek(line[i + 1].code);
        if (line[i].code == MICRO_SIGN && (behind || before))
            line[i].code = U'μ';
    }
}

// Turkish has letters with true cedillas.
void use_romanian_commas(CharacterLine &line, std::string_view languages)
{
    constexpr std::u32string_view CEDILLAS = U"ŞşŢţ", COMMAS = U"ȘșȚț";
    if (languages.find("ron") == languages.npos || languages.find("tur") != languages.npos)
        return;
    for (Character &character : line)
        if (const size_t place = CEDILLAS.find(character.code); place != CEDILLAS.npos)
            character.code = COMMAS[place];
}

} // namespace

std::u32string known_letters(char32_t character)
{
    for (const Form &form : FORMS)
        if (form.code == character)
            return std::u32string(form.letters);
    const char32_t place = character - FIRST_GREEK;
    return {place < GREEK.size() ? GREEK[place] : character};
}

void use_known_letters(CharacterLine &line, std::string_view languages)
{
    use_romanian_commas(line, languages);
    join_wavering(line);
    read_articles(line);
    read_micro_signs_as_letters(line);
    for (size_t i = 0; i < line.size(); ++i) {
        const std::u32string letters = known_letters(line[i].code);
        line[i].code = letters.front();
        if (letters.size() == 1)
            continue;
        Character second = line[i];
        second.code = letters.back();
        second.startsWord = false;
        line[i].rough.right = second.rough.left = (second.rough.left + second.rough.right) / 2;
        line.insert(line.begin() + long(++i), second);
    }
}

} // namespace reading
