/*
 * Checks the conversions between 16-bit internal character codes, Unicode and byte character sets,
 * then the classes, case mapping, ordering and tokenizing of characters. Most cases walk a table
 * of rows, convert a character to its code first and feed that code to the function under test.
 * Two functions carry state from call to call: the set chosen with ChrSetExport governs later byte
 * conversions, and ChrUstrtok goes on in the string it was last given. One case takes the system's
 * C.UTF-8 locale as its yardstick and lists the characters for which the table differs on purpose.
 */
#include <clocale>
#include <doctest/doctest.h>
#include <string>
#include <wctype.h>

#include "chr.h"

TEST_CASE("Internal codes and Unicode")
{
    struct {
        uint16_t code;
        char16_t unicode;
        // False where several codes share one Unicode value: 0x6F2F and 0x2025 both give %, and
        // the way back can lead to one code only, here to neither of them.
        bool back;
    } const cases[] = {
        {0x2041, u'A', true},  {0x2765, u'é', true},   {0x2A69, u'i', true},  {0x2049, u'I', true},
        {0x2A49, u'İ', true},  {0x2069, u'ı', true},   {0x20D1, u'Р', true},  {0x4524, u'€', true},
        {0x482D, 0xAD, true},  {0x7F7F, 0xFFFD, true}, {0x2021, u'!', false}, {0x6F2F, u'%', false},
        {0x2025, u'%', false}, {0x203D, u'=', false},
    };
    for (auto [code, unicode, back] : cases) {
        CAPTURE(code);
        char16_t converted;
        CHECK(ChrConv2Unicode(code, &converted) == ZOV_OK);
        CHECK(converted == unicode);
        uint16_t again;
        CHECK(ChrConvFromUnicode(unicode, &again) == ZOV_OK);
        // A false row demands that the way back ends at a different code, so it fails too if the
        // codes happen to match.
        CHECK((again == code) == back);
    }
    // Stricter than ChrConv2Unicode: for 0x2025 that function delivers %, but qI2U answers 0.
    CHECK(qI2U(0x6F2F) == u'%');
    CHECK(qI2U(0x2025) == 0);

    char16_t missing;
    CHECK(ChrConv2Unicode(0x1234, &missing) == ZOV_CHR_UNKNOWN);
    CHECK(missing == u'^');
    uint16_t codes[8];
    // Conversion ends at the first character without a code. Two codes and a closing zero come
    // out, and the b behind 漢 is not among them.
    CHECK(ChrConvFromUnicodeString(u"aж漢b", codes) == ZOV_CHR_UNKNOWN);
    CHECK((codes[0] == 0x2061 && codes[1] == 0x20E5 && codes[2] == 0));
    // Valid indexes run from 0 to CHR_COUNT - 1; the loop over the table further down dereferences
    // the result on the strength of that.
    CHECK(ChrGetChrInfo(CHR_COUNT) == nullptr);
}

TEST_CASE("Characters beside the table keep their own code and Unicode value")
{
    struct {
        char16_t letter, upper;
        int32_t isLetter;
        const char *set;
        uint8_t byte;
        // A replacement byte can come with either answer: Ț leaves 'T' and reports
        // ZOV_CHR_NO_EQUIVALENT, while ≤ leaves '<' and reports ZOV_OK.
        ZOVERR answer;
    } const cases[] = {
        {u'ș', u'Ș', 1, "Windows Eastern", 0xBA, ZOV_OK},  {u'Ț', u'Ț', 1, "Windows ANSI", 'T', ZOV_CHR_NO_EQUIVALENT},
        {u'№', u'№', 0, "Windows Cyrillic", 0xB9, ZOV_OK}, {u'₽', u'₽', 0, "Windows ANSI", 0xA4, ZOV_OK},
        {u'ẞ', u'ẞ', 1, "Windows ANSI", 0xDF, ZOV_OK},     {u'☐', u'☐', 0, "Windows ANSI", 0x95, ZOV_OK},
        {u'≤', u'≤', 0, "Windows ANSI", '<', ZOV_OK},
    };
    for (const auto &test : cases) {
        CAPTURE(test.letter);
        uint16_t code, upper;
        REQUIRE(ChrConvFromUnicode(test.letter, &code) == ZOV_OK);
        CHECK(I2U(code) == test.letter);
        // Conversion to upper case works in place, so it gets a copy; the export below still needs
        // the original code.
        upper = code;
        CHECK(ChrConv2Upper(&upper) == ZOV_OK);
        CHECK(I2U(upper) == test.upper);
        CHECK(ChrIsAlpha(code) == test.isLetter);
        uint8_t bytes[2] = {};
        uint32_t count = 0;
        CHECK(ChrSetExport(test.set) == ZOV_OK);
        CHECK(ChrConv2Export(code, sizeof bytes, bytes, &count) == test.answer);
        CHECK(bytes[0] == test.byte);
        uint16_t back = 0;
        // Reading back uses the set selected above, so this must come before the switch to
        // "Unicode".
        if (test.set == std::string("Windows Cyrillic"))
            CHECK((ChrConvFromExport(bytes, &back) == ZOV_OK && back == code));
        CHECK(ChrSetExport("Unicode") == ZOV_OK);
        CHECK(ChrConv2Export(code, sizeof bytes, bytes, &count) == ZOV_OK);
        // The Unicode set writes two bytes, the low one first: № is 0x2116 and arrives as 0x16,
        // 0x21.
        CHECK((bytes[0] | bytes[1] << 8) == test.letter);
        // The selection outlives the loop, so each row puts it back for whatever converts next.
        ChrSetExport("Windows ANSI");
    }
}

TEST_CASE("Classes and case partners agree with the system's Unicode data")
{
    locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    REQUIRE(unicode);
    // The signs and the Turkish letters are skipped altogether. The pairless ones are still
    // checked for class but must be their own partner: the system turns ς into Σ, the table leaves
    // it alone.
    const std::u16string signs = u"µƒ", pairless = u"ßΐΰς", turkish = u"ıİ";
    for (int32_t i = 0; i < CHR_COUNT; ++i) {
        const CHRINFO &character = *ChrGetChrInfo(i);
        wint_t letter = character.unicode;
        CAPTURE(letter);
        if (signs.find(character.unicode) != signs.npos || turkish.find(character.unicode) != turkish.npos)
            continue;
        // Both sides may answer with any nonzero value for yes; the negations reduce them to
        // something comparable.
        CHECK(!ChrIsUpper(U2I(character.unicode)) == !iswupper_l(letter, unicode));
        CHECK(!ChrIsDigit(U2I(character.unicode)) == !iswdigit_l(letter, unicode));
        wint_t partner = ChrIsUpper(U2I(character.unicode)) ? towlower_l(letter, unicode) : towupper_l(letter, unicode);
        if (pairless.find(character.unicode) != pairless.npos)
            partner = letter;
        // The partner is stored as an internal code, not as Unicode, and a character without case
        // names itself.
        CHECK(I2U(character.partner) == partner);
    }
    freelocale(unicode);
}

TEST_CASE("Case follows the letter, not the number")
{
    // Each pair must convert both ways without loss. Here ı and İ are partners of each other, as
    // are i and I, and ß, µ, ƒ and digits stay as they are.
    struct {
        const char16_t *lower, *upper;
    } const cases[] = {
        {u"école", u"ÉCOLE"}, {u"in", u"IN"}, {u"ığ", u"İĞ"}, {u"ßµƒ", u"ßµƒ"}, {u"ž9щ", u"Ž9Щ"},
    };
    for (auto [lower, upper] : cases) {
        std::u16string text = lower;
        CHECK(ChrUConv2UpperString(text.data()) == ZOV_OK);
        CHECK(text == upper);
        CHECK(ChrUConv2LowerString(text.data()) == ZOV_OK);
        CHECK(text == lower);
        // Starts at nonzero so that a comparison that writes nothing cannot pass as equal.
        int32_t difference = 1;
        CHECK(ChrUCompIString(lower, upper, &difference) == ZOV_OK);
        CHECK(difference == 0);
    }
    uint16_t code = 0x2049;
    CHECK(ChrConv2Lower(&code) == ZOV_OK);
    CHECK(code == 0x2A69);
    char16_t sigma = u'ς';
    ChrUConv2Upper(&sigma);
    CHECK(sigma == u'ς');
}

TEST_CASE("Accented letters sort behind their base letter")
{
    // An accent counts at its own position, not merely as a tie-break: é comes after en, although
    // e alone comes before it.
    const char16_t *sorted[] = {u"", u"e", u"en", u"é", u"f"};
    for (size_t i = 1; i < std::size(sorted); ++i) {
        int32_t difference;
        CHECK(ChrUCompString(sorted[i - 1], sorted[i], &difference) == ZOV_OK);
        CHECK(difference < 0);
        CHECK(ChrUCompString(sorted[i], sorted[i - 1], &difference) == ZOV_OK);
        CHECK(difference > 0);
    }
}

TEST_CASE("A token counts when a delimiter follows it")
{
    // The leading comma yields no empty token, and null continues in the same text. The final ef
    // has no delimiter behind it, so it is not returned, and asking again still gives null.
    char16_t text[] = u",ab,cd,ef";
    CHECK(ChrUstrtok(text, u",;") == std::u16string(u"ab"));
    CHECK(ChrUstrtok(nullptr, u",;") == std::u16string(u"cd"));
    CHECK(ChrUstrtok(nullptr, u",;") == nullptr);
    CHECK(ChrUstrtok(nullptr, u",;") == nullptr);
}
