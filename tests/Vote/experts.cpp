#include <cstring>

#include "qvkit/voteexperts.h"
#include "reading.h"

namespace {

std::vector<uint16_t> codes_of(const std::u16string &text)
{
    std::vector<uint16_t> codes;
    for (char16_t character : text)
        codes.push_back(U2I(character));
    return codes;
}

struct Freed {
    ~Freed() { FreeExpertsAll(); }
};

} // namespace

TEST_CASE("The characters of a word are counted by kind")
{
    const struct {
        std::u16string text;
        wc expected;
    } cases[] = {
        {u"", {}},
        {u"a1-7", {.letters = 1, .digits = 2, .ones = 1, .hyphens = 1}},
        {u"(x)[y]{z}.,_/", {.letters = 3, .stops = 1, .commas = 1, .brackets = 6, .underscores = 1, .slashes = 1}},
        {u"\xE9\xEE\x161\xFC", {.letters = 4, .accented = 2}}, // not the i with a circumflex, nor the s with a caron
        {u"\x434\x3B4\xFFFD", {.letters = 2, .rejects = 1, .cyrillic = 1, .greek = 1}},
        {u"$5\x20AC"
         u"6\xA3",
         {.digits = 2, .dollars = 2, .euros = 1}},
    };
    for (const auto &test : cases) {
        CAPTURE(test.text);
        const std::vector<uint16_t> codes = codes_of(test.text);
        wc counts;
        CVChrExpert::MapWord(codes.data(), uint32_t(codes.size()), counts);
        CHECK(std::memcmp(&counts, &test.expected, sizeof counts) == 0);
    }
}

TEST_CASE("A word is good by itself, without punctuation, without a line's hyphen, or part by part")
{
    const Words words{"sun", "sunset", "red", "Mr.", "and", "or", "caf\xC3\xA9"};
    const Freed freed;
    const struct {
        std::u16string text;
        bool good, compound;
    } cases[] = {
        {u"sun", true, true},        {u"son", false, false},
        {u"(\"sun!\")", true, true}, {u"Mr.", true, true},
        {u"Mr,", false, false},      {u"sun-\nset", true, true},
        {u"sun-\nred", true, true},  {u"and/or", false, true},
        {u"and/of", false, false},   {u"\"(red-sun)\",", true, true},
        {u"red(sun)", false, true},  {u"red(son)", false, false},
        {u"x-red", false, false},    {u"7-red", true, true},
        {u"...", false, false},      {u"re\xFFFD", false, false},
    };
    for (const auto &test : cases) {
        CAPTURE(test.text);
        CVoteRes result = Reading(test.text).result();
        result.SetCheck(words);
        CVSpellExpert spell(result);
        CHECK(spell.CheckWord(result, 0, result.GetObjNum()) == test.good);
        CHECK(spell.CheckHyphenWord(result, 0, result.GetObjNum()) == test.compound);
        result.SetCheck(nullptr); // spelling is off
        CHECK_FALSE(CVSpellExpert(result).CheckHyphenWord(result, 0, result.GetObjNum()));
    }
    CVoteRes line = Reading(u"red sun in 1990, zzz").result();
    line.SetCheck(words);
    CVSpellExpert::CVChrStat counts;
    counts.DoChrStat(line, 0, line.GetObjNum());
    CHECK(counts.words == 5);
    CHECK(counts.codes == 16);
    CHECK(counts.shortLetterWords == 2);
    CHECK(counts.letters == 11);
}

TEST_CASE("Word lists: comments and empty lines have no number, flags add forms")
{
    const std::string file = "/tmp/vote_list_test";
    std::ofstream(file) << "// first\r\n\r\n12 colour\r\n7 \r\n17 cat\nin\nin\n" << std::string(125, 'x') << "\nend";
    CVDictArray list;
    REQUIRE(list.BuildOurDict(file));
    std::remove(file.c_str());
    const struct {
        std::u16string word;
        uint32_t line;
    } cases[] = {
        {u"colour", 0}, {u"colour's", 0}, {u"colours", 0},   {u"COLOUR", VOTE_NONE},
        {u"cat", 2},    {u"ca", 2},       {u"CA", 2},        {u"CAT", 2},
        {u"in", 3},     {u"end", 6},      {u"7", VOTE_NONE}, {u"first", VOTE_NONE},
    };
    for (const auto &test : cases) {
        CAPTURE(test.word);
        const std::vector<uint16_t> codes = codes_of(test.word);
        CHECK(list.Find(codes.data(), uint32_t(codes.size())) == test.line);
    }
    CHECK(list.GetNum() == 9);
    CHECK_FALSE(list.BuildOurDict("/tmp/no such list"));
}

TEST_CASE("Some short words are surely words")
{
    const Freed freed;
    const struct {
        std::u16string text;
        uint32_t answer;
    } cases[] = {{u"of", 2}, {u"OF,", 2}, {u"The", 2}, {u"how.", 2}, {u"been", 2}, {u"etc", 1}, {u"fo", 0}, {u"a", 0}};
    for (const auto &test : cases) {
        CAPTURE(test.text);
        const CVoteRes result = Reading(test.text).result();
        CHECK(CVSpellExpert(result).CheckCurtWord(result, 0, result.GetObjNum()) == test.answer);
    }
}

TEST_CASE("Accents that another language lacks are put right by the dictionary")
{
    const Words words{"caf\xC3\xA9", "cafe"};
    const Freed freed;
    const int32_t FRENCH = CVoteRes::getLanguageID("French"), GERMAN = CVoteRes::getLanguageID("German");
    CVoteRes result = Reading(u"caf\xE8").result(), right = Reading(u"caf\xE9").result();
    result.SetCheck(words);
    for (uint32_t i = 0; i < 4; ++i) {
        result[i].language = uint8_t(GERMAN);
        right[i].language = uint8_t(FRENCH);
    }
    CVSpellExpert spell(result);
    CHECK(CVSpellExpert::possibleSameWord(right, 0, 4, right, 0, 4));
    CHECK_FALSE(CVSpellExpert::possibleSameWord(right, 0, 4, right, 0, 3));
    CVoteString found;
    const std::vector<uint16_t> plain = codes_of(u"cafe"), wrong = codes_of(u"coffe");
    CHECK(spell.searchCorrectAccentedWord(found, result, 0, false, plain.data(), 4, FRENCH, 0) == 1);
    CHECK(spell.searchCorrectAccentedWord(found, result, 0, true, wrong.data(), 5, FRENCH, 0) == 0);
    CHECK(found.GetLength() == 0);
}
