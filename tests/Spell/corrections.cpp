#include "Spell/corrections.h"

#include <cstdio>
#include <fstream>

#include "Spell/suspect_level.h"
#include "dictionaries.h"
#include "page.h"

namespace {

using namespace std::string_literals;

struct Table {
    static constexpr char NAME[] = "confusions_test.szo";

    explicit Table(const std::u16string &text)
    {
        std::ofstream file(NAME, std::ios::binary);
        for (char16_t letter : text)
            file.put(char(letter)).put(char(letter >> 8));
    }
    ~Table() { std::remove(NAME); }
};

tagZONE zone_to_correct()
{
    tagZONE zone = {};
    zone.rm = RM_KEL;
    zone.reserved = 3; // check, correct
    return zone;
}

std::u16string text_of(Page &page)
{
    int32_t count;
    const LETTER *letters = page.image().GetText(&count);
    std::u16string text;
    for (int32_t i = 0; i < count; ++i) {
        text.append(letters[i].spaces, u' ');
        text += I2U(letters[i].code);
        text += letters[i].ends & LETTER_END_LINE ? u"\n" : u"";
    }
    return text;
}

} // namespace

TEST_CASE("Readings of a word come in order, few changes first")
{
    LETTER letters[9] = {};
    for (LETTER &letter : letters)
        letter.code = U2I(u'x');
    letters[0].alt1 = U2I(u'e');
    letters[1].alt1 = U2I(u'i');
    letters[1].alt2 = U2I(u't');
    letters[2].alt1 = CHR_REJECTED;
    letters[2].alt2 = U2I(u'n');
    std::u16string all;
    auto list = [&](const std::u16string &word) {
        (all += word.substr(0, 2)) += u' ';
        return false;
    };
    std::u16string word(3, u'x');
    CHECK(!spell::correct_by_alternatives({letters, 3}, 0, nullptr, word, list));
    CHECK(all == u"ex xi xt ");
    all.clear();
    word.assign(9, u'x');
    CHECK(!spell::correct_by_alternatives(letters, 0, nullptr, word, list));
    CHECK(all == u"ex xi xt ei et ");
}

TEST_CASE("The table of confusions is read as it is written")
{
    Table file(u"\xFEFF"
               u"a b\r\nRM_DOT\r\nrn m\r\n rn \t nn\r\nRM_DOT x\r\ncl d \r\nrm_hnr\r\nm rn\nabc d\nx \n");
    spell::Confusions table;
    REQUIRE(table.load(Table::NAME) == ZOV_OK);
    struct {
        int32_t section;
        const char16_t *read;
        std::vector<std::u16string> meant;
    } const cases[] = {
        {0, u"a", {u"b"}}, {RM_DOT, u"rn", {u"m", u"nn"}}, {RM_DOT, u"cl", {u"d "}}, {6, u"m", {u"rn"}}, {6, u"x", {}},
        {0, u"rn", {}},
    };
    for (const auto &test : cases) {
        const std::vector<std::u16string> *meant = table.meant(test.section, test.read);
        CHECK((meant ? *meant : std::vector<std::u16string>()) == test.meant);
    }
    Table swapped(u"\xFFFE"
                  u"a b\r\n");
    CHECK(table.load(Table::NAME) == ZOV_SPELL_CHARACTER);
    CHECK(table.load("no such file") == ZOV_SPELL_OPEN);
}

TEST_CASE("Misread words of a page are corrected, and lose nothing of their lines")
{
    Start start;
    Table file(u"\xFEFFRM_OMNIFONT_KEL\r\nrn m\r\nm rn\r\nli h\r\n");
    SpellSetLang(0);
    SpellEnable(1);
    spell::load_confusions(Table::NAME);

    Page page(u"a srnall tliing to leam\nhou\xFFFD"
              u"e on the farrn\nZrnall tbe mountaln\nwrogn",
              zone_to_correct());
    int32_t count;
    LETTER *letters = page.image().GetText(&count);
    ChkMarkWordEnds(letters, uint32_t(count));
    for (int32_t i = 0; i < count; ++i) {
        letters[i].left = uint16_t(i * 10);
        letters[i].width = 8;
        letters[i].alt1 = letters[i].code == U2I(u'b') ? U2I(u'h') : 0;
    }
    CHECK(SpellAll(page.handle()) == ZOV_OK);
    CHECK(text_of(page) == u"a small thing to learn\nhouse on the farm\nZrnall the mountaln\nwrogn\n");
    CHECK(page.suspects() == u"Zrnall mountaln wrogn ");
    letters = page.image().GetText(&count);
    CHECK((letters[2].code == U2I(u'm') && letters[2].left == 20 && letters[2].width == 18));
    CHECK((letters[2].origin & LETTER_ORIGIN_CHANGED) != 0);
    CHECK(letters[1].ends == 0);
    uint32_t total, alternatives, confusions, wildcards;
    SpellGetCorrWordNum(&total, &alternatives, &confusions, &wildcards);
    CHECK((total == 6 && alternatives == 1 && confusions == 4 && wildcards == 1));
}

TEST_CASE("What was read surely stays, and so do the words of another language")
{
    Start start;
    Table file(u"\xFEFFRM_OMNIFONT_KEL\r\nrn m\r\n");
    SpellSetLang(0);
    SpellEnable(1);
    spell::load_confusions(Table::NAME);
    struct {
        const char16_t *text;
        uint8_t doubt; // of the last word
        const char16_t *corrected;
    } const cases[] = {
        {u"look at tbe", 15, u"look at tbe\n"},
        {u"look at tbe", 16, u"look at the\n"},
        {u"on the farrn", 15, u"on the farrn\n"},
        {u"on the farrn", 16, u"on the farm\n"},
        {u"gestern haben einige alte leute nicht mehr gewusst wohin ihre kinder gegangen sind farrn", 100,
         u"gestern haben einige alte leute nicht mehr gewusst wohin ihre kinder gegangen sind farrn\n"},
    };
    for (const auto &test : cases) {
        Page page(test.text, zone_to_correct());
        int32_t count;
        LETTER *const letters = page.image().GetText(&count);
        ChkMarkWordEnds(letters, uint32_t(count));
        bool inLast = true;
        for (LETTER *letter = letters + count; letter-- > letters; inLast = inLast && !letter->spaces) {
            letter->doubt |= inLast ? test.doubt : 1;
            letter->alt1 = letter->code == U2I(u'b') ? U2I(u'h') : 0;
        }
        CHECK(SpellAll(page.handle()) == ZOV_OK);
        CHECK(text_of(page) == test.corrected);
    }
}

TEST_CASE("Only what a zone allows is corrected, and a host can stop the work")
{
    Start start;
    Table file(u"\xFEFFRM_OMNIFONT_KEL\r\nrn m\r\n");
    struct {
        char switches;
        uint32_t control, language;
        const char16_t *text, *corrected, *suspects;
    } const cases[] = {
        {0, 0, 0, u"a srnall one", u"a srnall one\n", u""},
        {1, 0, 0, u"a srnall one", u"a srnall one\n", u"srnall "},
        {3, 0x80, 0, u"a srnall one", u"a srnall one\n", u"srnall "},
        {3, 0, 0, u"a Srnall one. Srnall", u"a Srnall one. Small\n", u"Srnall "},
        {3, 0, 0, u"a (Srnall) one", u"a (Srnall) one\n", u"(Srnall) "},
        {3, 0x200, 0, u"a Srnall one", u"a Small one\n", u""},
        {3, 0, 1, u"die Warrne", u"die Warme\n", u""},
        {3, 0, 0, u"a sr-\nnall sub-\nrnit", u"a sr-\nnall sub-\nmit\n", u"sr-nall "},
    };
    for (const auto &test : cases) {
        tagZONE zone = zone_to_correct();
        zone.reserved = test.switches;
        zone.chk_control = test.control;
        SpellSetLang(int32_t(test.language));
        SpellEnable(1);
        spell::load_confusions(Table::NAME);
        Page page(test.text, zone);
        int32_t count;
        LETTER *letters = page.image().GetText(&count);
        ChkMarkWordEnds(letters, uint32_t(count));
        CHECK(SpellAll(page.handle()) == ZOV_OK);
        CHECK(text_of(page) == test.corrected);
        CHECK(page.suspects() == test.suspects);
    }
    Page page(u"a srnall one", zone_to_correct());
    SpellSetCallback([](PROGRESSMONITOR *record) { return record->process == 6 ? ZOV_ABORTED : ZOV_OK; });
    CHECK(SpellAll(page.handle()) == ZOV_OK);
    CHECK(text_of(page) == u"a srnall one\n");
    SpellSetLang(-1);
    SpellSetUD("no such file", nullptr);
    CHECK(SpellAll(page.handle()) == ZOV_FILE_NOT_FOUND);
    CHECK(SpellAll(nullptr) == ZOV_IMG_HANDLE);
}

TEST_CASE("The suspect level chooses the marks that stay")
{
    // A letter's marks: W suspect word, L suspect letter, D doubtful, C changed, O outside its set; the last row has a
    // changed letter in its word.
    struct {
        const char *marks;
        bool inDoubtfulWord;
        const char *kept[5];
    } const cases[] = {
        {"", false, {"", "", "", "", ""}},         {"L", false, {"", "", "", "", "L"}},
        {"W", false, {"", "", "W", "W", "W"}},     {"WL", false, {"", "L", "WL", "WL", "WL"}},
        {"WD", true, {"", "L", "WL", "WL", "WL"}}, {"WC", true, {"", "", "WL", "WL", "WL"}},
        {"O", false, {"", "", "", "", "L"}},       {"WO", false, {"", "L", "WL", "WL", "WL"}},
        {"L", true, {"", "", "", "L", "L"}},
    };
    for (const auto &test : cases)
        for (uint32_t level = 0; level < 5; ++level) {
            LETTER word[2] = {};
            const std::string marks = test.marks;
            auto has = [&](char mark) { return marks.find(mark) != marks.npos; };
            word[0].doubt = uint8_t((has('W') ? LETTER_DOUBT_WORD : 0) | (has('L') ? 70 : 10));
            word[0].origin = (has('D') ? LETTER_ORIGIN_DOUBTFUL : 0) | (has('C') ? LETTER_ORIGIN_CHANGED : 0);
            word[0].marks = has('O');
            word[1].origin = test.inDoubtfulWord ? LETTER_ORIGIN_CHANGED : 0;
            word[1].ends = LETTER_END_WORD;
            spell::apply_suspect_level(word, level, true);
            const std::string kept =
                (word[0].doubt & LETTER_DOUBT_WORD ? "W"s : ""s) + (word[0].doubt & LETTER_DOUBT_SUSPECT ? "L" : "");
            CAPTURE(marks);
            CAPTURE(level);
            CHECK(kept == test.kept[level]);
        }
    LETTER letter = {};
    letter.doubt = LETTER_DOUBT_WORD;
    spell::apply_suspect_level({&letter, 1}, 3, false); // nothing is checked
    CHECK(letter.doubt == 0);
}

TEST_CASE("A host asks what a single word may have been")
{
    Start start;
    int16_t handle;
    REQUIRE(SpellLangInit(0, &handle) == ZOV_OK);
    LETTER letters[4] = {};
    for (size_t i = 0; i < 4; ++i)
        letters[i].code = U2I(u"tbex"[i]);
    letters[1].alt1 = U2I(u'h');
    letters[3].alt1 = U2I(u'n');
    letters[3].alt2 = U2I(u'm');
    char text[256];
    uint32_t found;
    std::string all;
    for (ZOVERR end = SpellGetFirstCorrWord(handle, letters, 4, text, &found); !end && found;
         end = SpellGetNextCorrWord(handle, letters, text, &found))
        (all += text) += ' ';
    CHECK(all == "then them ");
    CHECK(std::string(text).empty());
    CHECK(SpellGetNextCorrWord(handle + 1, letters, text, &found) == ZOV_SPELL_HANDLE);
}
