// Each agent by tables: what A read, what B read, and A's text after the agent.
#include "qvkit/voteagents.h"
#include "reading.h"

namespace {

const std::u16string X = u"\xFFFD";

enum class Which { FIRST, SECOND };

std::u16string repaired(CVoteAgent &agent, const Reading &first, const Reading &second, HCHK check = nullptr,
                        Which reading = Which::FIRST)
{
    CVoteRes a = first.result(), b = second.result(), out;
    a.SetCheck(check);
    b.SetCheck(check);
    CVoteSync sync;
    sync.Syncronize(&a, &b);
    sync.Differ();
    agent.Free();
    REQUIRE(agent.DoAgent(sync, reading == Which::FIRST ? &a : &b));
    CSuperior().CreateNewRes(&agent, &out, nullptr);
    agent.Free();
    FreeExpertsAll();
    return text_of(out);
}

// Letters that stand apart, read at some place of a text.
Reading with(Reading reading, size_t at, char16_t code, const RECT &box, bool endsLine = false)
{
    LETTER letter = Reading(std::u16string(1, code)).letters[0];
    letter.left = uint16_t(box.left), letter.top = uint16_t(box.top);
    letter.width = uint16_t(box.right - box.left), letter.height = uint16_t(box.bottom - box.top);
    letter.baseline = int16_t(letter.height);
    letter.ends = endsLine ? LETTER_END_LINE : 0;
    reading.letters.insert(reading.letters.begin() + ptrdiff_t(at), letter);
    return reading;
}

// Makes one letter as small as a speck.
Reading speck(Reading reading, size_t letter)
{
    reading.letters[letter].width = 6;
    reading.letters[letter].height = 8;
    return reading;
}

} // namespace

TEST_CASE("Rejected letters are taken from the engine that read them")
{
    const Reading page(u"the old house\nby the sea");
    CVAgentReject agent;
    const struct {
        const char *what;
        Reading a, b;
        std::u16string text;
    } cases[] = {
        {"one letter", page.misread(u"house", u"h" + X + u"use"), page, u"the old house\nby the sea"},
        {"two marks on one wide letter", Reading(u"the sum").misread(u"m", X + X), Reading(u"the sum"), u"the sum"},
        {"a letter that nobody else saw", page, page.misread(u"old", u"od"), u"the old house\nby the sea"},
        {"the other engine rejected more", Reading(u"some").misread(u"om", X + X + X),
         Reading(u"some").misread(u"om", X + X + X + X), u"s" + X + X + X + u"e"},
        {"a line ends where it did", page.misread(u"house\n", u"hous" + X + u"\n"),
         page.misread(u"house\nby", u"house by"), u"the old house\nby the sea"},
        {"an unread speck", speck(page.misread(u"old", u"o" + X + u"d"), 4), page.misread(u"old", u"od"),
         u"the od house\nby the sea"},
        {"an unread speck that ends a word", speck(page.misread(u"old", u"old" + X), 6), page, text_of(page.letters)},
        {"two that end a line", speck(speck(page.misread(u"house", u"house" + X + X), 11), 12), page,
         text_of(page.letters)},
        {"an unread letter of full size", page.misread(u"old", u"o" + X + u"d"), page.misread(u"old", u"od"),
         u"the o" + X + u"d house\nby the sea"},
    };
    for (const auto &test : cases) {
        CAPTURE(test.what);
        CHECK(repaired(agent, test.a, test.b) == test.text);
    }
}

TEST_CASE("Marks that find their counterpart win")
{
    const Words words{"all"};
    CVAgentQuotes agent;
    const struct {
        std::u16string a, from, to, text; // B reads `to` where A has `from`
    } cases[] = {
        {u"we don't go", u"n't", u"n\"t", u"we don't go"},
        {u"we don`t go", u"n`t", u"n't", u"we don't go"},
        {u"he said ''go now", u"''", u"\"", u"he said \"go now"},
        {u"he said \"go now\" twice", u"\"go", u"'go", u"he said \"go now\" twice"},
        {u"he said 'go now\" twice", u"'go", u"\"go", u"he said \"go now\" twice"},
        {u"`go now", u"`", u"'", u"`go now"},
        {u"'go now", u"'", u"`", u"`go now"},
        {u"so (see there) it is", u"(", u"l", u"so (see there) it is"},
        {u"so lsee there) it is", u"l", u"(", u"so (see there) it is"},
        {u"so (see therel it is", u"el", u"e)", u"so (see there) it is"},
        {u"so {see there) it is", u"{", u"(", u"so (see there) it is"},
        {u"so (see there it) is", u"h", u"(", u"so (see there it) is"}, // the closing one has its counterpart
        {u"so all there) it is", u"a", u"(", u"so all there) it is"},   // a good word
        {u"so (see there it is", u"(", u"l", u"so (see there it is"},   // no counterpart, no decision
    };
    for (const auto &test : cases) {
        CAPTURE(test.a);
        const Reading page(test.a);
        CHECK(repaired(agent, page, page.misread(test.from, test.to), words) == test.text);
    }
}

TEST_CASE("Columns stay columns when the other engine reads across them")
{
    const Words words{"one", "two", "three", "four", "the", "big", "old", "house"};
    const Letters left = Reading(u"one two\nthree four").letters,
                  right = Reading(u"the big\nold house", 100, 900).letters;
    Reading columns(u""), across(u"");
    for (const Letters *column : {&left, &right})
        columns.letters.insert(columns.letters.end(), column->begin(), column->end());
    for (const auto &[column, first, end] :
         {std::tuple(&left, 0, 6), {&right, 0, 6}, {&left, 6, 15}, {&right, 6, 14}}) {
        across.letters.insert(across.letters.end(), column->begin() + first, column->begin() + end);
        if (column == &left)
            across.letters.back().ends = 0;
        else
            across.letters[across.letters.size() - size_t(end - first)].spaces = 1;
    }
    CHECK(text_of(across.letters) == u"one two the big\nthree four old house");
    CLinkAgent agent;
    CHECK(repaired(agent, columns, across, words) == text_of(columns.letters));
}

TEST_CASE("Text that was read in another order takes the order that fits the page")
{
    const Words words{"the", "big", "old", "house", "by", "sea", "one", "two", "three", "four"};
    const Reading lines(u"he old house\nby the sea", 100, 220), page(u"one two\nthree four\none two");
    const RECT capital = {100, 98, 200, 190};
    const Reading early = with(lines, 0, u'T', capital), late = with(lines, 10, u'T', capital);
    Reading apart = late;
    apart.letters[11].spaces = 1;
    Reading low = page.reordered(u"two", 8); // the end of the first line was read within the next one
    low.letters[2].ends = LETTER_END_LINE;
    low.letters[10].ends = 0;
    low.letters[11].spaces = 1;
    // A dot that was read as a full stop before its letter's word, and a box over a whole word.
    Reading dotless(u"the big sea");
    dotless.letters[4].top = uint16_t(dotless.letters[4].top + 10);
    dotless.letters[4].height = 20;
    const RECT &dot = {dotless.letters[4].left, 100, dotless.letters[4].left + 20, 106};
    const Reading dotted = with(dotless, 3, u'.', dot), whole(u"the big sea");
    const Reading noisy = with(whole, 0, u'W', {whole.letters[3].left, 98, whole.letters[5].left + 20, 132});
    // A speck above a line, which the other engine took for a letter of it.
    const RECT above = {whole.letters[8].left, 68, whole.letters[8].left + 20, 101};
    Reading reaching = whole;
    reaching.letters[8].top = 68;
    reaching.letters[8].height = 33;
    const Reading specked = with(whole, 0, u'%', above, true);
    // Whole lines in the wrong order must not be taken apart.
    const Reading story(u"fell on their fields\nand so they sang,\nin 1990 and 1991.\nThey sold cows");
    const Reading swapped = story.misread(u"1990", u"rn990").reordered(u"in rn990 and 1991.", 17);
    CLinkAgent agent;
    const struct {
        const char *what;
        const Reading &a, &b;
        std::u16string textA, textB;
    } cases[] = {
        {"a drop capital behind the first line", early, late, u"The old house\nby the sea",
         u"The old house\nby the sea"},
        {"the same the other way round", late, early, u"The old house\nby the sea", u"The old house\nby the sea"},
        {"the same as a word of its own", early, apart, u"The old house\nby the sea", u"The old house\nby the sea"},
        {"a word in the next line", page, low, text_of(page.letters), text_of(page.letters)},
        {"a dot by itself", whole, dotted, u"the big sea", u"the big sea"},
        {"a box over a word", whole, noisy, u"the big sea", u"the big sea"},
        {"a speck above a line", specked, reaching, u"%\nthe big sea", u"the big sea"},
        {"two lines", swapped, story, u"fell on their fields\nin 1990 and 1991.\nand so they sang,\nThey sold cows",
         text_of(story.letters)},
        {"nothing", page, page, text_of(page.letters), text_of(page.letters)},
    };
    for (const auto &test : cases) {
        CAPTURE(test.what);
        CAPTURE(text_of(test.a.letters));
        CAPTURE(text_of(test.b.letters));
        CHECK(repaired(agent, test.a, test.b, words) == test.textA);
        CHECK(repaired(agent, test.a, test.b, words, Which::SECOND) == test.textB);
    }
}
