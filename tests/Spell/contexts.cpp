#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <set>
#include <vector>

#include "Spell/context_verdict.h"
#include "dictionaries.h"
#include "page.h"

namespace {

using namespace std::string_literals;
using spell::Codes;

constexpr char FILE_NAME[] = "context_test.ud";

struct File {
    explicit File(const std::string &content) { std::ofstream(FILE_NAME, std::ios::binary) << content; }
    ~File() { std::remove(FILE_NAME); }
    static std::string read()
    {
        std::ifstream file(FILE_NAME, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
};

int16_t open_context(int32_t language, ZOVERR expected = ZOV_OK)
{
    int16_t handle;
    CHECK(SpellLangInit(language, &handle) == expected);
    return handle;
}

std::string wide(const Codes &codes)
{
    std::string bytes;
    for (uint16_t code : codes)
        (bytes += char(code)) += char(code >> 8);
    return bytes;
}

Codes codes(const char16_t *text) { return spell::to_codes(text); }

// What the spelling program suggests, and what a context does.
std::multiset<std::string> suggested_by_program(const std::string &word)
{
    std::FILE *out = popen(("echo " + word + " | hunspell -a -i ISO8859-1 -d en_US").c_str(), "r");
    REQUIRE(out);
    std::string line, all;
    for (int byte; (byte = std::fgetc(out)) != EOF;)
        all += char(byte);
    pclose(out);
    std::multiset<std::string> words;
    size_t start = all.find("\n& ");
    for (size_t at = all.find(": ", start); start != all.npos && at != all.npos && all[at] != '\n';) {
        size_t end = all.find_first_of(",\n", at += 2);
        words.insert(all.substr(at, end - at));
        at = end;
    }
    return words;
}

} // namespace

TEST_CASE("Handles of spell contexts are given out again, and only open ones are taken")
{
    Start start;
    for (int16_t i = 0; i < 6; ++i)
        CHECK(open_context(i % 2 ? 0 : -1) == i);
    CHECK(SpellLangClose(2) == ZOV_OK);
    CHECK(SpellLangClose(2) == ZOV_SPELL_HANDLE);
    uint16_t current;
    SpellGetHandle(&current);
    CHECK(current == 65535);
    uint32_t found;
    for (int16_t handle : {-1, 2, 6}) {
        CHECK(SpellCheckWord(handle, "house", &found) == ZOV_SPELL_HANDLE);
        CHECK(SpellCreateSect(handle, "Parts") == ZOV_SPELL_HANDLE);
        CHECK(SpellSavePD(handle, FILE_NAME) == ZOV_SPELL_HANDLE);
    }
    CHECK(open_context(0) == 2);
    SpellGetHandle(&current);
    CHECK(current == 2);
    CHECK(open_context(113, ZOV_SPELL_NOT_FOUND) == -1);
    char name[80];
    CHECK(SpellGetCodePage(2, name, sizeof name) == ZOV_OK);
    CHECK(std::string(name) == "Windows ANSI");
    SpellSetUD("no such file", nullptr);
    CHECK(open_context(0, ZOV_FILE_NOT_FOUND) == -1);
}

TEST_CASE("A context judges words by its language, its private words and its sections")
{
    Start start;
    const int16_t handle = open_context(0);
    CHECK(SpellAddWordToPD(handle, codes(u"Qvkit,").data(), 6) == ZOV_OK);
    CHECK(SpellAddWordUD(handle, "Parts", u"Kx42", 0, u"KX 42") == ZOV_OK);
    CHECK(SpellAddWordUD(handle, "Parts", u"XY-(\\d+)", 1, u"No. $1") == ZOV_OK);
    struct {
        const char16_t *word;
        int32_t known;
        uint32_t inSection;
    } const cases[] = {
        {u"house", 1, CHK_FOUND}, {u"(house)", 1, CHK_FOUND},         {u"housse", 0, CHK_NOT_FOUND},
        {u"...", 1, CHK_FOUND},   {u"QVKIT", 1, CHK_NOT_FOUND},       {u"kx42", 0, CHK_FOUND},
        {u"XY-7", 0, CHK_FOUND},  {u"hou\xFFFDse", 0, CHK_NOT_FOUND}, {u"«house»", 1, CHK_FOUND},
    };
    for (const auto &test : cases) {
        const Codes word = codes(test.word);
        CAPTURE(std::string(test.word, test.word + word.size()));
        int32_t known;
        uint32_t verdict;
        CHECK(SpellInternalWord(handle, word.data(), uint32_t(word.size()), &known) == ZOV_OK);
        CHECK(known == test.known);
        CHECK(SpellSectionWord(handle, "Parts", word.data(), uint32_t(word.size()), &verdict) == ZOV_OK);
        CHECK(verdict == test.inSection);
    }
    uint32_t verdict, replaced;
    char16_t text[20];
    CHECK(SpellSectionWord(handle, "None", codes(u"house").data(), 5, &verdict) == ZOV_SPELL_SECTION);
    CHECK(SpellReplaceWord(handle, nullptr, u"xy-12", text, 20, &verdict, &replaced) == ZOV_OK);
    CHECK((std::u16string(text) == u"No. 12" && verdict == CHK_FOUND && replaced == 1));
    CHECK(ChkReleaseDict(dictionary("en_US")) == ZOV_OK); // for everyone; the next word opens it again
    int32_t known;
    CHECK(SpellInternalWord(handle, codes(u"house").data(), 5, &known) == ZOV_OK);
    CHECK(known == 1);
}

TEST_CASE("Suggestions are those of the spelling program, the most alike first")
{
    Start start;
    const int16_t handle = open_context(0);
    for (const std::string word : {"hte", "recieve", "acomodate", "qzxv", "tommorow"}) {
        const auto suggestions = [&] {
            char text[68];
            uint32_t more;
            std::multiset<std::string> words;
            CHECK(SpellCheckWord(handle, word.c_str(), &more) == ZOV_OK);
            CHECK(more == 0);
            for (SpellSuggFirst(handle, text, &more); more; SpellSuggNext(handle, text, &more))
                words.insert(text);
            return words;
        };
        CAPTURE(word);
        bool same = false; // after a tenth of a second the library gives up, which a busy machine may need
        for (int tries = 0; tries < 10 && !same; ++tries)
            same = suggestions() == suggested_by_program(word);
        CHECK(same);
    }
    uint16_t word[80], length;
    int32_t known;
    auto first = [&](const char16_t *asked) {
        const Codes letters = codes(asked);
        SpellInternalWord(handle, letters.data(), uint32_t(letters.size()), &known);
        CHECK(SpellSuggInternalFirst(handle, word, &length) == ZOV_OK);
        return spell::to_unicode(word, length);
    };
    CHECK(first(u"(tommorow,") == u"(tomorrow,");
    CHECK(first(u"house") == u"house"); // a good word comes itself, and once
    for (SpellSuggInternalNext(handle, word, &length); length; SpellSuggInternalNext(handle, word, &length))
        CHECK(spell::to_unicode(word, length) != u"house");
    CHECK(first(u"aaaaaa") == u"");
    const Codes endless = codes((u"house" + std::u16string(1000, u'.')).c_str());
    uint16_t text[1005];
    uint32_t verdict;
    CHECK(SpellSectionWord(handle, nullptr, endless.data(), uint32_t(endless.size()), &verdict) == ZOV_OK);
    CHECK(SpellSuggInternalFirst(handle, text, &length) == ZOV_OK);
    CHECK((verdict == CHK_FOUND && length > 5 && length <= 255));
}

TEST_CASE("Files of a context's dictionaries")
{
    Start start;
    const int16_t handle = open_context(-1);
    File file("");
    uint32_t changed, length;
    CHECK(SpellAddWordUD(handle, "Parts", u"Kx", 0, u"K") == ZOV_OK);
    CHECK(SpellGetUDState(handle, &changed) == ZOV_OK);
    CHECK(changed == 1);
    CHECK(SpellSaveUD(handle, nullptr) == ZOV_SPELL_OPEN);
    CHECK(SpellSaveUD(handle, FILE_NAME) == ZOV_OK);
    CHECK(File::read() == "Morvandel internal user dictionary\n\rParts\r\n\0\0\0\0K\0x\0\0\0\0\0\0\0K\0\0\0\r\n\t\t"s);
    CHECK(SpellCloseUD(handle) == ZOV_OK);
    char16_t word[10], replacement[10];
    CHECK(SpellGetFirstWordUD(handle, "Parts", word, 20, nullptr, replacement, 20) == ZOV_SPELL_NO_MORE);
    CHECK(SpellLoadUD(handle, FILE_NAME) == ZOV_OK);
    CHECK(SpellGetFirstWordUD(handle, "Parts", word, 20, nullptr, replacement, 20) == ZOV_OK);
    CHECK((std::u16string(word) == u"Kx" && std::u16string(replacement) == u"K"));
    CHECK(SpellGetFirstWordUD(handle, "None", word, 20, nullptr, replacement, 20) == ZOV_SPELL_SECTION);

    for (const char16_t *added : {u"Hello,", u"abc", u"ab", u"Äb"})
        CHECK(SpellAddWordToPD(handle, codes(added).data(), uint32_t(codes(added).size())) == ZOV_OK);
    CHECK(SpellAddWordToPD(handle, codes(u"hello").data(), 5) == ZOV_SPELL_WORD_PRESENT);
    CHECK(SpellAddWordToPD(handle, codes(u"...").data(), 3) == ZOV_SPELL_WORD_REFUSED);
    CHECK(SpellAddWordToPD(handle, Codes(65, 0x2061).data(), 65) == ZOV_SPELL_WORD_REFUSED);
    CHECK(SpellDeleteWordFromPD(handle, codes(u"AB").data(), 2) == ZOV_OK);
    CHECK(SpellDeleteWordFromPD(handle, codes(u"hello.").data(), 6) == ZOV_SPELL_WORD_REFUSED);
    const std::string saved =
        wide(codes(u"abc")) + "\r\n" + wide(codes(u"äb")) + "\r\n" + wide(codes(u"hello")) + "\r\n";
    CHECK(SpellSavePD(handle, FILE_NAME) == ZOV_OK);
    CHECK(File::read() == saved);
    CHECK(SpellGetPDState(handle, &changed) == ZOV_OK);
    CHECK(changed == 0);

    File other(wide(codes(u"Long")) + "\n\n" + wide(codes(u"long")) + "\r\n" + wide(Codes(101, 0x2061)));
    uint16_t letters[2];
    CHECK(SpellLoadPD(handle, FILE_NAME) == ZOV_OK);
    std::vector<uint32_t> lengths;
    for (ZOVERR end = SpellGetFirstFromPD(handle, letters, &length, sizeof letters); !end;
         end = SpellGetNextFromPD(handle, letters, &length, sizeof letters))
        lengths.push_back(length);
    CHECK(lengths == std::vector<uint32_t>{2, 99, 4});
    File broken("\1\1\1\1\r\n");
    CHECK(SpellLoadPD(handle, FILE_NAME) == ZOV_SPELL_CHARACTER);
    CHECK(SpellLoadPD(handle, "no such file") == ZOV_SPELL_OPEN);
    CHECK(SpellGetFirstFromPD(handle, letters, &length, sizeof letters) == ZOV_SPELL_NO_MORE);
}

TEST_CASE("Words of a zone are judged by its own settings")
{
    Start start;
    const int16_t handle = open_context(0);
    CHECK(SpellAddWordUD(handle, "Parts", u"Kx42", 0, nullptr) == ZOV_OK);
    auto doubt = [](int32_t, const char16_t *, uint32_t *verdict, void *) -> uint32_t {
        return *verdict = CHK_NOT_FOUND;
    };
    struct {
        uint32_t control;
        bool asksHost;
        const char16_t *word;
        uint32_t verdict;
    } const cases[] = {
        {0, false, u"(kx42)", CHK_FOUND},     {0, false, u"house", CHK_FOUND},
        {0, false, u"housse", CHK_NOT_FOUND}, {0x20, false, u"kx42", CHK_NOT_FOUND},
        {0x20, false, u"Kx42", CHK_FOUND},    {0x100, false, u"(kx42)", CHK_NOT_FOUND},
        {0x10, false, u"ho use", CHK_FOUND},  {1, false, u"kx42", CHK_FOUND_USER},
        {1, false, u"house", CHK_REJECTED},   {7, false, u"housse", CHK_NOT_CHECKED},
        {7, false, u"...", CHK_FOUND},        {0, true, u"kx42", CHK_NOT_FOUND},
        {1, true, u"kx42", CHK_FOUND},        {0, true, u"housse", CHK_REJECTED},
        {4, true, u"house", CHK_FOUND},
    };
    for (const auto &test : cases) {
        tagZONE zone = {};
        zone.chk_control = test.control;
        if (test.asksHost)
            zone.chk_fn = doubt;
        Page page(u"a", zone);
        const Codes word = codes(test.word);
        uint32_t verdict, has;
        CAPTURE(test.control);
        CHECK(SpellZoneWord(handle, page.handle(), 0, word.data(), uint32_t(word.size()), &verdict) == ZOV_OK);
        CHECK(verdict == test.verdict);
        CHECK(SpellZoneHasCB(handle, page.handle(), 0, &has) == ZOV_OK);
        CHECK(has == (test.asksHost && !(test.control & 4)));
        CHECK(SpellZoneWord(handle, page.handle(), 1, word.data(), 1, &verdict) == ZOV_OCR_ZONE_INDEX);
    }
}
