// The spell agent by tables: what the engines read, and the text that comes out.
#include "qvkit/voteagents.h"
#include "reading.h"

namespace {

std::u16string repaired(const Reading &first, const Reading &second, HCHK check, const Reading *third = nullptr)
{
    CVoteRes a = first.result(), b = second.result(), c = third ? third->result() : CVoteRes(), out;
    for (CVoteRes *result : {&a, &b, &c})
        result->SetCheck(check);
    CVoteSync sync, external;
    sync.Syncronize(&a, &b);
    sync.Differ();
    CVAgentSpell agent;
    if (third) {
        external.Syncronize(&a, &c);
        external.Differ();
        agent.setExternalSynch(&external);
    }
    REQUIRE(agent.DoAgent(sync, &a));
    CSuperior().CreateNewRes(&agent, &out, &c);
    FreeExpertsAll();
    return text_of(out);
}

// One engine read `a`; for the other one `from` was `to`.
struct Case {
    std::u16string a, from, to, text;
};

void check_all(std::initializer_list<Case> cases, HCHK check)
{
    for (const Case &test : cases) {
        CAPTURE(test.a);
        CAPTURE(test.to);
        const Reading page(test.a);
        CHECK(repaired(page, page.misread(test.from, test.to), check) == test.text);
    }
}

Reading without(Reading reading, size_t first, size_t count)
{
    const auto at = reading.letters.begin() + ptrdiff_t(first);
    reading.letters.erase(at, at + ptrdiff_t(count));
    return reading;
}

} // namespace

TEST_CASE("The better word wins")
{
    const Words words{"the", "quick", "brown", "fox",  "jumps", "over", "lazy",    "dog", "well",  "known",
                      "saw", "say",   "and",   "then", "went",  "home", "example", "he",  "Smith", "they"};
    check_all(
        {
            {u"the qnick fox jumps", u"qn", u"qu", u"the quick fox jumps"},
            {u"the quick fox jumps", u"qu", u"qn", u"the quick fox jumps"},
            {u"then he went home", u"then", u"they", u"then he went home"},       // both are good
            {u"the Zuxon jumps", u"ux", u"nx", u"the Zuxon jumps"},               // both are not
            {u"the cxample jumps", u"cxample", u"exampla", u"the example jumps"}, // each has a part of it
            {u"the qnick fox jumps", u"qnick", u"qu\"ick", u"the qnick fox jumps"},
            {u"the well-knovn fox jumps", u"ov", u"ow", u"the well-known fox jumps"},
            {u"the quick exam-\nplc jumps over", u"plc", u"ple", u"the quick exam-\nple jumps over"},
            {u"the fox \u2014saw the dog", u"\u2014", u"\u2014-", u"the fox \u2014saw the dog"},
            {u"they saw exzmple he\nwent home", u"xz", u"xa", u"they saw example he\nwent home"}, // no garbage
        },
        words);

    const Reading name(u"he saw Srnitt and went home"), read = name.misread(u"Srnitt", u"Smitt"), other(name);
    CHECK(repaired(name, read, words) == text_of(name.letters));
    CHECK(repaired(name, read, words, &read) == u"he saw Smitt and went home"); // two against one
    CHECK(repaired(name, read, words, &other) == text_of(name.letters));

    // The word that both others read stands beside its garbled double, where they have no ink.
    const Reading twice(u"he saw Gcrstncr Gerstner"), once = twice.misread(u"Gcrstncr Gerstner", u"Gcrstncr");
    const Reading right = once.misread(u"Gcrstncr", u"Gerstner");
    CHECK(repaired(twice, right, words, &right) == text_of(twice.letters));
}

TEST_CASE("A word whose letters lie on the next one's ink takes no half of it along")
{
    const Words words{"a", "ladybird", "translucid"};
    const auto placed = [](const std::u16string &text, std::initializer_list<RECT> boxes) {
        Reading reading(text);
        auto letter = reading.letters.begin();
        for (const RECT &box : boxes) {
            letter->left = uint16_t(box.left), letter->width = uint16_t(box.right - box.left);
            letter->top = uint16_t(box.top), letter->height = uint16_t(box.bottom - box.top);
            letter++->doubt = 0;
        }
        return reading;
    };
    const Reading right = placed(u"ladybird translucid", {{235, 119, 252, 230},
                                                          {254, 140, 272, 159},
                                                          {274, 133, 293, 159},
                                                          {294, 141, 313, 165},
                                                          {314, 133, 332, 158},
                                                          {335, 133, 344, 158},
                                                          {346, 140, 361, 158},
                                                          {363, 133, 381, 158},
                                                          {393, 135, 406, 159},
                                                          {407, 140, 422, 158},
                                                          {424, 140, 441, 158},
                                                          {443, 140, 462, 158},
                                                          {465, 140, 479, 158},
                                                          {481, 133, 490, 158},
                                                          {492, 141, 511, 158},
                                                          {514, 140, 530, 158},
                                                          {532, 133, 541, 158},
                                                          {543, 133, 562, 159}});
    Reading spread = placed(u"a translucid", {{235, 119, 272, 230},
                                              {274, 133, 293, 159},
                                              {294, 141, 313, 165},
                                              {314, 133, 344, 158},
                                              {346, 133, 381, 158},
                                              {393, 135, 422, 159},
                                              {424, 140, 441, 158},
                                              {443, 140, 479, 158},
                                              {481, 133, 511, 158},
                                              {514, 140, 530, 159},
                                              {532, 133, 562, 159}});
    spread.letters[0].doubt = 127;
    spread.letters[1].doubt = 17;
    CHECK(repaired(spread, right, words) == text_of(right.letters));
}

TEST_CASE("A divided word keeps its second half where the other engine reads the lines in another order")
{
    const Words words{"dealers", "went", "home", "they", "say", "that", "the"};
    const Reading page(u"the deal-\ners went home\nthey say that"), swapped = page.reordered(u"they say that", 8);
    CHECK(text_of(swapped.letters) == u"the deal-\nthey say that\ners went home");
    CHECK(repaired(swapped, page, words) == text_of(swapped.letters));
    CHECK(repaired(swapped, page, words, &page) == text_of(swapped.letters));
}

TEST_CASE("In large print a word changes for a good one only")
{
    const Words words{"the", "quick", "fox"};
    const auto large = [](Reading reading) {
        for (LETTER &letter : reading.letters)
            letter.top = uint16_t(letter.top * 4), letter.height = uint16_t(letter.height * 4);
        return reading;
    };
    const Reading name(u"the Hallberg fox"), misread(u"the qnick fox");
    CHECK(repaired(large(name), large(name.misread(u"be", u"bc")), words) == u"the Hallberg fox");
    CHECK(repaired(large(misread), large(misread.misread(u"qn", u"qu")), words) == u"the quick fox");
    const Reading price(u"the fox $15");
    CHECK(repaired(large(price), large(price.misread(u"$15", u"$75")), words) == u"the fox $15");
}

TEST_CASE("What the better engine has no doubt about stays")
{
    const Words words{"the", "quick", "fox", "jumps"};
    Reading page(u"the qnick fox jumps");
    const Reading other = page.misread(u"qn", u"qu");
    page.letters[0].doubt = 60;
    CHECK(repaired(page, other, words) == u"the qnick fox jumps");
    page.letters[4].doubt = 60;
    CHECK(repaired(page, other, words) == u"the quick fox jumps");

    // A page in a language that no dictionary is for: its words only look misread.
    Reading latin(u"hendrerit sed magna viverra\nmauris pretium lectus congue\nultricies proin metus tellus");
    const Words english{"magma"};
    latin.letters[14].doubt = 60;
    CHECK(repaired(latin, latin.misread(u"magna", u"magma"), english) == text_of(latin.letters));
}

TEST_CASE("Accents of another language help to mend a misread word, not one that only has other accents")
{
    const Words words{"ein", "Tag", "sch\xC3\xB6ner", "Moller"};
    const struct {
        std::u16string german, spanish, text;
    } cases[] = {{u"ein schbner Tag", u"schóner", u"ein schöner Tag"},
                 {u"ein Möller Tag", u"Móller", u"ein Möller Tag"}};
    for (const auto &test : cases) {
        Reading page(test.german), other = page.misread(test.german.substr(4, test.spanish.size()), test.spanish);
        for (LETTER &letter : page.letters)
            letter.language = LANG_GERMAN;
        for (LETTER &letter : other.letters)
            letter.language = LANG_SPANISH;
        CHECK(repaired(page, other, words) == test.text);
    }
}

TEST_CASE("Words end where both sides of the end are words")
{
    const Words words{"the", "quick", "brown", "fox", "jumps", "over", "newspaper", "reads"};
    check_all(
        {
            {u"thequick fox jumps", u"thequick", u"the quick", u"the quick fox jumps"},
            {u"the quick fox jumps", u"the quick", u"thequick", u"the quick fox jumps"},
            {u"the newsp aper reads", u"newsp aper", u"newspaper", u"the newspaper reads"},
            {u"the new spa per reads", u"new spa per", u"newspaper", u"the newspaper reads"},
            {u"thequickfox jumps over", u"thequickfox", u"the quick fox", u"the quick fox jumps over"},
            {u"the fox (jumps )over", u"jumps )over", u"jumps) over", u"the fox (jumps) over"},
        },
        words);
}

TEST_CASE("Capitals and full stops agree with what comes next")
{
    const Words words{"he", "saw", "the", "dog", "and", "went", "home", "they", "say", "that", "Big", "big"};
    check_all(
        {
            {u"he saw The dog", u"The", u"the", u"he saw the dog"},
            {u"he saw the dog", u"the", u"The", u"he saw the dog"},
            {u"he went home. the dog", u"the", u"The", u"he went home. The dog"},
            {u"he saw Old Big Dog and", u"Big", u"big", u"he saw Old Big Dog and"}, // a name
            {u"he went home. and they say", u"home.", u"home,", u"he went home, and they say"},
            {u"he went home, They say that", u"home,", u"home.", u"he went home. They say that"},
            {u"he went home. and they say", u"home.", u"home", u"he went home. and they say"},
            {u"και το σπιτι. και το", u".", u",", u"και το σπιτι, και το"}, // in any alphabet
        },
        words);
    // What comes in before a word leaves the word's own letters alone.
    const Reading page(u"that they thc dog");
    CHECK(repaired(page, page.misread(u"they", u"they,").misread(u"thc", u"the"), words) == u"that they, the dog");
}

TEST_CASE("Numbers")
{
    const Words words{"the", "in", "year", "was", "cost", "it", "about", "of", "all", "price", "I", "so"};
    check_all(
        {
            {u"the year l990 was it\nin all", u"l990", u"1990", u"the year 1990 was it\nin all"},
            {u"the year 1990, was it", u"1990,", u"1990.", u"the year 1990, was it"},
            {u"it cost S of all", u"S", u"$", u"it cost $ of all"},
            {u"it cost 8 of all", u"8", u"$", u"it cost 8 of all"},
            {u"it cost 535 of all", u"535", u"$35", u"it cost $35 of all"},
            {u"it cost 456 of all", u"456", u"4$6", u"it cost 456 of all"},
            {u"it was so in all", u"so", u"$o", u"it was so in all"},
            {u"it cost 1990 in all", u"0", u",", u"it cost 1990 in all"},
            {u"it cost 1234 in all", u"1234", u"1,234", u"it cost 1,234 in all"},
            {u"about 5 °/o of all", u"°/o", u"%", u"about 5 % of all"},
            {u"10 20 3O 40 50 60 70 80\nin all", u"3O", u"30", u"10 20 30 40 50 60 70 80\nin all"},
            {u"it was all\nI was", u"I", u"1", u"it was all\nI was"}, // a good word is no page number
            {u"it was all\nl2", u"l2", u"12", u"it was all\n12"},
        },
        words);
    // The same mistake again and again.
    const Reading row(u"10 20 3O 4O 5O 6O 70 80\nin all");
    const Reading digits = row.misread(u"3O", u"30").misread(u"4O", u"40").misread(u"5O", u"50").misread(u"6O", u"60");
    CHECK(repaired(row, digits, words) == text_of(digits.letters));

    const auto is_good = [](const std::u16string &before, const std::u16string &number, bool useContext = true) {
        std::vector<uint16_t> codes;
        for (char16_t c : before + number)
            codes.push_back(U2I(c));
        return CVAgentSpell::IsGoodDigit(codes.data() + before.size(), uint32_t(number.size()), uint32_t(before.size()),
                                         useContext);
    };
    CHECK(is_good(u"", u"1,234,567"));
    CHECK(is_good(u"", u"1,234,567", false));
    CHECK_FALSE(is_good(u"", u"1,23,4567"));
    CHECK(is_good(u"", u"1,234.56"));
    CHECK_FALSE(is_good(u"", u"1,234.56", false));
    CHECK_FALSE(is_good(u"", u"1.234,56"));
    CHECK(is_good(u"Tel", u"(030)12345"));
    CHECK_FALSE(is_good(u"Tel", u"030-12345"));
    CHECK(is_good(u"March", u"1990"));
    CHECK_FALSE(is_good(u"March", u"5190"));
}

TEST_CASE("An index stands a little below its neighbour")
{
    Reading water(u"H2O");
    CVoteRes page = water.result();
    CHECK_FALSE(CVAgentSpell::IsIndexed(page, 0, 3));
    page[1].top = page[0].top + page[0].height - page[0].height / 4;
    CHECK(CVAgentSpell::IsIndexed(page, 0, 3));
    page[1].top = page[0].top + page[0].height + 1;
    CHECK_FALSE(CVAgentSpell::IsIndexed(page, 0, 3));
}

TEST_CASE("Lines that one engine missed, and garbage that only one engine read")
{
    const Words words{"the", "quick", "brown", "fox", "jumps", "over", "lazy", "dog", "and", "runs", "home", "again"};
    const Reading page(u"the quick brown\nfox jumps over\nthe lazy dog"); // 13, 12 and 10 letters
    CHECK(repaired(without(page, 13, 12), page, words) == text_of(page.letters));
    CHECK(repaired(without(page, 25, 10), page, words) == text_of(page.letters));
    CHECK(repaired(without(page, 16, 5), page, words) == text_of(page.letters)); // "jumps"
    CHECK(repaired(page, without(page, 13, 12), words) == text_of(page.letters));

    const Reading garbage(u"the quick brown\n.,;-_' .;:,_ -;.,\nthe lazy dog");
    CHECK(repaired(garbage, without(garbage, 13, 15), words) == u"the quick brown\nthe lazy dog");
    const Reading noise = page.misread(u"fox jumps over", u"f;x ,.mp; o.;r");
    CHECK(repaired(noise, page, words) == text_of(page.letters));

    const Reading rule(u"the quick brown\n--__--__--__\nthe lazy dog");
    CHECK(repaired(rule, rule.misread(u"--__--__--__", u"------------"), words) ==
          u"the quick brown\n------------\nthe lazy dog");
    const Reading rows(u"the quick brown\n--------------\nthe lazy dog");
    CHECK(repaired(without(rows, 13, 14), rows, words) == text_of(rows.letters));
}

TEST_CASE("A drop capital comes in before the word that it begins")
{
    const Words words{"When", "the", "quick", "fox", "jumps"};
    const Reading lines(u"hen the quick\nfox jumps", 100, 200);
    Reading capital = lines;
    LETTER letter = Reading(u"W").letters[0];
    letter.left = 100, letter.top = 100, letter.width = 90, letter.height = 90, letter.baseline = 90;
    letter.ends = 0;
    capital.letters.insert(capital.letters.begin(), letter);
    capital.letters[1].spaces = 1;
    CHECK(repaired(lines, capital, words) == u"When the quick\nfox jumps");
    capital.letters[0].height = 400;
    CHECK(repaired(lines, capital, words) == u"W hen the quick\nfox jumps"); // too large for these lines
}

TEST_CASE("Texts without a common letter, and empty ones")
{
    const Words words{"the"};
    const Reading page(u"the one"), nothing(u"");
    CHECK(repaired(page, nothing, words) == u"the one");
    CHECK(repaired(nothing, page, words) == u"the one");
    CHECK(repaired(page, page.moved(900, 900), words, &nothing) != u"");
}
