#include "readers/alike_letters.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "chr.h"

namespace reading {
namespace {

constexpr std::u32string_view CYRILLIC = U"АВЕКМНОРСТУХІЅЈ", IN_CYRILLIC = U"ABEKMHOPCTYXISJ";
constexpr std::u32string_view GREEK = U"ΑΒΕΖΗΙΚΜΝΟΡΤΥΧΆΈΉΊΌΎ", IN_GREEK = U"ABEZHIKMNOPTYXAEHIOY";
constexpr size_t RUSSIAN = 12; // the first ones of CYRILLIC

bool is_greek(char32_t letter) { return letter >= 0x370 && letter < 0x400; }
bool is_letter(char32_t code) { return ChrUIsAlpha(char16_t(code)); }

char32_t capital(char32_t letter)
{
    char16_t code = char16_t(letter);
    ChrUConv2Upper(&code);
    return code;
}

// The Latin capital that looks as another one does; that one itself where there is none.
char32_t latin_look(char32_t letter)
{
    const std::u32string_view letters = is_greek(letter) ? GREEK : CYRILLIC,
                              looks = is_greek(letter) ? IN_GREEK : IN_CYRILLIC;
    const size_t at = letters.find(letter);
    return at == letters.npos ? letter : looks[at];
}

bool is_alike(char32_t latin, char32_t other) { return capital(latin) == latin_look(capital(other)); }

// The word without the signs around it.
std::u32string core(std::span<const Character> word)
{
    constexpr std::u32string_view AROUND = U".,:;!?()[]\"\u00AB\u00BB\u201C\u201D\u201E";
    std::u32string text;
    for (const Character &character : word)
        text += character.code;
    text.erase(0, text.find_first_not_of(AROUND));
    text.erase(text.find_last_not_of(AROUND) + 1);
    return text;
}

// Up to a number or a hyphen.
bool begins_with_any_of(std::span<const std::u32string_view> names, std::span<const Character> word)
{
    const std::u32string text = core(word);
    return std::ranges::find(names, text.substr(0, text.find_first_of(U"-0123456789"))) != names.end();
}

} // namespace

bool looks_alike(const TwoScripts &word) { return std::ranges::equal(core(word.latin), core(word.other), is_alike); }

CharacterLine in_other_script(const TwoScripts &word)
{
    const bool isGreek = std::ranges::any_of(word.other, [](const Character &c) { return is_greek(c.code); });
    const std::u32string_view letters = isGreek ? GREEK : CYRILLIC.substr(0, RUSSIAN),
                              looks = isGreek ? IN_GREEK : IN_CYRILLIC;
    CharacterLine result(word.latin.begin(), word.latin.end());
    for (Character &character : result)
        if (const size_t at = looks.find(character.code); at < letters.size())
            character.code = letters[at];
        else if (is_letter(character.code))
            return {};
    return result;
}

bool is_latin_name(std::span<const Character> word)
{
    constexpr std::u32string_view NAMES[] = {U"ABB", U"ATM",  U"ATX",  U"BMP", U"BMX", U"HP",   U"HTC",   U"HTTP",
                                             U"IBM", U"IKEA", U"IMAX", U"IP",  U"MAX", U"MIT",  U"NOKIA", U"OEM",
                                             U"PC",  U"PCX",  U"PIN",  U"TCP", U"TNT", U"XBOX", U"XP",    U"XT"};
    return begins_with_any_of(NAMES, word);
}

bool is_latin_unit(std::span<const Character> word)
{
    constexpr std::u32string_view UNITS[] = {U"KB", U"MB", U"TB"};
    return begins_with_any_of(UNITS, word);
}

OwnLetter own_letter(const TwoScripts &word)
{
    const std::u32string latin = core(word.latin), other = core(word.other);
    const auto [inLatin, inOther] = std::ranges::mismatch(latin, other, is_alike);
    if (inLatin == latin.end() || inOther == other.end())
        return OwnLetter::NONE;
    const std::u32string_view shared = std::ranges::any_of(other, is_greek) ? IN_GREEK : IN_CYRILLIC.substr(0, RUSSIAN);
    const bool isLatin = is_letter(*inLatin) && shared.find(*inLatin) == shared.npos,
               isOther = is_letter(*inOther) && latin_look(*inOther) == *inOther;
    const bool isInPieces = latin.size() == other.size() + 1 && // "Л" as "JI"
                            std::equal(inLatin + 2, latin.end(), inOther + 1, other.end(), is_alike);
    if (isOther && (!isLatin || isInPieces))
        return OwnLetter::OTHER;
    return isLatin && !isOther ? OwnLetter::LATIN : OwnLetter::NONE;
}

} // namespace reading
