#include <cstdio>
#include <doctest/doctest.h>
#include <fstream>

#include "dictionaries.h"
#include "page.h"

namespace {

std::string utf8(const std::u16string &text)
{
    std::string bytes;
    for (char16_t letter : text)
        if (letter < 0x80)
            bytes += char(letter);
        else
            (bytes += char(0xC0 | letter >> 6)) += char(0x80 | (letter & 0x3F));
    return bytes;
}

// What the program finds misspelt in a text.
std::string misspelt(const std::string &dictionary, const std::u16string &text)
{
    std::u16string joined = text;
    for (size_t at; (at = joined.find(u"-\n")) != joined.npos;)
        joined.erase(at, 2);
    std::ofstream("spell_test.txt") << utf8(joined) << '\n';
    std::FILE *out = popen(("hunspell -i UTF-8 -d " + dictionary + " -l spell_test.txt").c_str(), "r");
    REQUIRE(out);
    std::string words;
    char word[100];
    while (std::fscanf(out, "%99s", word) == 1)
        (words += word) += ' ';
    pclose(out);
    std::remove("spell_test.txt");
    return words;
}

} // namespace

TEST_CASE("Pages are judged as the spelling program judges their text")
{
    Start start;
    struct {
        const char *dictionary;
        int32_t language;
        const char16_t *text;
    } const cases[] = {
        {"en_US", 0,
         u"The quick brown fox (a clever one) jumps over the lazzy dog, doesn't it?\n"
         u"\"Well-known\" and well-knwon words, some of them di-\n"
         u"vided at the end of a line, others wrongly divi-\n"
         u"dedd; a cafe in Paris, 1,250 pages, 1999 - colour.\n"
         u"Teh end: mother-in-law, mother-im-law, state-of-the-art."},
        {"de_DE", 1,
         u"Die schöne Müllerin geht über die Brücke, und die Strasse heißt Hauptstraße.\n"
         u"Ein Donaudampfschiff fährt vorbey; Größe und Grösse sind Fra-\n"
         u"gen der Rechtschreibung."},
        {"ru_RU", 34, u"Съешь ещё этих мягких французских булок, да выпей чаю.\nМалако и хлеб - всему гала-\nва."},
    };
    for (const auto &test : cases) {
        CAPTURE(std::string(test.dictionary));
        Check check({test.dictionary});
        Page page(test.text);
        CHECK(ChkText(page.handle(), check.handle) == ZOV_OK);
        CHECK(utf8(page.suspects()) == misspelt(test.dictionary, test.text));
        CHECK(page.letters()[0].language == test.language);
    }
}

TEST_CASE("A page keeps none of the settings of the one before")
{
    Start start;
    Check check({"en_US"});
    auto reject = [](int32_t, const char16_t *, uint32_t *verdict, void *) -> uint32_t {
        return *verdict = CHK_REJECTED;
    };
    auto count = [](int32_t, const char16_t *, uint32_t *, void *data) -> uint32_t {
        return ++*static_cast<int *>(data);
    };
    int asked = 0;

    tagZONE strict = {};
    strict.chk_fn = reject;
    Page page(u"good words", strict);
    CHECK(ChkText(page.handle(), check) == ZOV_OK);
    CHECK(page.suspects() == u"good words ");

    // The same image and zone with other settings, as when the next page lies at the same address.
    page.image().SetZoneChkFn(0, count);
    page.image().SetZoneCBdata(0, reinterpret_cast<uintptr_t>(&asked));
    CHECK(ChkText(page.handle(), check) == ZOV_OK);
    CHECK(page.suspects() == u"");
    CHECK(asked == 2);
    page.image().SetZoneChkFn(0, reject);
    page.image().SetZoneChkControl(0, 4); // no callback
    CHECK(ChkText(page.handle(), check) == ZOV_OK);
    CHECK(page.suspects() == u"");
}

TEST_CASE("Words that a page says are good stay so, and unread letters are suspect")
{
    Start start;
    Check check({"en_US"});
    Page page(u"wrod wrod \xFFFDord");
    LETTER *letters = page.letters();
    for (int i = 0; i < 4; ++i) {
        letters[i].doubt = 0;
        letters[i].language = 7;
    }
    CHECK(ChkText(page.handle(), check) == ZOV_OK);
    CHECK(page.suspects() == u"wrod \xFFFDord ");
    CHECK(letters[0].language == 7);
}

TEST_CASE("Letters without a language get that of the page or of their zone")
{
    Start start;
    Page page(u"ab");
    LETTER *letters = page.letters();
    auto settle = [&](std::initializer_list<int> languages) {
        LANG_ENA enabled = {};
        for (int language : languages)
            enabled[language] = 1;
        ChrSetLanguages(enabled);
        CHECK(ChkConsolidateLang(page.handle()) == ZOV_OK);
    };
    constexpr int ENGLISH = 0, GERMAN = 1, ZULU = 113; // no dictionary for the last
    settle({GERMAN});
    CHECK((letters[0].language == GERMAN && letters[0].doubt & LETTER_DOUBT_WORD));
    letters[0].language = -1;
    page.image().SetZoneLang(0, ENGLISH, -1);
    settle({ENGLISH, ZULU});
    CHECK((letters[0].language == ENGLISH && letters[1].language == GERMAN));
    letters[0].language = -1;
    page.image().SetZoneLang(0, -1, -1);
    settle({ENGLISH, ZULU});
    CHECK((letters[0].language == -1 && !(letters[0].doubt & LETTER_DOUBT_WORD)));
    settle({ENGLISH});
}

TEST_CASE("Without a dictionary nothing is suspect")
{
    Start start;
    Check check({});
    Page page(u"wrod");
    CHECK(ChkText(page.handle(), check) == ZOV_OK);
    CHECK(page.suspects() == u"");
    CHECK(ChkText(nullptr, check) == ZOV_OK);
}
