// Print of old books, and its wear.
#include "page.h"

namespace {

constexpr const char *ROMAN = "NimbusRoman-Regular.otf";

class BookLine : public Sheet {
public:
    explicit BookLine(const std::string &type = ROMAN) : Sheet(2000, 500, 300), type_(type) { font(URW + type, 11); }
    // What is written next stands so many pixels behind the last letter.
    void leave(int gap) { move(letters.back().right + gap, letters.front().baseline); }
    void write_larger(const std::u32string &text, double points)
    {
        font(URW + type_, points);
        write(text);
        font(URW + type_, 11);
    }

private:
    std::string type_;
};

std::string words_of(const Page &page)
{
    std::string text;
    for (const LETTER &letter : page.letters()) {
        if (letter.spaces && !text.empty())
            text += ' ';
        append_utf8(text, letter.code);
    }
    return text;
}

} // namespace

TEST_CASE("thin spaces before signs and around dashes part nothing, but whole ones do")
{
    constexpr int THIN = 6;
    BookLine line;
    line.write(U"the people were satisfied");
    line.leave(THIN);
    line.write(U"; and the king said to them : \u201CCome to me");
    line.leave(THIN);
    line.write(U"\u2014");
    line.leave(THIN);
    line.write(U"all of you\u201D");
    CHECK(words_of(ReadPage(line)) ==
          "the people were satisfied; and the king said to them : \u201CCome to me\u2014all of you\u201D");

    BookLine common("C059-Roman.otf");
    common.write(U"The committee \u2014 which met on Monday \u2014 agreed that a != b");
    CHECK(words_of(ReadPage(common)) == "The committee \u2014 which met on Monday \u2014 agreed that a != b");
}

TEST_CASE("words that stand close are parted where they make no word together")
{
    BookLine line;
    line.write(U"bestowed upon it the name of that town, as");
    line.leave(7);
    line.write(U"soon as they could reach an answer");
    CHECK(words_of(ReadPage(line)) == "bestowed upon it the name of that town, as soon as they could reach an answer");
    CHECK(ReadPage(QV_TEST_DATA "/tight_words.png").text().ends_with("went down to meet it there"));
}

TEST_CASE("a T whose serifs hang down has no quotation mark")
{
    BookLine line("C059-Roman.otf");
    line.write(U"It is used at once.");
    line.leave(24);
    line.write(U"The first one is of cane.");
    line.leave(24);
    line.write(U"They are sold.");
    line.leave(24);
    line.write(U"These strips are thin.");
    for (const SetLetter &letter : line.letters)
        if (letter.unicode == U'T')
            for (int y = 0; y < 12; ++y)
                for (const int x : {letter.left - y / 2, letter.right + y / 2 - 4})
                    line.rule(x, letter.top + y, 4, 1);
    CHECK(words_of(ReadPage(line)) ==
          "It is used at once. The first one is of cane. They are sold. These strips are thin.");

    BookLine narrow;
    narrow.font(URW + "NimbusSansNarrow-Regular.otf", 8);
    narrow.write(U"It is late. \u2018There are none,\u2019 said he");
    CHECK(words_of(ReadPage(narrow)) == "It is late. \u2018There are none,\u2019 said he");

    BookLine slanted("C059-Italic.otf");
    slanted.write(U"So it is. \u2018Then go,\u2019 said Ann. \u2018The end is near,\u2019 said he");
    CHECK(words_of(ReadPage(slanted)) ==
          "So it is. \u2018Then go,\u2019 said Ann. \u2018The end is near,\u2019 said he");

    CHECK(ReadPage(QV_TEST_DATA "/narrow_capitals.png").text().ends_with(" The Tax, Tea, Toast"));
}

TEST_CASE("stops that look like commas behind figures are told by the commas of the page")
{
    BookLine text;
    text.write(U"1. Daniel, born 1725. 2. Mary, born 1727, and married, in May, Thomas Wright. 3. Rachel. ");
    text.newline();
    text.write(U"4. Stephen, who died, without issue, in Rye. 5. Esther. 6. Sarah, born in Rye, and married, ");
    text.newline();
    text.write(U"in June, John Owens. 7. Lee.");
    for (size_t i = 1; i < text.letters.size(); ++i)
        if (const SetLetter &stop = text.letters[i]; stop.unicode == U'.' && text.letters[i - 1].unicode <= U'9')
            text.rule(stop.left, stop.bottom, stop.right - stop.left, 2);
    CHECK(words_of(ReadPage(text))
              .find("1. Daniel, born 1725. 2. Mary, born 1727, and married, in May, Thomas "
                    "Wright. 3. Rachel.") == 0);
}

TEST_CASE("a broken y has no exponent, and high quotation marks are no figures")
{
    BookLine broken("P052-Roman.otf");
    broken.write(U"they were persuaded by the dragoman who was not very old.");
    for (const SetLetter &letter : broken.letters)
        if (letter.unicode == U'y')
            broken.rule(letter.left + 13, letter.top + 7, 2, 8, 0);
    CHECK(words_of(ReadPage(broken)) == "they were persuaded by the dragoman who was not very old.");

    BookLine quoted;
    quoted.write(U"who was not very old.");
    quoted.move(quoted.letters.back().right + 2, quoted.letters.back().baseline + 7);
    quoted.write_larger(U"\u201D", 18);
    quoted.leave(12);
    quoted.write(U"He went");
    CHECK(words_of(ReadPage(quoted)) == "who was not very old.\u201D He went");
}

TEST_CASE("a c that closes in a dark scan is no e")
{
    BookLine line;
    line.font(URW + ROMAN, 10);
    line.write(U"The Patriarch accepted the violence of a character and his prudence concerning the fanatical success");
    for (const SetLetter &letter : line.letters)
        if (letter.unicode == U'c')
            line.rule(letter.left + 4, letter.top + 7, letter.right - letter.left - 5, 1);
    CHECK(words_of(ReadPage(line)) ==
          "The Patriarch accepted the violence of a character and his prudence concerning the fanatical success");
}

TEST_CASE("names stay whole behind a j in tight lines")
{
    constexpr int TIGHT = 7;
    BookLine line("URWBookman-Light.otf");
    line.write(U"from");
    for (const std::u32string word : {U"Viljandi", U"to", U"the", U"other", U"town", U"and", U"home"}) {
        line.leave(TIGHT);
        line.write(word);
    }
    CHECK(words_of(ReadPage(line)) == "from Viljandi to the other town and home");
}

TEST_CASE("names and terms stay whole in tight lines though a letter stands loosely")
{
    BookLine line;
    line.write(U"in the town of Bi");
    line.leave(8);
    line.write(U"nops the msafi");
    line.leave(8);
    line.write(U"le was parted as soon as they could reach an answer");
    CHECK(words_of(ReadPage(line)) ==
          "in the town of Binops the msafile was parted as soon as they could reach an answer");
}

TEST_CASE("names and rare words stay though a list has others that look like them")
{
    BookLine line("NimbusSans-Regular.otf");
    line.write(U"Loeke Matie saw toea and frae on the floe of Linek at KILBURN");
    CHECK(words_of(ReadPage(line)) == "Loeke Matie saw toea and frae on the floe of Linek at KILBURN");
}

TEST_CASE("an I behind a quotation mark is no T")
{
    BookLine line("C059-Roman.otf");
    line.write(U"he says, \u201CI can go\u201D \u201CIt is even so\u201D \u201CI am not\u201D");
    for (const SetLetter &letter : line.letters)
        if (letter.unicode == U'I') { // with broad serifs
            for (const int y : {letter.top, letter.bottom - 3})
                line.rule(letter.left - 3, y, letter.right - letter.left + 6, 3);
            for (const int x : {letter.left - 3, letter.right + 1})
                line.rule(x, letter.top, 2, 6);
        }
    CHECK(words_of(ReadPage(line)) == "he says, \u201CI can go\u201D \u201CIt is even so\u201D \u201CI am not\u201D");
}
