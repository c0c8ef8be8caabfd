// What is known about languages, and letters that resemble each other.
#include <algorithm>
#include <string_view>

#include "CHR/characters.h"
#include "CHR/context.h"
#include "Platform/ascii.h"

using namespace chr;

namespace {

// All seven low bits. As a wish it skips the region test, so it also admits a language that has no
// region bit.
constexpr uint32_t ALL_REGIONS = 127;

// Each list starts with the accent it is for, which is how similar_accents finds it; the rest
// follows in the order in which replacements are tried.
constexpr std::string_view SIMILAR_ACCENTS[] = {
    " '`\"*o^v~-:", ":~-*o^v'`\" ", "'`\"*o^v~-: ", "^*ov'`\"~-: ", "`'\"*o^v~-: ", "~-:*o^v'`\" ", "v*o^~-:'`\" ",
    "*ov^~-:'`\" ", "\"'`*o^v~-: ", "o*^v~-:'`\" ", "-~:*o^v'`\" ", "/ ",           "e ",           "_ ",
    ", ",           ") ",           ". ",           "E ",           "C ",           "R ",           "H ",
    "M ",           "S ",           "[ ",           "] ",
};

// Base bytes of Latin letters, and of the letters that look the same.
struct LookAlikes {
    // The two strings run in parallel: the byte at a place in latin looks like the byte at the
    // same place in other.
    std::string_view latin, other;
};
constexpr LookAlikes GREEK_LETTERS = {
    "ABEZHIKMNOPTYXaivopyw", "\x90\x91\x94\x95\x96\x98\x99\x9B\x9C\x9E\x9F\xA2\xA3\xA5\xA8\xB0\xB4\xB6\xB8\xBB\xBF"};
constexpr LookAlikes CYRILLIC_LETTERS = {
    "ABEKMHOPCTYXSJaeopcyxjs",
    "\xC1\xC3\xC6\xCB\xCD\xCE\xCF\xD1\xD2\xD3\xD4\xD6\xDA\xDC\xDF\xE4\xED\xEF\xF0\xF2\xF4\xFA\xF8"};
// A place found in latin is used in other without a check, so unequal lengths would read past the
// end.
static_assert(GREEK_LETTERS.latin.size() == GREEK_LETTERS.other.size());
static_assert(CYRILLIC_LETTERS.latin.size() == CYRILLIC_LETTERS.other.size());

LookAlikes look_alikes(int32_t language)
{
    if (language == LANG_GREEK)
        return GREEK_LETTERS;
    // Relies on the constants from LANG_SERBIAN to LANG_RUSSIAN being adjacent. Other languages
    // get empty strings, in which no letter is found, so their texts stay unchanged.
    return language >= LANG_SERBIAN && language <= LANG_RUSSIAN ? CYRILLIC_LETTERS : LookAlikes{};
}

// An empty wish is always met.
bool holds_all(const uint16_t *list, const uint16_t *wanted)
{
    // Both lists end with 0, and either may be null; a null list fails any wish that is not empty.
    for (; wanted && *wanted; ++wanted) {
        const uint16_t *letter = list;
        while (letter && *letter && *letter != *wanted)
            ++letter;
        if (!letter || !*letter)
            return false;
    }
    return true;
}

} // namespace

// An accent without a list gives an empty view, so that loops over the result simply do nothing.
std::string_view chr::similar_accents(uint8_t accent)
{
    for (std::string_view list : SIMILAR_ACCENTS)
        if (uint8_t(list[0]) == accent)
            return list;
    return {};
}

ZOVERR ChrGetAvailableLanguages(LANG_ENA languages)
{
    std::fill_n(languages, ZOV_LANGUAGES, 1);
    return ZOV_OK;
}

ZOVERR ChrGetLanguageInfo(int32_t language, LANGINFO *info)
{
    if (language < 0 || language >= ZOV_LANGUAGES)
        return ZOV_CHR_ARGUMENT;
    *info = characters().languages[language];
    return ZOV_OK;
}

ZOVERR ChrSelectLanguages(const uint16_t *letters, const uint16_t *financial, uint32_t script, uint32_t regions,
                          uint16_t lcid, const char *name, uint32_t, const char *code, LANG_ENA languages)
{
    for (int32_t n = 0; n < ZOV_LANGUAGES; ++n) {
        const LANGINFO &language = characters().languages[n];
        // Zero or null leaves a condition open, except for regions: there 0 shares no bit with any
        // language and selects none.
        languages[n] = (regions == ALL_REGIONS || regions & language.regions) &&
                       (!script || script == language.script) && (!lcid || lcid == language.lcid) &&
                       (!name || ascii::same(name, language.name)) && (!code || ascii::same(code, language.code)) &&
                       holds_all(language.financial, financial) && holds_all(language.letters, letters);
    }
    return ZOV_OK;
}

// The size is in bytes. Each replacement keeps the accent in the high byte and changes the base in
// the low one: for Greek, 0x2041 becomes 0x2090.
ZOVERR HChrModify2Language(HCHR context, int32_t language, uint32_t size, uint16_t *codes)
{
    LookAlikes letters = look_alikes(language);
    ContextLock lock(context);
    for (uint16_t *code = codes; code < codes + size / sizeof *codes; ++code) {
        // A zero code is in neither list, so it is passed over and does not end the loop; the
        // whole size is worked through.
        size_t place = letters.latin.find(char(*code));
        if (place == letters.latin.npos)
            continue;
        uint16_t other = uint16_t((*code & 0xFF00) | uint8_t(letters.other[place]));
        uint16_t index = index_of_code(other);
        // Without this test a text could receive letters outside the languages chosen in the
        // context.
        if (index < CHR_COUNT && lock->ofLanguages[index])
            *code = other;
    }
    return ZOV_OK;
}

// The list starts with the character itself if the language can use it, since its own accent leads
// the list of similar ones.
ZOVERR ChrCollectSimilarAccents(int32_t language, uint16_t code, uint32_t size, uint16_t *codes)
{
    if (language < 0 || language >= ZOV_LANGUAGES || !codes || size < sizeof *codes)
        return ZOV_CHR_ARGUMENT;
    const Characters &table = characters();
    // The last element is kept for the closing 0: a size of 8 bytes holds 4 codes, so at most 3
    // are collected.
    const uint16_t *last = codes + size / sizeof *codes - 1;
    uint16_t index = index_of_code(code);
    *codes = 0;
    if (index >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    for (char accent : similar_accents(table.rows[index].accent)) {
        // An exact key has the accent in the high byte and the base in the low one: accent 0x27
        // with base 0x41 gives 0x2741. The cast keeps a negative char from filling the high bits.
        uint16_t similar = table.exact(uint16_t(uint8_t(accent) << 8 | table.rows[index].base));
        if (codes < last && similar < CHR_COUNT && table.usable[language][similar])
            *codes++ = code_of(table.rows[similar]);
    }
    *codes = 0;
    return ZOV_OK;
}
