// Each agent by tables: what A read, what B read, and A's text after the agent.
#include "reading.h"
#include "voteagents.h"

namespace {

const std::u16string X = u"\xFFFD";

std::u16string repaired(CVoteAgent &agent, const Reading &first, const Reading &second, HCHK check = nullptr)
{
    CVoteRes a = first.result(), b = second.result(), out;
    a.SetCheck(check);
    b.SetCheck(check);
    CVoteSync sync;
    sync.Syncronize(&a, &b);
    sync.Differ();
    agent.Free();
    REQUIRE(agent.DoAgent(sync, &a));
    CSuperior().CreateNewRes(&agent, &out, nullptr);
    agent.Free();
    FreeExpertsAll();
    return text_of(out);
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
        {u"so all there) it is", u"a", u"(", u"so all there) it is"}, // a good word
        {u"so (see there it is", u"(", u"l", u"so (see there it is"}, // no counterpart, no decision
    };
    for (const auto &test : cases) {
        CAPTURE(test.a);
        const Reading page(test.a);
        CHECK(repaired(agent, page, page.misread(test.from, test.to), words) == test.text);
    }
}
