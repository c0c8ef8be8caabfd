#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <thread>
#include <vector>

#include "dictionaries.h"
#include "page.h"
#include "zovcore.h"

namespace {

using namespace std::string_literals;

constexpr char FILE_NAME[] = "user_dictionary_test.ud";

struct File {
    explicit File(const std::string &content) { write(content); }
    ~File() { std::remove(FILE_NAME); }
    static void write(const std::string &content) { std::ofstream(FILE_NAME, std::ios::binary) << content; }
    static std::string read()
    {
        std::ifstream file(FILE_NAME, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
};

std::string wide(const std::u16string &text)
{
    std::string bytes;
    for (char16_t letter : text)
        (bytes += char(letter)) += char(letter >> 8);
    return bytes;
}

HDICT load(const char *codeSet = nullptr, ZOVERR expected = ZOV_OK)
{
    HDICT dictionary;
    CHECK(ChkLoadUserDict(FILE_NAME, &dictionary, codeSet) == expected);
    return dictionary;
}

// All words, "|" between them, "/" after each section.
std::u16string words(HDICT dictionary)
{
    std::u16string all;
    uint32_t sections = 0, count = 0;
    ChkGetSectNum(dictionary, &sections);
    for (uint32_t i = 0; i < sections; ++i, all += u'/') {
        char16_t word[100];
        ChkGetSectWordNum(dictionary, i, &count);
        for (uint32_t n = 0; n < count; ++n) {
            CHECK(ChkGetSectWord(dictionary, i, n, word, sizeof word, nullptr, nullptr, 0) == ZOV_OK);
            (all += n ? u"|" : u"") += word;
        }
    }
    return all;
}

const std::string OLD_HEADER = "Morvandel internal user dictionary\n\r",
                  HEADER = "Hollbeck internal user dictionary \n\r";
const std::string PARTS = "Parts\r\n"s + "\7\0\0\0"s + wide(u"Kx42\0"s) + "\0\0\0\0"s + wide(u"\0"s) +
                          wide(u"[A-Z]{2}-(\\d+)\0"s) + "\1\0\0\0"s + wide(u"No. $1\0"s) + wide(u"(open\0"s) +
                          "\1\0\0\0"s + wide(u"\0"s) + "\r\n\t\t";

} // namespace

TEST_CASE("Files of other programs are read in every form, with both line ends")
{
    Start start;
    struct {
        std::string content;
        const char *codeSet;
        const char16_t *words;
    } const cases[] = {
        {OLD_HEADER + PARTS, nullptr, u"Kx42|[A-Z]{2}-(\\d+)|(open/"},
        {HEADER + PARTS + PARTS.substr(0, 30), nullptr, u"Kx42|[A-Z]{2}-(\\d+)|(open/Kx42/"},
        {"zeta\r\nAlpha\r\n\r\nalpha\r\nzeta", nullptr, u"Alpha|alpha|zeta/"},
        {"zeta\nAlpha\n\nalpha\n", nullptr, u"Alpha|alpha|zeta/"},
        {"caf\xC3\xA9\nna\xC3\xAFve\n", nullptr, u"café|naïve/"},
        {"caf\xE9\r\nna\xEFve\r\n", nullptr, u"café|naïve/"},
        {"caf\xC3\xA9\n", "Windows Ansi", u"cafÃ©/"},
        {"#LID 1049\r\n\xE4\xEE\xEC\r\n", nullptr, u"дом/"},
        {"#LID 1033\r\ncaf\xE9\r\n", nullptr, u"café/"},
        {wide(u"\xFEFFдом\r\ncafé\r\n"), nullptr, u"café|дом/"},
        {wide(u"дом\ncafé"), nullptr, u"café|дом/"},
        {"\x61\x20\x62\x20\r\n\x63\x20", nullptr, u"ab|c/"}, // internal codes
        {std::string(70, 'x') + "\nnext\n", nullptr,
         u"next|xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx/"},
        {"", nullptr, u""},
    };
    for (const auto &test : cases) {
        File file(test.content);
        CAPTURE(test.content);
        CHECK(words(load(test.codeSet)) == test.words);
    }
    File broken(HEADER.substr(0, HEADER.size() - 1) + "x");
    CHECK(load(nullptr, ZOV_SPELL_CHARACTER) == nullptr);
    File::write("#LID 64000\nword\n");
    CHECK(load(nullptr, ZOV_SPELL_CHARACTER) == nullptr);
    File::write("abcd\1\1");
    CHECK(load(nullptr, ZOV_SPELL_CHARACTER) == nullptr);
}

TEST_CASE("What is saved is what other programs read, and nothing of the file is lost")
{
    Start start;
    File file(OLD_HEADER + PARTS);
    HDICT dictionary = load();
    CHECK(ChkSaveUD(dictionary, FILE_NAME, 3, nullptr) == ZOV_OK);
    CHECK(File::read() == HEADER + PARTS); // with the pattern that nobody understands
    CHECK(ChkSaveUD(dictionary, "no such folder/file", 0, nullptr) != ZOV_OK);
    CHECK(File::read() == HEADER + PARTS);

    struct {
        uint32_t format;
        const char *codeSet;
        std::string content;
    } const cases[] = {
        {3, nullptr, "caf\xC3\xA9\r\nzeta\r\n"},
        {1, nullptr, "caf\xE9\r\nzeta\r\n"},
        {2, nullptr, wide(u"café\r\nzeta\r\n")},
        {1, "Unicode", wide(u"café\r\nzeta\r\n")},
    };
    for (const auto &test : cases) {
        File::write("zeta\ncaf\xC3\xA9\n");
        dictionary = load();
        CHECK(ChkSaveUD(dictionary, FILE_NAME, test.format, test.codeSet) == ZOV_OK);
        CHECK(File::read() == test.content);
    }
    CHECK(ChkCreateUDSection(dictionary, "Second") == ZOV_OK);
    CHECK(ChkSaveUD(dictionary, FILE_NAME, 1, nullptr) == ZOV_SPELL_CHARACTER); // a list has one section

    const std::string russian = "#LID 1049\r\n\xE4\xEE\xEC\r\n"; // the first line tells the code set
    File::write(russian);
    CHECK(ChkSaveUD(load(), FILE_NAME, 3, nullptr) == ZOV_OK);
    CHECK(File::read() == russian);
    File::write("\xE4\xEE\xEC\r\n"); // the host tells it
    CHECK(ChkSaveUD(load("Windows Cyrillic"), FILE_NAME, 3, nullptr) == ZOV_OK);
    CHECK(File::read() == "\xE4\xEE\xEC\r\n");
}

TEST_CASE("Words are added, found in any case, replaced and deleted")
{
    Start start;
    HDICT dictionary;
    REQUIRE(ChkLoadUserDict(nullptr, &dictionary, nullptr) == ZOV_OK);
    uint32_t verdict, replaced, changed;
    struct {
        const char16_t *word;
        uint32_t attributes;
        ZOVERR result;
    } const added[] = {
        {u"colour", 0, ZOV_OK},
        {u"Colour", 0, ZOV_OK},
        {u"colour", 0, ZOV_SPELL_WORD_PRESENT},
        {u"colour", 1, ZOV_OK},
        {u"", 0, ZOV_SPELL_WORD_REFUSED},
        {u"(open", 1, ZOV_SPELL_PATTERN},
        {u"(a+)+b", 1, ZOV_OK},
        {u"№\\d+", 1, ZOV_OK},
    };
    for (auto [word, attributes, result] : added)
        CHECK(ChkAddUDWord(dictionary, nullptr, word, attributes) == result);
    CHECK(ChkAddUDWord(dictionary, nullptr, std::u16string(3000, u'x').c_str(), 0) == ZOV_SPELL_WORD_REFUSED);
    CHECK(ChkAddUDWord(dictionary, "a\r\nb", u"word", 0) == ZOV_SPELL_WORD_REFUSED);
    CHECK(words(dictionary) == u"Colour|colour|colour|(a+)+b|№\\d+/");
    int32_t latest;
    CHECK(ChkGetSectLatestInsertPos(dictionary, 0, &latest) == ZOV_OK);
    CHECK(latest == 4);
    ChkIsUDChanged(dictionary, &changed);
    CHECK(changed == 1);

    struct {
        const char16_t *word;
        uint32_t verdict;
    } const checks[] = {
        {u"COLOUR", CHK_FOUND_USER},
        {u"№42", CHK_FOUND},
        {u"№42x", CHK_REJECTED},
        {u"aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa", CHK_REJECTED},
    };
    for (auto [word, expected] : checks) {
        CHECK(ChkReplaceWord(dictionary, nullptr, word, nullptr, 0, &verdict, &replaced) == ZOV_OK);
        CHECK((verdict == expected && replaced == 0));
    }

    File file(HEADER + PARTS);
    HDICT parts = load();
    char16_t text[8];
    CHECK(ChkReplaceWord(parts, "Parts", u"ab-1234567", text, 8, &verdict, &replaced) == ZOV_OK);
    CHECK((std::u16string(text) == u"No. 123" && replaced == 1));
    CHECK(ChkDeleteUDWord(parts, "Parts", u"Kx42", 0) == ZOV_OK);
    CHECK(ChkGetLastReplacement(parts, "Parts", text, 8, &replaced) == ZOV_OK);
    CHECK(replaced == 0);
    CHECK(ChkDeleteUDWord(parts, "Parts", u"Kx42", 0) == ZOV_SPELL_WORD_REFUSED);
    CHECK(ChkDeleteUDWord(parts, "Parts", u"(open", 1) == ZOV_OK);
    CHECK(ChkDeleteUDWord(parts, "Parts", u"[A-Z]{2}-(\\d+)", 1) == ZOV_SPELL_NO_MORE);
    CHECK(words(parts) == u"");
    CHECK(ChkDeleteUDWord(parts, "Parts", u"Kx42", 0) == ZOV_SPELL_SECTION);
    CHECK(ChkGetSectNum(dictionary, nullptr) == ZOV_OK);
    CHECK(ChkGetSectNum(::dictionary("en_US"), &changed) == ZOV_SPELL_HANDLE);
}

TEST_CASE("Words of one's own lose their mark, in the section that the zone names")
{
    Start start;
    Check check({"en_US"});
    const std::u16string text = u"the wrogn Kx42 and XY-77";
    auto suspects = [&](const tagZONE &zone) {
        Page page(text, zone);
        CHECK(ChkText(page.handle(), check) == ZOV_OK);
        return page.suspects();
    };
    CHECK(suspects({}) == u"wrogn Kx42 XY ");
    File file(HEADER + PARTS + "Other\r\n\0\0\0\0"s + wide(u"wrogn\0"s) + "\0\0\0\0"s + wide(u"\0"s) + "\r\n\t\t");
    HDICT dictionary = load();
    REQUIRE(ChkAddDict(check, dictionary) == ZOV_OK);
    CHECK(suspects({}) == u"wrogn ");
    tagZONE zone = {};
    std::string("Other").copy(zone.chk_sect, 16);
    CHECK(suspects(zone) == u"Kx42 XY ");
    zone.chk_control = 2; // no sections
    CHECK(suspects(zone) == u"wrogn Kx42 XY ");
    char16_t suggestion[64];
    REQUIRE(ChkSuggestFirst(check, u"Kx42", suggestion, 64) != ZOV_SPELL_HANDLE);
    CHECK(std::u16string(suggestion) != u"Kx42");
    CHECK(ChkRemoveDict(check, dictionary) == ZOV_OK);
    CHECK(suspects({}) == u"wrogn Kx42 XY ");
}

TEST_CASE("A divided word may be kept with its hyphen")
{
    Start start;
    Check check({"en_US"});
    File file("Uzyver-sitet\n");
    const std::u16string text = u"the Uzyver-\nsitet, a Uzyver-\nzitet";
    REQUIRE(ChkAddDict(check, load()) == ZOV_OK);
    tagZONE zone = {};
    zone.reserved = 1;
    Page page(text, zone);
    CHECK(ChkText(page.handle(), check) == ZOV_OK);
    CHECK(page.suspects() == u"Uzyverzitet ");
    zone.chk_fn = [](int32_t, const char16_t *, uint32_t *verdict, void *) -> uint32_t { return *verdict = CHK_FOUND; };
    Page agreed(text, zone); // a host that agrees with everything makes no word good
    CHECK(ChkText(agreed.handle(), check) == ZOV_OK);
    CHECK(agreed.suspects() == u"Uzyverzitet ");
    SpellSetLang(0);
    SpellEnable(1);
    SpellSetUD(FILE_NAME, nullptr);
    CHECK(SpellAll(page.handle()) == ZOV_OK);
    CHECK(page.suspects() == u"Uzyverzitet ");
}

TEST_CASE("A section of the dictionary in use, and the language, answer together")
{
    Start start;
    File file(HEADER + PARTS);
    struct {
        int32_t language;
        const char *file, *section;
        const char16_t *word;
        ZOVERR result;
        uint32_t verdict;
    } const cases[] = {
        {-1, FILE_NAME, "Parts", u"kx42", ZOV_OK, CHK_FOUND_USER},
        {-1, FILE_NAME, nullptr, u"house", ZOV_OK, CHK_REJECTED},
        {0, FILE_NAME, "Parts", u"kx42", ZOV_OK, CHK_FOUND},
        {0, FILE_NAME, nullptr, u"house", ZOV_OK, CHK_FOUND},
        {0, FILE_NAME, "Parts", u"housse", ZOV_OK, CHK_NOT_FOUND},
        {-1, nullptr, "Parts", u"house", ZOV_OK, CHK_NOT_CHECKED},
        {0, FILE_NAME, "None", u"house", ZOV_SPELL_SECTION, CHK_NOT_CHECKED},
    };
    for (const auto &test : cases) {
        CHECK(SpellSetLang(test.language) == ZOV_OK);
        CHECK(SpellSetUD(test.file, nullptr) == ZOV_OK);
        uint32_t verdict;
        CHECK(SpellCheckSectionWord(test.section, test.word, &verdict) == test.result);
        CHECK(verdict == test.verdict);
    }
}

TEST_CASE("A host edits a dictionary while pages are checked with it")
{
    Start start;
    Check check({"en_US"});
    HDICT dictionary;
    REQUIRE(ChkLoadUserDict(nullptr, &dictionary, nullptr) == ZOV_OK);
    CHECK(ChkAddUDWord(dictionary, nullptr, u"Kx42", 0) == ZOV_OK);
    CHECK(ChkAddUDWord(dictionary, nullptr, u"XY\\d+", 1) == ZOV_OK);
    REQUIRE(ChkAddDict(check, dictionary) == ZOV_OK);
    File file("Kx42\nXY77\n");
    SpellSetUD(FILE_NAME, nullptr);
    SpellSetLang(0);
    SpellEnable(1);
    tagZONE zone = {};
    zone.reserved = 3; // check, correct
    std::vector<std::thread> threads;
    for (int n = 0; n < 4; ++n)
        threads.emplace_back([&] {
            for (int i = 0; i < 50; ++i) {
                Page page(u"the wrogn Kx42 and XY77", zone);
                CHECK(ChkText(page.handle(), check) == ZOV_OK);
                CHECK(page.suspects() == u"wrogn ");
                CHECK(SpellAll(page.handle()) == ZOV_OK);
                CHECK(page.suspects() == u"wrogn ");
            }
        });
    for (char16_t letter = u'a'; letter <= u'z'; ++letter) {
        const char16_t word[] = {letter, u'q', u'q', 0};
        CHECK(ChkAddUDWord(dictionary, nullptr, word, letter % 2) == ZOV_OK);
        CHECK(ChkSaveUD(dictionary, FILE_NAME, 0, nullptr) == ZOV_OK); // SpellAll reads it again
        CHECK(ChkDeleteUDWord(dictionary, nullptr, word, letter % 2) == ZOV_OK);
    }
    for (std::thread &thread : threads)
        thread.join();
}

TEST_CASE("A host that is asked about a file asks the dictionaries")
{
    Start start;
    static HDICT dictionary;
    static int asked;
    asked = 0;
    REQUIRE(ChkLoadUserDict(nullptr, &dictionary, nullptr) == ZOV_OK);
    REQUIRE(ChkAddUDWord(dictionary, nullptr, u"Kx42", 0) == ZOV_OK);
    SpellSetUD("no such file", nullptr);
    ZovSetErrorCallback([](int32_t) -> int32_t {
        uint32_t sections = 0, verdict = 0;
        if (++asked < 3)
            SpellCheckSectionWord(nullptr, u"Kx42", &verdict);
        return ChkGetSectNum(dictionary, &sections) || sections != 1;
    });
    CHECK(ChkSaveUD(dictionary, "/dev/full", 0, nullptr) == ZOV_FILE_DISK_FULL);
    CHECK(asked == 3);
    ZovSetErrorCallback(nullptr);
}
