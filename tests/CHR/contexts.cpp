/*
 * Tests character contexts, handles that record which characters are enabled through languages, a
 * class filter, extra lists, sections and zone sets. Most cases create a context, change it with
 * the HChrSet functions and then ask about single characters by their internal code. Settings stay
 * in the handle until they are replaced, so the order of calls within a case matters. Choosing
 * languages by criteria and collecting similar accents work without a context.
 */
#include <doctest/doctest.h>
#include <initializer_list>
#include <string>
#include <vector>

#include "chr.h"

namespace {

// Builds the flag array that HChrSetLanguages takes, with every language not listed set to 0. The
// constructor is not explicit, so table rows can write {LANG_GERMAN, LANG_RUSSIAN}. A temporary
// lives until the end of the full call, long enough to pass its flags.
struct Languages {
    LANG_ENA flags{};
    Languages(std::initializer_list<int> enabled)
    {
        for (int language : enabled)
            flags[language] = 1;
    }
};

// Owns the handle and frees it at the end of the scope, also when a failed REQUIRE leaves the test
// early. Hand it on as HCHR and do not copy it, as both copies would free the same handle.
struct Context {
    HCHR handle = HChrCreate();
    ~Context() { HChrFree(handle); }
    operator HCHR() const { return handle; }
};

// Keeps the order of the letters asked for, so the result can be compared with a plain string.
std::u16string enabled(HCHR context, const char16_t *letters)
{
    std::u16string result;
    for (; *letters; ++letters)
        if (HChrIsEnabled(context, U2I(*letters)))
            result += *letters;
    return result;
}

} // namespace

TEST_CASE("Characters enabled by languages and filter")
{
    struct {
        Languages languages;
        // CHR_ALL does not include CHR_PLUS: without a language € appears only once CHR_PLUS is
        // added. Languages add up and the filter then narrows them by class, so German with
        // Russian under CHR_UPPER | CHR_DIGIT leaves AÜЖ0.
        uint32_t filter;
        const char16_t *expected;
    } const cases[] = {
        {{LANG_ENGLISH}, CHR_ALL, u"Az0.,€"},
        {{LANG_FRENCH}, CHR_ALL, u"AzéÜ0.,€"},
        {{LANG_GREEK}, CHR_ALL, u"Azώ0.,€"},
        {{LANG_GERMAN, LANG_RUSSIAN}, CHR_UPPER | CHR_DIGIT, u"AÜЖ0"},
        {{}, CHR_ALL, u""},
        {{}, CHR_ALL | CHR_PLUS, u"€"},
        {{LANG_ENGLISH}, CHR_PLUS, u"€"},
    };
    // One context serves all rows: each row replaces languages and filter, while the extra € set
    // here stays.
    Context context;
    uint16_t euro[] = {0x4524, 0};
    CHECK(HChrSetEnabledplus(context, euro) == ZOV_OK);
    for (const auto &test : cases) {
        CHECK(HChrSetLanguages(context, test.languages.flags) == ZOV_OK);
        CHECK(HChrSetEnachrs(context, test.filter) == ZOV_OK);
        CHECK(enabled(context, u"AzéÜώЖ0.,€") == test.expected);
    }
    CHECK(HChrSetEnachrs(context, 64) == ZOV_CHR_ARGUMENT);
}

TEST_CASE("Lists of extra characters")
{
    Context context;
    // Lists end with a zero, hence the one element beyond CHR_COUNT.
    uint16_t list[] = {0x2765, 0x1234, 0x2A69, 0}, out[CHR_COUNT + 1];
    CHECK(HChrSetLanguagesplus(context, list) == ZOV_CHR_ARGUMENT); // one is unknown, the others count
    CHECK(HChrIsEnabled(context, 0x2765));
    // The size is in bytes and includes the closing zero, so 4 bytes below hold one code and the
    // zero.
    CHECK(HChrGetLanguagesplus(context, sizeof out, out) == ZOV_OK);
    CHECK((out[0] == 0x2765 && out[1] == 0x2A69 && out[2] == 0));
    CHECK(HChrGetLanguagesplus(context, 4, out) == ZOV_OK); // room for one
    CHECK((out[0] == 0x2765 && out[1] == 0));

    CHECK(HChrSetSectionEnabled(context, list) == ZOV_CHR_ARGUMENT); // and here nothing changes
    // A is not in the refused list; it would be off if the section had taken effect.
    CHECK(HChrIsEnabled(context, 0x2041));
    list[1] = 0x2041;
    CHECK(HChrSetSectionEnabled(context, list) == ZOV_OK);
    uint16_t count;
    CHECK(HChrGetNumberOfEnabled(context, &count) == ZOV_OK);
    // A section replaces the enabled characters rather than adding to them: é, A and i are all
    // that is left.
    CHECK(count == 3);
}

TEST_CASE("Zone sets keep what was enabled")
{
    Context context;
    uint32_t bits;
    // A zone set stores what is enabled at the moment of HChrSetZoneCharset, so the languages must
    // be set first. German goes to set 4 and French to set 1; Ä then reports 4, é reports 1 and a,
    // found in both, 4 + 1 = 5.
    HChrSetLanguages(context, Languages{LANG_GERMAN}.flags);
    CHECK(HChrSetZoneCharset(context, 3) == ZOV_CHR_ARGUMENT);
    CHECK(HChrSetZoneCharset(context, 4) == ZOV_OK);
    HChrSetLanguages(context, Languages{LANG_FRENCH}.flags);
    CHECK(HChrSetZoneCharset(context, 1) == ZOV_OK);
    CHECK(HChrIsChrenabledInSet(context, U2I(u'Ä'), &bits) == ZOV_OK);
    CHECK(bits == 4);
    CHECK(HChrIsChrenabledInSet(context, U2I(u'é'), &bits) == ZOV_OK);
    CHECK(bits == 1);
    CHECK(HChrIsChrenabledInSet(context, U2I(u'a'), &bits) == ZOV_OK);
    CHECK(bits == 5);
    CHECK(HChrIsChrenabledInSet(context, 0x1234, &bits) == ZOV_CHR_UNKNOWN);
}

TEST_CASE("Languages are found by what is asked of them")
{
    // Returns the numbers of the chosen languages in ascending order. Empty letters, script 0 and
    // a null name set no condition, so each call below tests the criteria it fills in. The buffer
    // takes seven letters and the closing zero.
    auto selected = [](const char16_t *letters, uint32_t script, uint32_t regions, const char *name) {
        uint16_t codes[8];
        ChrConvFromUnicodeString(letters, codes);
        LANG_ENA languages;
        CHECK(ChrSelectLanguages(codes, nullptr, script, regions, 0, name, 0, nullptr, languages) == ZOV_OK);
        std::vector<int> found;
        for (int n = 0; n < ZOV_LANGUAGES; ++n)
            if (languages[n])
                found.push_back(n);
        return found;
    };
    CHECK(selected(u"", SCRIPT_CYRILLIC, 127, nullptr) == std::vector<int>{28, 29, 30, 31, 32, 33, 34, 44, 62});
    CHECK(selected(u"őű", 0, 127, nullptr) == std::vector<int>{18});
    CHECK(selected(u"ñ", 0, 0x10, nullptr) == std::vector<int>{10, 36, 56, 85, 88});
    CHECK(selected(u"", 0, 127, "gERMAN") == std::vector<int>{LANG_GERMAN});

    // A context without chosen languages recommends English.
    Context context;
    int32_t language;
    CHECK(HChrRecommendLanguage(context, RM_KEL, &language) == ZOV_OK);
    CHECK(language == LANG_ENGLISH);
    HChrSetLanguages(context, Languages{LANG_RUSSIAN}.flags);
    CHECK(HChrRecommendLanguage(context, RM_KEL, &language) == ZOV_OK);
    CHECK(language == LANG_RUSSIAN);
}

TEST_CASE("Letters that look alike")
{
    Context context;
    // There is no closing zero; the length is passed in bytes.
    uint16_t word[] = {0x2050, 0x2061, 0x2052}; // P a R
    CHECK(HChrModify2Language(context, LANG_RUSSIAN, sizeof word, word) == ZOV_OK);
    CHECK(word[0] == 0x2050); // no Cyrillic language is enabled
    HChrSetLanguages(context, Languages{LANG_RUSSIAN}.flags);
    CHECK(HChrModify2Language(context, LANG_RUSSIAN, sizeof word, word) == ZOV_OK);
    // P and a have Cyrillic twins and are swapped. R has none and keeps its code, without turning
    // the answer into an error.
    CHECK((word[0] == U2I(u'Р') && word[1] == U2I(u'а') && word[2] == 0x2052));

    uint16_t similar[12];
    CHECK(ChrCollectSimilarAccents(LANG_FRENCH, U2I(u'é'), sizeof similar, similar) == ZOV_OK);
    std::u16string letters;
    for (uint16_t *code = similar; *code; ++code)
        letters += I2U(*code);
    // The letter asked for comes first and the bare base letter last.
    CHECK(letters == u"éèêëe");
}

TEST_CASE("A clone goes its own way")
{
    Context context;
    HChrSetLanguages(context, Languages{LANG_GERMAN}.flags);
    // The clone takes the settings as they are now, so it keeps ß when the original turns to
    // French. It is a bare handle and has to be freed by hand.
    HCHR clone = HChrClone(context);
    HChrSetLanguages(context, Languages{LANG_FRENCH}.flags);
    CHECK(HChrIsEnabled(clone, U2I(u'ß')));
    CHECK(!HChrIsEnabled(context, U2I(u'ß')));
    HChrFree(clone);
}
