// The functions through which the rest of the library votes, and the one state of voting behind them.
//
// The agents keep what they found out between their steps, so one vote runs at a time. Every failure inside becomes a
// status here, and its name goes to the trace.
#include <algorithm>
#include <mutex>

#include "Ground/hand_out.h"
#include "Ground/job_worker.h"
#include "Platform/cancellation.h"
#include "Platform/locks.h"
#include "Vote/TextLayer/join.h"
#include "Vote/voting.h"
#include "qvkit/vote.h"
#include "zovfile.h"

using voting::Letters;
using voting::reading;

namespace {

// Held for the whole of a vote, a merge or a spelling call, because the agents behind `manager`
// are shared by all callers.
platform::Mutex oneVote;
// Null until _VoteInit succeeds and again after _VoteQuit, so a null test under oneVote tells
// whether voting is started.
std::unique_ptr<CVAgentManager> manager;

// ---- failures ----

ZOVERR status_of(voteerr error)
{
    // Several errors share a status: VOTE_EMPTY_ARRAY and VOTE_TYPEOVERFLOW both give
    // ZOV_ALREADY_OPEN, so only the traced name tells them apart.
    constexpr struct {
        voteerr error;
        ZOVERR status;
        const char *name;
    } KNOWN[] = {
        {VOTE_FILEWRITE, ZOV_FILE_WRITE, "VOTE_FILEWRITE\n"},
        {VOTE_FILEHEADER_INVALID, ZOV_FILE_MODE, "VOTE_FILEHEADER_INVALID\n"},
        {VOTE_FILEREAD, ZOV_FILE_READ, "VOTE_FILEREAD\n"},
        {VOTE_FILE_BADOBJSTRUCT, ZOV_FILE_TELL, "VOTE_FILE_BADOBJSTRUCT\n"},
        {VOTE_ARRAYINDEX_INVALID, ZOV_NULL_POINTER, "VOTE_ARRAYINDEX_INVALID\n"},
        {VOTE_NOTENOUGH_MEM, ZOV_NO_MEMORY, "VOTE_NOTENOUGH_MEM\n"},
        {VOTE_POINTER_INVALID, ZOV_NULL_POINTER, "VOTE_POINTER_INVALID\n"},
        {VOTE_EMPTY_ARRAY, ZOV_ALREADY_OPEN, "VOTE_EMPTY_ARRAY\n"},
        {VOTE_TYPEOVERFLOW, ZOV_ALREADY_OPEN, "VOTE_TYPEOVERFLOW\n"},
        {VOTE_FUNCTION_ERR, ZOV_ALREADY_OPEN, "VOTE_FUNCTION_ERR\n"},
        {VOTE_OVERLAPPED_AGENT_OBJS, ZOV_ALREADY_OPEN, "VOTE_OVERLAPPED_AGENT_OBJS\n"},
        {VOTE_BAD_PARAMETERS, ZOV_ALREADY_OPEN, "VOTE_BAD_PARAMETERS\n"},
    };
    for (const auto &known : KNOWN)
        if (known.error == error) {
            ZovTrace(TRACE_PLAIN, "%s", known.name);
            return known.status;
        }
    // A voteerr without a row in the table also ends as ZOV_ALREADY_OPEN, with this line as its
    // only sign.
    ZovTrace(TRACE_PLAIN, "Vote: unknown voteerr!!\n");
    return ZOV_ALREADY_OPEN;
}

void trace_catch(const char *what, const char *kind, const char *place)
{
    if (*place)
        ZovTrace(TRACE_PLAIN, "%s: %s in %s\n", what, kind, place);
}

// `place` is the function's name in the trace; an empty one keeps quiet.
template <class Call>
ZOVERR caught(const char *what, const char *place, Call &&call) noexcept
{
    // Declared before the try, so it lasts through the handlers too and ends only once the status
    // is chosen.
    const platform::NotCancelled here;
    try {
        return call();
    } catch (voteerr error) {
        trace_catch(what, "CatchVoteErr", place);
        // status_of traces the error's own name even where `place` is empty, as in _SpellText.
        return status_of(error);
    } catch (tagZOVERR code) {
        trace_catch(what, "CatchZOVERR", place);
        return code;
    } catch (const std::bad_alloc &) {
        trace_catch(what, "CatchVoteErr", place);
        // Goes through the table, so a lack of memory gives ZOV_NO_MEMORY whether it arrives as
        // bad_alloc or as VOTE_NOTENOUGH_MEM.
        return status_of(VOTE_NOTENOUGH_MEM);
    } catch (const JobStopped &) {
        // A stop has its own status and leaves no trace. The handler has to stand before the
        // catch-all, which would turn a stop into ZOV_FAULT.
        return ZOV_STOPPED;
    } catch (...) {
        trace_catch(what, "CatchAll", place);
        return ZOV_FAULT;
    }
}

// ---- one vote ----

struct SpellWishes {
    bool run = false, goodWords = false, suggest = false, suggestAll = false;
};

// The superior's settings for one call.
class Settings {
public:
    // The old wishes are read in the initialiser list, before the body applies the new ones, and
    // the getters follow the field order of SpellWishes. Image and check are not put back
    // afterwards; the next Settings overwrites them.
    Settings(CSuperior &superior, HIMG image, HCHK check, const SpellWishes &wishes)
        : superior_(superior), old_{superior.GetSpellEnabled(), superior.GetCheckMode(), superior.GetSuggestion(),
                                    superior.GetSuggMode()}
    {
        superior.SetImage(image);
        superior.SetCheck(check);
        apply(wishes);
    }
    // Also runs when a vote throws, so one caller's spelling wishes do not carry over to the next
    // call.
    ~Settings() { apply(old_); }
    Settings(const Settings &) = delete;
    Settings &operator=(const Settings &) = delete;

private:
    void apply(const SpellWishes &wishes)
    {
        superior_.EnableSpellText(wishes.run);
        superior_.SetCheckMode(wishes.goodWords);
        superior_.SetSuggestion(wishes.suggest);
        superior_.SetSuggMode(wishes.suggestAll);
    }

    CSuperior &superior_;
    SpellWishes old_;
};

// Nothing of a vote stays with the agents.
class Cleanness {
public:
    // Cleaning at both ends means that a vote starts without leftovers and that a throw in the
    // middle still clears the agents. `manager` must not be null here; vote_on checks it before it
    // calls decide.
    Cleanness() { clean(); }
    ~Cleanness() { clean(); }
    Cleanness(const Cleanness &) = delete;
    Cleanness &operator=(const Cleanness &) = delete;

private:
    static void clean()
    {
        GetGlobal()->Free();
        manager->FreeExperts();
        // The test comes before the decrement: three agents are freed as 2, 1, 0, and with none
        // the body is not entered, so the unsigned index does no harm.
        for (uint32_t i = manager->GetNum(); i-- > 0;)
            (*manager)[i].Free();
        static_cast<CSuperior &>(*manager).Free();
    }
};

void write(const CVoteRes &result, Letters &letters)
{
    letters.resize(result.GetLength());
    // A short count means that records are missing. The throw is turned into a status by `caught`,
    // and vote_on then empties the half-filled letters.
    if (result.write2Letters(letters.data(), uint32_t(letters.size())) != letters.size())
        throw ZOV_FILE_WRITE;
}

// Runs under oneVote with the superior's settings already applied. The first two readings are
// linked and compared; the third, if it has letters, only joins in from SetConfidenceLevel on.
void decide(HIMG image, HCHK check, const Letters &first, const Letters &second, const Letters &third, Letters &voted)
{
    // Declared first and so destroyed last, after the readings, the links and the decision are
    // gone.
    const Cleanness clean;
    CVoteRes b = reading(second, image, check), a = reading(first, image, check), g = reading(third, image, check);
    // The agents get a null pointer for a missing third reading, not an empty result.
    CVoteRes *other = third.empty() ? nullptr : &g;
    CVoteSync sync;
    sync.Syncronize(&a, &b);
    // Differ works on the links that Syncronize made, so it cannot come before it.
    sync.Differ();
    NesksGoodLetterBox2Shape(&sync);
    ZovTrace(TRACE_PLAIN, "Vote: NesksGoodLetterBox2Shape()\n");
    SetConfidenceLevel(&sync, other);
    CVoteRes decision;
    static_cast<CSuperior &>(*manager).Conduct_A(decision, *manager, sync, other);
    ZovTrace(TRACE_PLAIN, "Vote: Conduct_A\n");
    write(decision, voted);
}

// Readings without letters do not take part.
ZOVERR vote_on(const char *place, HIMG image, HCHK check, const Letters &a, const Letters &b, const Letters &c,
               const SpellWishes &wishes, Letters &voted)
{
    // Cleared before the readings are looked at, so `voted` must not be the same object as one of
    // them.
    voted.clear();
    std::vector<const Letters *> readings;
    for (const Letters *letters : {&a, &b, &c})
        if (!letters->empty())
            readings.push_back(letters);
    ZOVERR code = caught("Vote", place, [&] {
        const std::lock_guard lock(oneVote);
        // Agents are needed only from two readings on. One reading, or none, gets through even
        // when voting is not started.
        if (readings.size() > 1 && !manager)
            return ZOV_NULL_POINTER;
        // With nothing to vote against, the single reading is handed back unchanged, without the
        // spelling wishes being applied.
        if (readings.size() == 1)
            voted = *readings[0];
        if (readings.size() < 2)
            return ZOV_OK;
        const Settings settings(*manager, image, check, wishes);
        // The readings have moved up past the empty ones. With `a` empty, `b` and `c` become first
        // and second and the third stays empty; only when all three have letters is `c` still the
        // third.
        decide(image, check, *readings[0], *readings[1], readings.size() > 2 ? c : Letters(), voted);
        return ZOV_OK;
    });
    // `write` may have sized the letters before it failed; a caller gets either a whole result or
    // an empty one.
    if (code != ZOV_OK)
        voted.clear();
    return code;
}

// ---- for callers with counts of 16 bits ----

Letters copied(const LETTER *letters, uint16_t count)
{
    // A null pointer counts as no letters, whatever the count says.
    return letters ? Letters(letters, letters + count) : Letters();
}

ZOVERR hand_out_few(const Letters &letters, LETTER **array, uint16_t *count)
{
    // 65535 letters still fit the caller's count; with 65536 the call fails before anything is
    // handed out, and the outputs stay null and 0 as the entry functions set them.
    if (letters.size() > 0xFFFF)
        return ZOV_ALREADY_OPEN;
    int32_t number = 0;
    hand_out(letters, array, &number);
    *count = uint16_t(number);
    return ZOV_OK;
}

bool is_started()
{
    // The lock is released on return, since vote_on takes it itself. The manager may be gone by
    // then, which is why vote_on tests it again.
    const std::lock_guard lock(oneVote);
    return manager != nullptr;
}

// Keeps the low 32 bits, the width that %x reads. On a 64-bit platform the trace therefore shows
// only part of a handle.
uint32_t traced(const void *pointer) { return uint32_t(reinterpret_cast<uintptr_t>(pointer)); }

} // namespace

ZOVERR _VoteInit(void)
{
    ZovTrace(TRACE_PLAIN, "VoteInit()\n");
    return caught("Vote", "VoteInit", [] {
        const std::lock_guard lock(oneVote);
        char home[1024] = "";
        // A second start without a _VoteQuit in between fails and leaves the running manager as it
        // is.
        if (manager)
            return ZOV_NULL_POINTER;
        // `manager` is set only after the path was found, so a failed start can simply be tried
        // again.
        if (ZOVERR code = ZovGetHomePath(home, sizeof home))
            return code;
        manager = std::make_unique<CVAgentManager>(home);
        ZovTrace(TRACE_PLAIN, "VoteInit() - quit\n");
        return ZOV_OK;
    });
}

ZOVERR _VoteQuit(void)
{
    ZovTrace(TRACE_PLAIN, "VoteQuit()\n");
    return caught("Vote", "VoteQuit", [] {
        const std::lock_guard lock(oneVote);
        // Fails when voting was not started or has already ended.
        if (!manager)
            return ZOV_NULL_POINTER;
        // Drops the experts together with their dictionary; GetExperts builds and loads them anew
        // when they are next asked for.
        FreeExpertsAll();
        manager.reset();
        GetGlobal()->Free();
        ZovTrace(TRACE_PLAIN, "VoteQuit() - quit\n");
        return ZOV_OK;
    });
}

// Takes no part in voting: the arguments are ignored and the answer is the same for every call.
ZOVERR _Vote(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) { return ZOV_PARAMETER; }

ZOVERR _VotePlusA(HIMG image, HCHK check, const LETTER *first, uint16_t firstCount, const LETTER *second,
                  uint16_t secondCount, LETTER **voted, uint16_t *votedCount, int32_t spellRun, int32_t checkGoodWords,
                  int32_t suggestWord, int32_t suggestAllWords)
{
    ZovTrace(TRACE_PLAIN,
             "VotePlusA(img=%x,check=%x,reco=%p,recon=%d,vorel=%p,voreln=%d,desc=%p,dn=%p,spell_run=%d,"
             "check_goodwords=%d,suggword=%d,suggallwords=%d)\n",
             traced(image), traced(check), static_cast<const void *>(first), firstCount,
             static_cast<const void *>(second), secondCount, static_cast<void *>(voted),
             static_cast<void *>(votedCount), spellRun, checkGoodWords, suggestWord, suggestAllWords);
    // One missing reading is allowed, missing outputs are not. The test stands before the outputs
    // are first written to.
    if ((!first && !second) || !voted || !votedCount)
        return ZOV_PARAMETER;
    *voted = nullptr;
    *votedCount = 0;
    // Nothing to vote on is a success with null and 0, even when voting is not started.
    if (!firstCount && !secondCount)
        return ZOV_OK;
    return caught("Vote", "VotePlusA", [&] {
        if (!is_started())
            return ZOV_NULL_POINTER;
        Letters letters;
        // A wish is on only for exactly 1; 2 or -1 counts as off. Failures of the vote itself come
        // back as a code, so the outer `caught` deals with those from copying and handing out.
        ZOVERR code = vote_on("VotePlusA/b", image, check, copied(first, firstCount), copied(second, secondCount), {},
                              {spellRun == 1, checkGoodWords == 1, suggestWord == 1, suggestAllWords == 1}, letters);
        if (code == ZOV_OK)
            code = hand_out_few(letters, voted, votedCount);
        ZovTrace(TRACE_PLAIN, "VotePlusA() - quit\n");
        return code;
    });
}

ZOVERR _VotePlusB(HIMG image, HCHK check, const LETTER *first, uint16_t firstCount, const LETTER *second,
                  uint16_t secondCount, const LETTER *third, uint16_t thirdCount, LETTER **voted, uint16_t *votedCount)
{
    ZovTrace(TRACE_PLAIN,
             "VotePlusB(img=%x,check=%x,reco=%p,recon=%d,vorel=%p,voreln=%d,glk=%p,glkn=%d,desc=%p,dn=%p)\n",
             traced(image), traced(check), static_cast<const void *>(first), firstCount,
             static_cast<const void *>(second), secondCount, static_cast<const void *>(third), thirdCount,
             static_cast<void *>(voted), static_cast<void *>(votedCount));
    if ((!first && !second && !third) || !voted || !votedCount)
        return ZOV_PARAMETER;
    *voted = nullptr;
    *votedCount = 0;
    return caught("Vote", "VotePlusB/b", [&] {
        Letters letters;
        // The empty wishes switch the spelling off. Three readings without letters come back as
        // ZOV_OK with nothing voted.
        ZOVERR code = vote_on("VotePlusB/b", image, check, copied(first, firstCount), copied(second, secondCount),
                              copied(third, thirdCount), {}, letters);
        if (code == ZOV_OK)
            code = hand_out_few(letters, voted, votedCount);
        ZovTrace(TRACE_PLAIN, "VotePlusB() - quit\n");
        return code;
    });
}

ZOVERR _SpellText(HIMG image, HCHK check, LETTER *letters, uint16_t count, int32_t checkGoodWords, int32_t suggestWord,
                  int32_t suggestAllWords)
{
    if (!letters)
        return ZOV_PARAMETER;
    return caught("", "", [&] {
        const std::lock_guard lock(oneVote);
        if (!manager)
            return ZOV_NULL_POINTER;
        CSuperior &superior = *manager;
        const Settings settings(superior, image, check,
                                {true, checkGoodWords == 1, suggestWord == 1, suggestAllWords == 1});
        // Works on the caller's own array, so there is nothing to hand out.
        return superior.SpellText(letters, count, 8);
    });
}

ZOVERR mergePD(HIMG image, HCHK check, PDFINFO *info, const LETTER *layer, uint16_t layerCount,
               const LETTER *recognised, uint16_t recognisedCount, LETTER **merged, uint16_t *mergedCount,
               const RECT *underlines, int32_t underlineCount)
{
    ZovTrace(TRACE_PLAIN, "mergePD(img=%x,check=%x,pdf=%p,npdf=%d,rec=%p,nrec=%d,merged=%p,nmerged=%p)\n",
             traced(image), traced(check), static_cast<const void *>(layer), layerCount,
             static_cast<const void *>(recognised), recognisedCount, static_cast<void *>(merged),
             static_cast<void *>(mergedCount));
    if (!merged || !mergedCount)
        return ZOV_PARAMETER;
    *merged = nullptr;
    *mergedCount = 0;
    // With letters on one side only the call goes on to the join, unlike a vote, which would copy
    // a single reading.
    if (!layerCount && !recognisedCount)
        return ZOV_OK;
    return caught("merge", "mergePD/b", [&] {
        const std::lock_guard lock(oneVote);
        if (!manager)
            return ZOV_NULL_POINTER;
        Letters letters;
        voting::join_text_layer(image, check, info, copied(layer, layerCount), copied(recognised, recognisedCount),
                                underlines, underlineCount, letters);
        ZOVERR code = hand_out_few(letters, merged, mergedCount);
        ZovTrace(TRACE_PLAIN, "mergePD() - quit\n");
        return code;
    });
}

// ---- for the recognition manager ----

namespace {

// These bits describe one letter's own spelling, so they are taken off when an origin is passed on
// to another letter.
constexpr uint32_t SPELLING_MARKS = LETTER_ORIGIN_DOUBTFUL | LETTER_ORIGIN_CHANGED | LETTER_ORIGIN_WORD;

// Letters of the other engines and of a text layer come without an origin; they get that of the letter in front of them.
bool has_origin(const LETTER &letter) { return letter.origin != 0 && letter.origin != 0xFFFFFFFF; }

// Words at a line's start have no spaces before them.
void finish(Letters &letters)
{
    auto known = std::find_if(letters.begin(), letters.end(), has_origin);
    // Letters in front of the first known origin borrow that one; if there is none at all, they
    // get 0. Origins 0, A, 0, B thus become A, A, A, B, the borrowed ones without spelling marks.
    uint32_t origin = known == letters.end() ? 0 : known->origin;
    bool startsLine = true;
    for (LETTER &letter : letters) {
        if (!has_origin(letter))
            letter.origin = origin & ~SPELLING_MARKS;
        origin = letter.origin;
        if (startsLine)
            letter.spaces = 0;
        // Takes effect on the next letter; the very first one counts as a line's start too.
        startsLine = letter.ends & LETTER_END_LINE;
    }
}

} // namespace

namespace voting {

// Takes no lock. The pointer is null when voting is not started and is good only until _VoteQuit.
CVAgentManager *agents() { return manager.get(); }

ZOVERR vote(HIMG image, HCHK check, const Letters &first, const Letters &second, const Letters &third, Letters &voted)
{
    ZOVERR code = vote_on("VotePlusB/b", image, check, first, second, third, {}, voted);
    // After a failure `voted` is empty and there is nothing to finish.
    finish(voted);
    return code;
}

ZOVERR merge_text_layer(HIMG image, HCHK check, PDFINFO *info, const Letters &layer, const Letters &recognised,
                        Letters &merged)
{
    merged.clear();
    ZOVERR code = caught("merge", "mergePD/b", [&] {
        const std::lock_guard lock(oneVote);
        if (!manager)
            return ZOV_NULL_POINTER;
        // No underlines are passed here, and the result is not bound to 16-bit counts as in
        // mergePD.
        join_text_layer(image, check, info, layer, recognised, nullptr, 0, merged);
        return ZOV_OK;
    });
    if (code != ZOV_OK)
        merged.clear();
    finish(merged);
    return code;
}

} // namespace voting
