#include "reading.h"

TEST_CASE("Letters become objects and letters again")
{
    Reading page(u"A fine day,\nthe sun is out.");
    page.letters[2].alt1 = U2I(u'l');
    CVoteRes result = page.result();
    CHECK(result.GetObjNum() == page.letters.size());
    CHECK(result.GetLanguage() == 0);
    Letters back(result.GetLength());
    REQUIRE(result.write2Letters(back.data(), result.GetLength()) == page.letters.size());
    CHECK(text_of(back) == u"A fine day,\nthe sun is out.");
    CHECK(back[2].alt1 == page.letters[2].alt1);
    CHECK(back[5].left == page.letters[5].left);
    CHECK(back[5].language == -1);
}

TEST_CASE("Letters that share a box are one object")
{
    Reading page(u"xfi");
    page.letters[2].left = page.letters[1].left;
    page.letters[2].top = page.letters[1].top;
    page.letters[2].height = page.letters[1].height;
    page.letters[2].alt1 = U2I(u'l');
    CVoteRes result = page.result();
    REQUIRE(result.GetObjNum() == 2);
    CHECK(CVStrI(result[1]).length == 2);
    CHECK(result[1].first.Count() == 2);
    CHECK(result[1].first.At(0) == 0);
    CHECK(result[1].first.At(1) == U2I(u'l'));
    Letters back(3);
    CHECK(result.write2Letters(back.data(), 3) == 3);
    CHECK(back[1].ends == 0);
    CHECK(back[2].ends == LETTER_END_LINE);

    page.letters[2].zone = 1;
    CHECK(page.result().GetObjNum() == 3);
}

TEST_CASE("What ends a word at a line's end")
{
    const struct {
        uint16_t code;
        uint8_t spaces, flags;
    } cases[] = {
        {U2I(u'a'), 0, VOTE_WORD_END | VOTE_LINE_END},
        {CHR_HYPHEN, 0, VOTE_LINE_END},
        {CHR_HYPHEN, 1, VOTE_WORD_END | VOTE_LINE_END},
        {CHR_SOFT_HYPHEN, 1, VOTE_LINE_END},
    };
    for (const auto &test : cases) {
        LETTER letter = {};
        letter.code = test.code, letter.spaces = test.spaces, letter.ends = LETTER_END_LINE;
        CHECK(CVoteObj::SetBorderFlags(letter) == test.flags);
    }
}

TEST_CASE("Objects are put in and taken out with their text")
{
    const CVoteRes source = Reading(u"one two").result();
    CVoteRes result = Reading(u"abcd").result();
    result.InsertObjs(1, source, 3, 3);
    CHECK(text_of(result) == u"atwo\nbcd");
    result.RemoveObjs(0, 2);
    CHECK(text_of(result) == u"wo\nbcd");
    result.AddObjs(source, 0, 3);
    CHECK(result.GetObjFromString(3) == 3);
    CHECK(result.GetObjFromString(result.GetLength()) == result.GetObjNum());
    uint32_t word = 1;
    CHECK(result.GetWord(&word) == 0);
    CHECK(word == 2);
    result.RemoveObjs(0, result.GetObjNum());
    CHECK(result.GetLength() == 0);
    CHECK_THROWS_AS(result.RemoveObjs(0, 1), voteerr);
    CHECK_THROWS_AS(result.GetStringAt(word, 1), voteerr);
}

TEST_CASE("Copies of an object have no alternatives, copies of a result do")
{
    CVoteRes result = Reading(u"ab").result();
    result[1].second.Set(0, 77);
    CHECK(CVoteObj(result[1]).second.Count() == 0);
    CHECK(CVoteRes(result)[1].second.At(0) == 77);
    CVoteRes assigned;
    result.SetLanguage(nullptr);
    assigned = result;
    CHECK(assigned.GetLanguageName() == "English");
}

TEST_CASE("Languages have the vote's own names")
{
    CHECK(CVoteRes::getLanguageID("zulu") == 113);
    CHECK(CVoteRes::getLanguageID("Russian") == 34);
    CHECK(CVoteRes::getLanguageID("African") == 35);
    CHECK(CVoteRes::getLanguageID("?????") == 0);
    CHECK(CVoteRes::getLanguageID("unknown") == -1);
}

TEST_CASE("The spelling mark goes to whole words that were changed")
{
    CVoteRes result = Reading(u"one two six").result();
    result[1].changes = 8, result[2].flags |= VOTE_SUSPECT;
    result[3].changes = 8, result[4].doubt = 5;
    result[7].flags |= VOTE_SUSPECT; // not changed: stays as it is
    Letters letters(9);
    result.write2Letters(letters.data(), 9);
    std::string marks;
    for (const LETTER &letter : letters)
        marks += letter.doubt & LETTER_DOUBT_WORD ? 'S' : '.';
    CHECK(marks == "SSS....S.");
}

TEST_CASE("Spaces follow the gaps, and columns stand under each other")
{
    Page page;
    const auto spaces_of = [&](Reading &reading) {
        CVoteRes::expSpaces(reading.letters.data(), uint32_t(reading.letters.size()), page.handle());
        std::vector<int> spaces;
        for (const LETTER &letter : reading.letters)
            if (letter.spaces)
                spaces.push_back(letter.spaces);
        return spaces;
    };
    Reading wide(u"a b", 100, 300); // size 14 at 300 dpi: 42 pixels high, a space is 31 wide
    for (LETTER &letter : wide.letters)
        letter.size = 14;
    CHECK(spaces_of(wide) == std::vector<int>{300 / 31, 1});

    // A space is 22 wide. The last line's number stands two spaces further and is moved under the others.
    Reading table(u"ab 1\ncd 2\nef 3", 100, 0);
    const int columns[] = {0, 300, 300, 350};
    for (int line = 1; line <= 3; ++line) {
        table.letters[size_t(line) * 3 - 3].spaces = 1; // a word has ended before it
        LETTER &number = table.letters[size_t(line) * 3 - 1];
        number.left = uint16_t(columns[line]);
        number.width = 60;
    }
    const int gap = (300 - 44) / 22;
    CHECK(spaces_of(table) == std::vector<int>{1, gap, 1, gap, 1, gap});
}

TEST_CASE("A character that its zone does not enable is rejected")
{
    Page page;
    const uint32_t digits = 2;
    uint32_t filter = 0;
    ChrGetEnachrs(&filter);
    ChrSetEnachrs(CHR_DIGIT);
    REQUIRE(HChrSetZoneCharset(nullptr, digits) == ZOV_OK);
    ChrSetEnachrs(filter);
    CVoteRes result = Reading(u"1a2").result();
    result.SetImage(page.handle());
    DeleteNotEnabledChars(&result); // nothing is known about the zone
    CHECK(text_of(result) == u"1a2");
    page.image().SetZoneCharSetMask(0, digits);
    DeleteNotEnabledChars(&result);
    CHECK(text_of(result) == u"1\uFFFD2");
    CHECK((result[1].marks & VOTE_MARK_NOT_ENABLED) != 0);
}

TEST_CASE("Text files and letter dumps")
{
    Reading page(u"naïve\nend");
    CVoteRes result = page.result();
    std::FILE *file = std::tmpfile();
    REQUIRE(result.c2t(file, "Windows ANSI"));
    std::rewind(file);
    char text[32] = "";
    std::fread(text, 1, sizeof text, file);
    CHECK(std::string(text) == "na\xEFve \r\nend \r\n");

    std::rewind(file);
    uint32_t count = uint32_t(page.letters.size());
    std::fwrite("LCS2", 1, 4, file);
    std::fwrite(&count, 4, 1, file);
    std::fwrite(page.letters.data(), sizeof(LETTER), count, file);
    std::fflush(file);
    CVoteRes read;
    read.rflcs(fileno(file));
    CHECK(text_of(read) == u"naïve\nend");
    std::rewind(file);
    std::fwrite("LCS2\xFF\xFF\xFF", 1, 7, file); // more letters than the file holds
    std::fflush(file);
    CHECK_THROWS_AS(read.rflcs(fileno(file)), voteerr);
    std::fclose(file);
}
