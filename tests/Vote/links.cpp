#include "reading.h"

namespace {

struct Linked {
    CVoteRes a, b;
    CVoteSync sync;

    Linked(const Reading &first, const Reading &second) : a(first.result()), b(second.result())
    {
        sync.Syncronize(&a, &b);
        sync.Differ();
    }

    // Differing stretches as "A|B", one a part.
    template <class View>
    std::u16string parts()
    {
        const View &view = sync;
        std::u16string all;
        for (uint32_t k = 0; k < view.GetDiffPartNum(); ++k)
            all += (k ? u" " : u"") + stretch(view, k, a) + u"|" + stretch(view, k, b);
        return all;
    }

    std::string order(const CVoteRes &result) const
    {
        std::string marks;
        for (uint32_t i = 0; i < result.GetObjNum(); ++i)
            marks += char('0' + (sync.GetArray(&result).GetDiff(i) & DIFF_ANY_ORDER));
        return marks;
    }

private:
    template <class View>
    static std::u16string stretch(const View &view, uint32_t part, const CVoteRes &result)
    {
        uint32_t count = 0, first = view.GetDiff(part, result, count);
        CVStrI text = result.GetStringIndex(first, count);
        std::u16string characters;
        for (uint32_t i = 0; i < text.length; ++i)
            characters += I2U(result.GetString(text)[i]);
        return characters;
    }
};

const Reading PAGE(u"Spring came early\nthat year and the\nfarmers were glad");

} // namespace

TEST_CASE("Differences are found by place, as objects, words and whole words")
{
    const struct {
        Reading second;
        std::u16string objects, words;
    } cases[] = {
        {PAGE, u"", u""},
        {PAGE.misread(u"year", u"yeor"), u"a|o", u"year|yeor"},
        {PAGE.misread(u"came", u"carne"), u"m|rn", u"came|carne"},
        {PAGE.misread(u"and the", u"andthe"), u"d|d", u"andthe|andthe"},
        {PAGE.misread(u"were ", u""), u"were|", u"were|"},
        {PAGE.misread(u"Spring", u"5pring").misread(u"glad", u"g1ad"), u"S|5 l|1", u"Spring|5pring glad|g1ad"},
        {PAGE.moved(4, 3), u"", u""},
    };
    for (const auto &test : cases) {
        CAPTURE(std::string(test.words.begin(), test.words.end()));
        Linked linked(PAGE, test.second);
        CHECK((linked.parts<CGetVSync>() == test.objects));
        CHECK((linked.parts<CGetVWSync>() == test.words));
        Linked turned(test.second, PAGE);
        CHECK(std::count(test.words.begin(), test.words.end(), u'|') ==
              static_cast<CGetVWSync &>(turned.sync).GetDiffPartNum());
    }
}

TEST_CASE("Words that agree are parts of their own in the view by words")
{
    Linked linked(Reading(u"one two six"), Reading(u"one tvo six"));
    CHECK((linked.parts<CGetWSync>() == u"| two|tvo |"));
    const CGetWSync &words = linked.sync;
    uint32_t count = 0;
    CHECK(words.GetSame(0, linked.a, count) == 0);
    CHECK(count == 3);
    uint32_t part = 0;
    CHECK(words.GetDiffOr(DIFF_TEXT, part));
    CHECK(part == 1);
    CHECK(!words.GetDiffOr(DIFF_ANY_ORDER, part));
}

TEST_CASE("An initial that is read late is out of order, the text that it jumps over is not")
{
    const Reading page(u"Once upon a time");
    Linked linked(page, page.reordered(u"O", 5));
    CHECK(linked.order(linked.a) == "2888880000000");
    CHECK(linked.order(linked.b) == "8888820000000");
}

TEST_CASE("Partners of runs and of the gaps between them")
{
    Linked linked(Reading(u"abcd"), Reading(u"abcd").misread(u"b", u"").misread(u"d", u"rn"));
    uint32_t count = 0;
    CHECK(linked.sync.GetSyncPairs(2, 2, &linked.b, count) == 1);
    CHECK(count == 3);
    CHECK(linked.sync.GetSyncPairs(1, 1, &linked.b, count) == VOTE_NONE);
    CHECK(linked.sync.GetSyncPairs(1, 0, &linked.a, count) == 1); // between a and c lies b
    CHECK(count == 1);
    CHECK_THROWS_AS(linked.sync.GetSyncPairs(3, 2, &linked.b, count), voteerr);
    uint32_t partner = 0;
    CHECK(GetSyncObjs(&linked.sync.GetArray(&linked.a), 2, 2, &partner, &count));
    CHECK(partner == 1);
    CHECK(count == 3);
}

TEST_CASE("Doubt grows with disagreement")
{
    const Reading page(u"abc def");
    const struct {
        Reading second;
        std::vector<int> doubt;
    } two[] = {
        {page, {0, 0, 0, 0, 0, 0}},
        {page.misread(u"b", u"x"), {0, 70, 0, 0, 0, 0}},
        {page.misread(u"b", u"lo"), {0, 40, 0, 0, 0, 0}},
        {page.misread(u"c d", u"cd"), {0, 20, 20, 0, 0, 0}},
    };
    const auto doubts = [](const CVoteRes &result) {
        std::vector<int> all;
        for (uint32_t i = 0; i < result.GetObjNum(); ++i)
            all.push_back(result[i].doubt);
        return all;
    };
    for (const auto &test : two) {
        Linked linked(page, test.second);
        SetConfidenceLevel(&linked.sync, nullptr);
        CHECK(doubts(linked.a) == test.doubt);
    }
    Linked linked(page, page.misread(u"b", u"x").misread(u"f", u"t"));
    CVoteRes third = page.misread(u"b", u"x").misread(u"e", u"c").result();
    third[0].doubt = 50;
    SetConfidenceLevel(&linked.sync, &third);
    CHECK(doubts(linked.a) == std::vector<int>{10, 70, 0, 0, 50, 50});
}
