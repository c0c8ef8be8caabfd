/*
 * Tests the voting from its plain entry functions down to the lists of proposals by which agents
 * change a result. The usual path is to link two results with Syncronize, mark their differences
 * with Differ, let an agent propose replacements against one of them, and have CreateNewRes build
 * the new result. Small tables fix the outcome of single steps, while seeded random tests compare
 * two ways to the same result or check rules that must hold for any input. The entries and
 * voting::vote run between a start and a stop; the tests of proposals and links alone do without.
 */
#include <cstdlib>
#include <functional>
#include <random>

#include "Vote/voting.h"
#include "reading.h"
#include "zovcore.h"

namespace {

// Binds the stop to the scope: a REQUIRE that fails later in the test throws, and the destructor
// still stops the voting, so the next test can start it again.
struct Started {
    Started() { REQUIRE(_VoteInit() == ZOV_OK); }
    ~Started() { _VoteQuit(); }
};

const std::u16string TEXT = u"Spring came early\nthat year and the\nfarmers were glad";

// Proposes what a test tells it to.
class Proposer : public CVoteAgent {
public:
    using Work = std::function<void(Proposer &, CVSyncArray &)>;
    Proposer(const char *name, Work work) : CVoteAgent(name), work_(std::move(work)) {}
    // Begin has to run first, because the work makes its proposals against the result that was
    // just begun. The links it returns are passed on to the work.
    bool DoAgent(CVoteSync &sync, CVoteRes *result) override
    {
        work_(*this, Begin(sync, result));
        return true;
    }
    const CVoteRes &result() const { return *result_; }
    const CVoteRes &other() const { return *other_; }

private:
    Work work_;
};

// The agent must have been through DoAgent or a merge before. Its proposals are turned into a new
// result here, so two lists can be compared by the text they produce, even if they are cut up
// differently.
std::u16string applied(Proposer &agent)
{
    CSuperior superior;
    CVoteRes out;
    superior.CreateNewRes(&agent, &out, nullptr);
    return text_of(out);
}

} // namespace

TEST_CASE("The entries: start, stop and what they refuse")
{
    const Reading page(TEXT);
    const uint16_t count = uint16_t(page.letters.size());
    LETTER *voted = nullptr;
    // Starts at 7 so that the check for 0 further down proves that the vote wrote the count.
    uint16_t votedCount = 7;
    const auto vote = [&](const LETTER *a, uint16_t an, const LETTER *b, uint16_t bn) {
        return _VotePlusA(nullptr, nullptr, a, an, b, bn, &voted, &votedCount, 0, 0, 0, 0);
    };
    // Before the start, both the stop and a vote answer ZOV_NULL_POINTER, and so does a second
    // start while the first is alive.
    CHECK(_VoteQuit() == ZOV_NULL_POINTER);
    CHECK(vote(page.letters.data(), count, page.letters.data(), count) == ZOV_NULL_POINTER);
    Started started;
    CHECK(_VoteInit() == ZOV_NULL_POINTER);
    CHECK(_Vote(0, 0, 0, 0, 0, 0, 0) == ZOV_PARAMETER);
    // Without any letters pointer the call is refused, but a pointer with a count of 0 is a valid
    // empty reading and gives an empty result.
    CHECK(vote(nullptr, 0, nullptr, 0) == ZOV_PARAMETER);
    CHECK(vote(nullptr, 0, page.letters.data(), 0) == ZOV_OK);
    CHECK(votedCount == 0);
    // With one side empty the vote hands back all letters of the other. They arrive in memory that
    // the caller has to release with ZovMemFree.
    CHECK(vote(nullptr, 0, page.letters.data(), count) == ZOV_OK);
    CHECK(votedCount == count);
    ZovMemFree(voted);
    CHECK(_VotePlusB(nullptr, nullptr, page.letters.data(), count, nullptr, 0, page.letters.data(), count, &voted,
                     &votedCount) == ZOV_OK);
    CHECK(text_of(Letters(voted, voted + votedCount)) == TEXT);
    ZovMemFree(voted);
}

TEST_CASE("Long pages keep all their letters")
{
    Started started;
    std::u16string text;
    for (int line = 0; line < 1400; ++line)
        text += u"fifty letters on every line make a long and dull page\n";
    Letters first, second;
    const Reading one(text.substr(0, text.find(u'\n')));
    // The line has 43 letters, and 43 * 1628 = 70004, more than a 16-bit index can tell apart. The
    // tops still fit into 16 bits: the last line is moved by 1627 * 40 = 65080.
    for (int line = 0; line < 1628; ++line)
        for (LETTER letter : one.letters) {
            letter.top = uint16_t(letter.top + line * 40);
            first.push_back(letter);
        }
    REQUIRE(first.size() > 70000);
    second = first;
    // Every 50th letter differs, so there is something to decide all along the page. As first is
    // passed twice, it has two voices against one and must come out unchanged.
    for (size_t i = 0; i < second.size(); i += 50)
        second[i].code = U2I(u'x');
    Letters voted;
    CHECK(voting::vote(nullptr, nullptr, first, second, first, voted) == ZOV_OK);
    CHECK(text_of(voted) == text_of(first));
    LETTER *few = nullptr;
    uint16_t count = 0;
    // The plain entry takes 16-bit counts, so the full page cannot go through it. 33000 still
    // fits, but lies above 32767, where a signed 16-bit number would turn negative.
    Letters thirty(first.begin(), first.begin() + 33000);
    for (LETTER &letter : thirty)
        letter.zone = 1;
    CHECK(_VotePlusA(nullptr, nullptr, thirty.data(), 33000, second.data(), 33000, &few, &count, 0, 0, 0, 0) == ZOV_OK);
    CHECK(count == 33000);
    ZovMemFree(few);
}

TEST_CASE("Proposals are applied in their order, later ones shifted")
{
    CVoteRes a = Reading(u"abcdefgh").result(), b = Reading(u"ABCDEFGH").result();
    CVoteSync sync;
    sync.Syncronize(&a, &b);
    sync.Differ();
    const uint16_t text[] = {U2I(u'f'), U2I(u'i')};
    // Positions count in the old text, whatever earlier proposals did to its length. In the first
    // row "cd" shrinks to E, yet 6 still means the g, which ABC replaces: "abEefABCh". A count of
    // 0 inserts before the position, and VOTE_NONE or a null text puts nothing in the place of
    // what is taken out.
    const struct {
        std::function<void(CVoteAgent &)> propose;
        std::u16string text;
    } cases[] = {
        {[](auto &agent) { agent.AddObjFromRes(2, 2, 4, 1, 0, false), agent.AddObjFromRes(6, 1, 0, 3, 0, false); },
         u"abEefABCh"},
        {[](auto &agent) { agent.AddObjFromRes(0, 3, VOTE_NONE, 0, 0, false); }, u"defgh"},
        {[](auto &agent) { agent.AddObjFromRes(5, 0, 0, 0, VOTE_WORD_END, false); }, u"abcde fgh"},
        {[&](auto &agent) { agent.AddObj(1, 1, text, 2, CVoteObj(), 0); }, u"aficdefgh"},
        {[](auto &agent) { agent.AddObj(1, 2, nullptr, 0, CVoteObj(), 0); }, u"adefgh"},
        {[](auto &agent) { agent.AddObjFromRes(8, 0, 6, 1, 0, false); }, u"abcdefgh\nG"},
    };
    for (const auto &test : cases) {
        Proposer agent("x.agent", [&](Proposer &self, CVSyncArray &) { test.propose(self); });
        agent.DoAgent(sync, &a);
        CHECK(applied(agent) == test.text);
    }
    // Objects 7 and 8 are asked for, but 7 is the last one. Proposing this goes through; the
    // exception comes when the proposals are applied.
    Proposer wrong("x.agent", [](Proposer &self, CVSyncArray &) { self.AddObjFromRes(7, 2, VOTE_NONE, 0, 0, false); });
    wrong.DoAgent(sync, &a);
    CHECK_THROWS_AS(applied(wrong), voteerr);
}

TEST_CASE("Of two agents the second one's proposals win where they overlap")
{
    CVoteRes a = Reading(u"abcdefgh").result(), b = Reading(u"ABCDEFGH").result();
    CVoteSync sync;
    sync.Syncronize(&a, &b);
    sync.Differ();
    // The bit is set before DoAgent, so that the proposals made there carry the 2.
    const auto agent = [&](uint32_t first, uint32_t count, uint32_t source, uint32_t sourceCount) {
        Proposer made("x.agent", [=](Proposer &self, CVSyncArray &) {
            self.AddObjFromRes(first, count, source, sourceCount, 0, false);
        });
        made.SetBit(2);
        made.DoAgent(sync, &a);
        return made;
    };
    // A base proposal is cut where the other one reaches into it: CDEF for "cdef" and A for the d
    // give C, A, E, F. If the other covers the base completely, nothing of the base is left. Two
    // insertions at the same place do not overlap, so both stay, the base's first: "abcdABefgh".
    const struct {
        Proposer base, other;
        std::u16string text;
    } cases[] = {
        {agent(2, 4, 2, 4), agent(3, 1, 0, 1), u"abCAEFgh"},      {agent(2, 4, 2, 4), agent(4, 0, 0, 1), u"abCDAEFgh"},
        {agent(2, 4, VOTE_NONE, 0), agent(3, 1, 0, 1), u"abAgh"}, {agent(2, 2, 2, 2), agent(4, 2, 0, 1), u"abCDAgh"},
        {agent(3, 1, 2, 1), agent(2, 4, 0, 2), u"abABgh"},        {agent(4, 0, 0, 1), agent(4, 0, 1, 1), u"abcdABefgh"},
    };
    for (const auto &test : cases) {
        Proposer merged = test.base;
        merged.SetBit(16);
        merged.LMerge(test.base, test.other);
        CHECK(applied(merged) == test.text);
        // 18 is 2 | 16: each merged proposal names both the agents that made it and the agent that
        // merged.
        for (const CVAgentObj &proposal : merged.GetAgentArray())
            CHECK(proposal.agents == 18);
    }
}

TEST_CASE("Two agents that worked one after the other give one list")
{
    std::mt19937 random(3);
    const auto below = [&](uint32_t limit) { return uint32_t(random() % limit); };
    const CVoteRes a = Reading(u"abcdefghijklmnop").result(), b = Reading(u"ABCDEFGHIJKLMNOP").result();
    const uint16_t text[] = {U2I(u'x'), U2I(u'y')};
    // Proposals in ascending order, of every kind.
    const auto agent_on = [&](const CVoteRes &result) {
        Proposer made("x.agent", [&](Proposer &self, CVSyncArray &) {
            // Positions lie at least 3 apart while at most 2 objects are replaced, so proposals
            // never overlap or touch. The loop condition keeps them inside the result, and the
            // source ends at 7 + 3 = 10 at the latest, within the 16 letters of b.
            for (uint32_t at = below(4); at + 3 < self.result().GetObjNum(); at += 3 + below(4)) {
                const uint32_t flags = below(3) ? 0 : VOTE_WORD_END;
                switch (below(4)) {
                case 0: self.AddObjFromRes(at, below(3), VOTE_NONE, 0, flags, false); break;
                case 1: self.AddObjFromRes(at, below(3), below(8), 1 + below(3), flags, false); break;
                // Takes no object from either source and may still set a word end, unlike the
                // plain deletion of case 0.
                case 2: self.AddObjFromRes(at, below(3), 0, 0, flags, false); break;
                case 3: self.AddObj(at, below(3), text, 2, CVoteObj(), flags); break;
                }
            }
        });
        CVoteSync sync;
        sync.Syncronize(&result, &b);
        made.DoAgent(sync, const_cast<CVoteRes *>(&result));
        return made;
    };
    for (int round = 0; round < 500; ++round) {
        Proposer first = agent_on(a);
        CVoteRes between;
        CSuperior().CreateNewRes(&first, &between, nullptr);
        // The second agent counts its positions in the text the first one produced, while merged
        // is a copy of first and so belongs to a. OrderedMerge has to translate the second list
        // back, so that one pass over a gives the same text as both passes in turn.
        Proposer second = agent_on(between), merged = first;
        merged.OrderedMerge(first, second);
        REQUIRE(applied(merged) == applied(second));
    }
}

TEST_CASE("Agents repair both results in turn, and the links follow")
{
    const Reading page(TEXT);
    const Reading second = page.misread(u"came", u"carne").misread(u"year", u"yeor").misread(u"and ", u"");
    CVoteRes a = page.result(), b = second.result(), out;
    CVoteSync sync;
    sync.Syncronize(&a, &b);
    sync.Differ();
    CVAgentManager manager;
    CVoteSync *current = nullptr;
    class Taker : public CVoteAgent {
    public:
        Taker(const char *name, bool onlyB, CVoteSync *&seen) : CVoteAgent(name), onlyB_(onlyB), seen_(seen) {}
        bool DoAgent(CVoteSync &sync, CVoteRes *result) override
        {
            seen_ = &sync;
            Begin(sync, result);
            // For A it leaves its list empty, so A stays as it is and only B is changed.
            if (onlyB_ && result == sync.GetResultA())
                return true;
            const CGetVWSync &view = sync;
            for (uint32_t k = 0; k < view.GetDiffPartNum(); ++k) {
                uint32_t count, otherCount;
                uint32_t first = view.GetDiff(k, *result_, count), other = view.GetDiff(k, *other_, otherCount);
                // If the other side has nothing at this difference, VOTE_NONE turns the proposal
                // into a deletion.
                AddObjFromRes(first, count, otherCount ? other : VOTE_NONE, otherCount, 0, false);
            }
            return true;
        }
        bool onlyB_;
        CVoteSync *&seen_;
    };
    SUBCASE("B takes A's words: nothing is left to decide")
    {
        manager.Add(std::make_unique<Taker>("Link.agent", true, current));
        manager.Add(std::make_unique<Taker>("Quotes.agent", false, current));
        // Names are found whatever their case, and the answer is the index. The second agent added
        // has bit 2.
        CHECK(manager.Find("LINK.agent") == 0);
        CHECK(manager[1].GetBit() == 2);
        static_cast<CSuperior &>(manager).Conduct_A(out, manager, sync, nullptr);
        CHECK(text_of(out) == TEXT);
    }
    SUBCASE("the last agent's proposals make the result")
    {
        // The agent takes the other side's words for A as well as for B, so the outcome, built
        // from A, reads like the second reading, mistakes included.
        manager.Add(std::make_unique<Taker>("Spell.agent", false, current));
        static_cast<CSuperior &>(manager).Conduct_A(out, manager, sync, nullptr);
        CHECK(text_of(out) == text_of(second.letters));
        CHECK(out.GetEngineName() == "Decider.superior(Auto was)");
    }
}

// Any mistakes in any places, letters out of order, lost line ends.
class Mistakes {
public:
    explicit Mistakes(uint32_t seed) : random_(seed) {}

    // Makes up to 11 changes. The list is tested for emptiness before each one, since a deletion
    // may have taken the last letter and below(0) would divide by zero. The generator runs on from
    // call to call, so copies of one page get different mistakes, yet a seed always repeats the
    // same series.
    Letters operator()(Letters letters)
    {
        for (int count = below(12); count-- > 0 && !letters.empty();) {
            size_t at = size_t(below(int(letters.size())));
            LETTER &letter = letters[at];
            switch (below(9)) {
            case 0: letter.code = U2I(char16_t(u'a' + below(26))); break;
            case 1: letters.erase(letters.begin() + ptrdiff_t(at)); break;
            case 2: letters.insert(letters.begin() + ptrdiff_t(at), letter); break;
            case 3: letter.spaces = uint8_t(below(3)); break;
            case 4: letter.ends ^= LETTER_END_LINE; break;
            case 5: letter.left = uint16_t(letter.left + below(30)); break;
            case 6: letter.width = uint16_t(below(200)); break;
            case 7: std::rotate(letters.begin(), letters.begin() + ptrdiff_t(at), letters.end()); break;
            case 8: std::swap(letter, letters[size_t(below(int(letters.size())))]); break;
            }
        }
        return letters;
    }
    int below(int limit) { return int(random_() % uint32_t(limit)); }

private:
    std::mt19937 random_;
};

namespace {

// Each result ends with an extra object that starts at the total length, which is why reading
// object i + 1 is valid for the last i. The starts must not descend, and a link may only name an
// object the other result really has.
void check_consistent(const CVoteSync &sync)
{
    for (const CVoteRes *result : {sync.GetResultA(), sync.GetResultB()}) {
        const CVoteRes *other = nullptr;
        const CVSyncArray &links = sync.GetArray(result, &other);
        REQUIRE(links.ranges.size() == result->GetObjNum() + 2);
        for (uint32_t i = 0; i < result->GetObjNum(); ++i) {
            REQUIRE((*result)[i].start <= (*result)[i + 1].start);
            for (uint32_t k = 0; k < links.GetSyncNum(i); ++k)
                REQUIRE(links.GetFirstItem(i)[k] < other->GetObjNum());
        }
        REQUIRE((*result)[result->GetObjNum()].start == result->GetLength());
    }
}

// Both syncs must link the same two results, as the arrays of b are looked up by the results of a.
// Of the difference flags only those in DIFF_ANY count; others may vary.
bool same_links(const CVoteSync &a, const CVoteSync &b)
{
    for (const CVoteRes *result : {a.GetResultA(), a.GetResultB()}) {
        const CVSyncArray &links = a.GetArray(result), &others = b.GetArray(result);
        if (links.items != others.items)
            return false;
        for (uint32_t i = 0; i < result->GetObjNum(); ++i)
            if ((links.GetDiff(i) ^ others.GetDiff(i)) & DIFF_ANY)
                return false;
    }
    return true;
}

// Equal and differing parts take turns, beginning with an equal one that may be empty. Each must
// start where the one before ended, so a gap or an overlap shows at once. The loop goes one number
// past the last difference to take in the equal part behind it.
template <class View>
void check_covers(const View &view, const CVoteRes &result)
{
    uint32_t at = 0, count = 0;
    for (uint32_t k = 0; k <= view.GetDiffPartNum(); ++k) {
        REQUIRE(view.GetSame(k, result, count) == at);
        at += count;
        REQUIRE(view.GetDiff(k, result, count) == at);
        at += count;
    }
    REQUIRE(at == result.GetObjNum());
}

} // namespace

// VOTE_PAIRS sets how many; 100,000 take some minutes.
TEST_CASE("Any two readings can be linked, compared, repaired and voted on")
{
    // The text stands there twice, so every word has a twin that it could be linked to by mistake.
    const Reading page(TEXT + u"\n" + TEXT);
    const char *wanted = std::getenv("VOTE_PAIRS");
    const uint32_t pairs = wanted ? uint32_t(std::atoi(wanted)) : 2000;
    uint32_t odd = 0;
    const Words words{"Spring", "came", "early", "that", "year", "and", "the", "were", "glad"};
    const Started started;
    Page image;
    constexpr uint32_t OVERRAN = 39871; // once wrote behind a list
    // One round more than asked for: the last always uses the fixed seed. If VOTE_PAIRS is no
    // number, atoi gives 0 and only that round is run.
    for (uint32_t i = 0; i <= pairs; ++i) {
        const uint32_t seed = i < pairs ? i : OVERRAN;
        CAPTURE(seed);
        Mistakes mistakes(seed);
        const Letters first = mistakes(page.letters), second = mistakes(page.letters), third = mistakes(page.letters);
        CVoteRes a, b, g, out;
        a.readLetters(first.data(), uint32_t(first.size()));
        b.readLetters(second.data(), uint32_t(second.size()));
        g.readLetters(third.data(), uint32_t(third.size()));
        CVoteSync sync;
        sync.Syncronize(&a, &b);
        sync.Differ();
        check_consistent(sync);
        for (const CVoteRes *result : {&a, &b}) {
            check_covers<CGetVSync>(sync, *result);
            check_covers<CGetWSync>(sync, *result);
            check_covers<CGetVWSync>(sync, *result);
        }
        SetConfidenceLevel(&sync, &g);
        CVoteSync typed;
        typed.SynchronizePDF(&a, &b);
        typed.Differ();
        check_consistent(typed);
        check_covers<CGetVSync>(typed, b);
        Letters letters;
        // Odd seeds vote with the dictionary, even ones without, so both ways are taken. Here only
        // the status counts, not the text.
        const HCHK check = seed % 2 ? HCHK(words) : nullptr;
        REQUIRE(voting::vote(image.handle(), check, first, second, third, letters) == ZOV_OK);
        REQUIRE(voting::merge_text_layer(image.handle(), nullptr, nullptr, first, second, letters) == ZOV_OK);

        // Some words of each side come from the other one; the new links are those of a fresh start.
        CVAgentManager manager;
        const auto some = [&](Proposer &agent, CVSyncArray &) {
            const CGetVWSync &view = sync;
            for (uint32_t k = 0; k < view.GetDiffPartNum(); ++k) {
                uint32_t count, otherCount;
                uint32_t start = view.GetDiff(k, agent.result(), count),
                         other = view.GetDiff(k, agent.other(), otherCount);
                if (mistakes.below(2))
                    agent.AddObjFromRes(start, count, otherCount ? other : VOTE_NONE, otherCount, 0, false);
            }
        };
        // Both agents work on the old links before either new result is built, so their positions
        // refer to the same a and b.
        Proposer onA("a", some), onB("b", some);
        onA.DoAgent(sync, &a);
        onB.DoAgent(sync, &b);
        CVoteRes newA, newB;
        CSuperior superior;
        superior.CreateNewRes(&onA, &newA, nullptr);
        superior.CreateNewRes(&onB, &newB, nullptr);
        CVoteSync again, fresh;
        // Carries the old links over to the new results with the help of both lists of proposals.
        // The fresh sync below links the same results from nothing and serves as the measure.
        REQUIRE(CVSuperior::NewSynchronize(again, newA, newB, sync, &onA, &onB));
        check_consistent(again);
        fresh.Syncronize(&newA, &newB);
        fresh.Differ();
        odd += !same_links(again, fresh);
        check_covers<CGetWSync>(again, newA);
        check_covers<CGetVWSync>(again, newB);
    }
    // With the usual 2000 pairs at most 2 rounds may differ.
    CHECK(odd * 1000 <= pairs); // a new object may reach over a neighbour that stays as it is
}

TEST_CASE("A vote changes only what it makes better")
{
    Started started;
    const Words words{"the", "quick", "fox", "jumps", "flash", "see", "page", "small", "black", "top", "blacktop"};
    const Reading page(u"the quick fox jumps");
    // The rows come close in pairs: "qnick" is corrected when it is the doubted word, but stays
    // when the doubt lies on "jumps". An added line is taken at a doubt of 10, whereas noise at 90
    // is not. A known word alone does not win either: "Slade" stays against "small".
    const struct {
        const char *what;
        Reading read, other;
        std::u16string doubtful; // for the better engine
        uint8_t doubtThere;
        std::u16string text;
    } cases[] = {
        {"a misread word", page.misread(u"qu", u"qn"), page, u"qnick", 0, u"the quick fox jumps"},
        {"a word read surely", page.misread(u"qu", u"qn"), page, u"jumps", 0, u"the qnick fox jumps"},
        {"noise that only one engine sees", page, Reading(u"the quick fox jumps\nthe .;, -'"), u"fox", 90,
         u"the quick fox jumps"},
        {"a line that only one engine sees", page, Reading(u"the quick fox jumps\nsee the page"), u"fox", 10,
         u"the quick fox jumps\nsee the page"},
        {"another word", Reading(u"the Slade fox"), Reading(u"the small fox"), u"Slade", 0, u"the Slade fox"},
        {"a code", Reading(u"the bl.cktop 800G fox"), Reading(u"the blacktop 8006 fox"), u"bl.cktop", 40,
         u"the bl.cktop 800G fox"},
        {"a list of numbers", Reading(u"see 12, 345 the fox"), Reading(u"see 12,345 the fox"), u"fox", 0,
         u"see 12, 345 the fox"},
        {"the end of the page, where one engine was stopped",
         Reading(u"the quick fox\nflash ................ 106\nthe fox jumps"), Reading(u"the quick fox"), u"quick", 0,
         u"the quick fox\nflash ................ 106\nthe fox jumps"},
    };
    for (const auto &test : cases) {
        CAPTURE(std::string(test.what));
        Letters read = test.read.letters, other = test.other.letters, voted;
        const std::u16string text = text_of(read);
        const size_t at = text.find(test.doubtful);
        // Turns a position in the text into a letter index by leaving out spaces and line ends,
        // which are no letters of their own. "qnick" begins at position 4 of "the qnick fox
        // jumps", with three letters before it, so its first letter has index 3.
        const auto first = read.begin() + std::count_if(text.begin(), text.begin() + ptrdiff_t(at),
                                                        [](char16_t c) { return c != u' ' && c != u'\n'; });
        std::for_each(first, first + ptrdiff_t(test.doubtful.size()), [](LETTER &letter) { letter.doubt = 30; });
        for (LETTER &letter : other)
            letter.doubt = test.doubtThere;
        CHECK(voting::vote(nullptr, words, read, other, {}, voted) == ZOV_OK);
        CHECK(text_of(voted) == test.text);
    }
}
