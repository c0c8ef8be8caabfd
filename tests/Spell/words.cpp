#include <fstream>
#include <thread>
#include <vector>

#include "Spell/zone_verdict.h"
#include "dictionaries.h"
#include "ocr.h"
#include "page.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

uint32_t verdict(HCHK check, const char16_t *word)
{
    uint32_t answer = 99;
    CHECK(ChkWord(check, word, &answer, nullptr) == ZOV_OK);
    return answer;
}

// A tiny dictionary of a trade beside the library, known to the spell modules from the next start on.
struct TradeDictionary {
    std::string stem;
    TradeDictionary()
    {
        char home[1024];
        REQUIRE(ZovGetHomePath(home, sizeof home) == ZOV_OK);
        stem = std::string(home) + "en_legaltest";
        std::ofstream(stem + ".aff") << "SET ISO8859-1\nTRY etonx\n";
        std::ofstream(stem + ".dic") << "3\nestoppel\ntort\nd'accord\n";
    }
    ~TradeDictionary()
    {
        std::remove((stem + ".aff").c_str());
        std::remove((stem + ".dic").c_str());
    }
};

} // namespace

TEST_CASE("Single words")
{
    Start start;
    Check check({"en_US"});
    struct {
        const char16_t *word;
        uint32_t verdict;
    } const cases[] = {
        {u"house", CHK_FOUND},       {u"housse", CHK_NOT_FOUND}, {u"House", CHK_FOUND},
        {u"maison", CHK_NOT_FOUND},  {u"дом", CHK_NOT_FOUND},    {u"hou\xFFFDse", CHK_NOT_FOUND},
        {u"(house)", CHK_NOT_FOUND},
    };
    for (auto [word, expected] : cases)
        CHECK(verdict(check, word) == expected);
    CHECK(verdict(check, std::u16string(65, u'1').c_str()) == CHK_NOT_FOUND);

    uint32_t answer;
    HDICT found;
    CHECK(ChkEngineWord(check, u"(house)!", &answer, &found, 1, nullptr) == ZOV_OK);
    CHECK((answer == CHK_FOUND && found == dictionary("en_US")));
    CHECK(ChkEngineWord(check, u"(!", &answer, &found, 1, nullptr) == ZOV_OK);
    CHECK((answer == CHK_FOUND && found == nullptr));
    CHECK(ChkEngineWord(check, u"xhousex", &answer, &found, 0, u"x") == ZOV_OK);
    CHECK(answer == CHK_FOUND);
    CHECK(ChkLangWord(check, 1, u"house", &answer, &found) == ZOV_OK);
    CHECK(answer == CHK_NOT_CHECKED);
}

TEST_CASE("Suggestions come likeliest first and never repeat the word")
{
    Start start;
    Check check({"en_US"});
    char16_t text[64];
    std::u16string all;
    for (ZOVERR end = ChkSuggestFirst(check, u"helo", text, 64); !end; end = ChkSuggestNext(check, text, 64))
        (all += text) += u' ';
    size_t help = all.find(u"help "), hello = all.find(u"hello ");
    CHECK((help < hello && hello != all.npos));

    CHECK(ChkSuggestFirst(check, u"house", text, 64) == ZOV_OK);
    CHECK(std::u16string(text) == u"house");
    while (!ChkSuggestNext(check, text, 64))
        CHECK(std::u16string(text) != u"house");
    CHECK(ChkSuggestNext(check, text, 64) == ZOV_SPELL_NO_MORE);
    CHECK(ChkSuggestFirst(check, u"helo", text, 4) == ZOV_OK);
    CHECK(std::u16string(text).size() == 3);
}

TEST_CASE("A trade dictionary goes with its language, or stands alone")
{
    TradeDictionary files;
    Start start;
    uint32_t answer, id, count;
    DICTDESC description;
    Check alone({"en_legaltest"});
    CHECK(ChkLangWord(alone, 0, u"estoppel", &answer, nullptr) == ZOV_OK);
    CHECK(answer == CHK_NOT_CHECKED);
    CHECK(ChkLangWord(alone, -1, u"estoppel", &answer, nullptr) == ZOV_OK);
    CHECK(answer == CHK_FOUND);
    CHECK(verdict(alone, u"d’accord") == CHK_FOUND); // as it is printed
    Check both({"en_legaltest", "en_US"});
    CHECK(ChkLangWord(both, 0, u"estoppel", &answer, nullptr) == ZOV_OK);
    CHECK(answer == CHK_FOUND);
    CHECK(ChkGetFirstLangExtDict(&description, &id, &count) == ZOV_OK);
    CHECK(description.kind == CHK_KIND_ADDITIONAL);

    HDICT file;
    CHECK(ChkLoadLangExtDict((files.stem + ".dic").c_str(), &file) == ZOV_OK);
    Check empty({});
    CHECK(ChkAddDict(empty, file) == ZOV_OK);
    CHECK(verdict(empty, u"tort") == CHK_FOUND);
    CHECK(ChkReleaseDict(file) == ZOV_OK);
    CHECK(verdict(empty, u"tort") == CHK_NOT_CHECKED);
    std::ofstream(files.stem + ".dic") << "1\nusufruct\n"; // a closed dictionary stays at hand, unless its file changes
    CHECK(ChkLoadLangExtDict((files.stem + ".dic").c_str(), &file) == ZOV_OK);
    Check changed({});
    CHECK(ChkAddDict(changed, file) == ZOV_OK);
    CHECK(verdict(changed, u"usufruct") == CHK_FOUND);
    CHECK(verdict(changed, u"tort") == CHK_NOT_FOUND);
    CHECK(ChkLoadLangExtDict("no such file", &file) == ZOV_SPELL_MODULE);
    CHECK(file == nullptr);
}

TEST_CASE("Handles that do not exist")
{
    uint32_t answer;
    CHECK(ChkWord(nullptr, u"a", &answer, nullptr) == ZOV_SPELL_NO_DICTIONARY); // not started
    Start start;
    HCHK check;
    REQUIRE(ChkAttachDicts(nullptr, 0, &check) == ZOV_OK);
    HDICT unknown = reinterpret_cast<HDICT>(check);
    CHECK(ChkReAttachDicts(check, &unknown, 1) == ZOV_SPELL_HANDLE); // and the handle is gone
    CHECK(ChkWord(check, u"a", &answer, nullptr) == ZOV_SPELL_HANDLE);
    CHECK(ChkFreeCheckHandle(check) == ZOV_SPELL_HANDLE);
    CHECK(ChkAttachDicts(&unknown, 1, &check) == ZOV_SPELL_HANDLE);
    CHECK(check == nullptr);
    DICTDESC description;
    CHECK(ChkGetDictDesc(unknown, &description) == ZOV_SPELL_HANDLE);
}

TEST_CASE("The host's callback and the dictionaries decide together")
{
    constexpr uint32_t ANSWERS[][5] = {
        // callback rejects, not found, not checked, found, found for good; rows: dictionaries answer 1, 2, 3
        {0, 0, 1, 1, 3},
        {0, 0, 2, 1, 3},
        {0, 3, 3, 3, 4},
    };
    for (uint32_t dictionaries = 1; dictionaries <= 3; ++dictionaries)
        for (uint32_t callback = 0; callback <= 4; ++callback)
            CHECK(spell::verdict_with_callback(true, dictionaries, callback) == ANSWERS[dictionaries - 1][callback]);
    CHECK(spell::verdict_with_callback(false, 2, CHK_FOUND) == CHK_FOUND);
    constexpr uint32_t KNOWN_TO_SECTION[] = {0, 1, 3, 3, 4};
    for (uint32_t callback = 0; callback <= 4; ++callback)
        CHECK(spell::section_verdict_with_callback(callback) == KNOWN_TO_SECTION[callback]);
}

TEST_CASE("Several pages are checked at once")
{
    Start start;
    Check check({"en_US"});
    std::vector<std::thread> threads;
    for (int n = 0; n < 4; ++n)
        threads.emplace_back([&] {
            Page page(u"Some words of a page, a few of them wrogn");
            HCHK own;
            CHECK(ChkAttachDictSet(check, &own) == ZOV_OK);
            for (int i = 0; i < 20; ++i)
                CHECK(ChkText(page.handle(), i % 2 ? own : HCHK(check)) == ZOV_OK);
            CHECK(page.suspects() == u"wrogn ");
            ChkFreeCheckHandle(own);
        });
    for (std::thread &thread : threads)
        thread.join();
}

TEST_CASE("Suspect words are counted, by either name")
{
    Start start;
    Check check({"en_US"});
    Page page(u"a wrod, another wrod and a good one");
    CHECK(ChkText(page.handle(), check) == ZOV_OK);
    void *entry;
    REQUIRE(ZovGetAddr(ZOV_ROOM_SPELL, "_SpellGetSuspectWordNum@8", &entry) == ZOV_OK);
    uint32_t words;
    OcrSetLA(0);
    CHECK(SpellGetRejectWordNum(page.handle(), &words) == ZOV_OK);
    CHECK(words == 0); // as long as checking is off
    SpellEnable(1);
    CHECK(reinterpret_cast<decltype(&SpellGetRejectWordNum)>(entry)(page.handle(), &words) == ZOV_OK);
    CHECK(words == 2);
}

TEST_CASE("Languages of the spell modules")
{
    Start start;
    CHECK(SpellSetLang(0) == ZOV_OK);
    CHECK(SpellSetLang(113) == ZOV_SPELL_NOT_FOUND);
    int32_t language;
    SpellGetLang(&language);
    CHECK(language == 0);
    char name[64];
    CHECK(SpellGetFirstFileName(0, name, sizeof name) == ZOV_OK);
    CHECK(std::string(name) == "QVSpHunspell.so");
    CHECK(SpellGetNextFileName(name, sizeof name) == ZOV_OK);
    CHECK(std::string(name).ends_with(".dic"));
    CHECK(SpellGetFirstFileName(113, name, sizeof name) == ZOV_SPELL_NOT_FOUND);
    CHECK(name[0] == 0);
}
