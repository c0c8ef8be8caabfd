// Links repaired results again.
//
// Most of a page stays as it was after an agent's repairs. Its links and marks are taken over under new numbers; only the
// differing stretches that the agent touched are linked and compared again, with the word in front of them. Should a
// repair lie anywhere else, the whole page is done again.
#include <algorithm>

#include "Ground/stop_point.h"
#include "qvkit/vote.h"

namespace {

// Builds the links between two results anew after accepted proposals changed one or both, keeping
// old links where it can. NewSynchronize goes through the old differing parts in order; doneA and
// doneB say, in old numbers, how far the links have been carried over, and
// CalcAgentRepaireNewPlace turns a stretch into new numbers. Counts of repairs and of linked
// objects decide whether the pieces fit together; only then are the links closed, the stretches
// compared and Prepare4Get called.
bool moves(const CVAgentObj &proposal) { return proposal.accepted && !proposal.IsMark(); }
bool repairs(const CVAgentObj &proposal) { return proposal.accepted && (!proposal.IsMark() || proposal.flags); }

// The sums are taken in 64 bits so that they cannot wrap. A proposal with count 0 at either border
// is inside too: for 3 objects from 10, one at 13 passes because 13 <= 13.
bool lies_inside(const CVAgentObj &proposal, uint32_t first, uint32_t count)
{
    return proposal.first >= first && uint64_t(proposal.first) + proposal.count <= uint64_t(first) + count;
}

// A stretch of one side, before and after the repair, with the context in front of it.
struct Stretch {
    uint32_t first, count;
    uint32_t newFirst, newCount;
    uint32_t context = 0;

    Stretch(const CGetVSync &view, uint32_t part, const CVoteRes &result, const CVoteAgent *agent)
    {
        newFirst = first = view.GetDiff(part, result, count);
        newCount = count;
        if (agent)
            CVSuperior::CalcAgentRepaireNewPlace(*agent, newFirst, newCount);
    }
    // Still in old numbers, whereas from() and length() are in new ones.
    uint32_t end() const { return first + count; }
    uint32_t from() const { return newFirst - context; }
    uint32_t length() const { return context + newCount; }
};

struct Repair {
    Stretch a, b;
};

// Counts the objects back to the start of the word in front, but not below `lowest`. The first
// step ignores a word end, as that one closes the very word sought: with ends at 5 and 9, object
// 10 goes back to 6 and the answer is 4.
uint32_t word_before(const CVoteRes &result, uint32_t object, uint32_t lowest)
{
    uint32_t first = object;
    while (first > lowest && (first == object || !result[first - 1].Has(VOTE_WORD_END)))
        --first;
    return object - first;
}

void find_context(Repair &repair, const CVoteSync &old, const CGetVSync &view, uint32_t part, uint32_t doneA)
{
    const CVoteRes &a = *old.GetResultA(), &b = *old.GetResultB();
    // This stretch follows directly on what is done, so any context would reach into objects
    // already linked.
    if (repair.a.first == doneA)
        return;
    const auto single = [](const CVSyncArray &links, uint32_t end) { return end && links.GetSyncNum(end - 1) == 1; };
    // One object on each side is context enough if both have exactly one link.
    if (single(old.GetArray(&a), repair.a.first) && single(old.GetArray(&b), repair.b.first)) {
        repair.a.context = repair.b.context = 1;
        return;
    }
    uint32_t count;
    repair.a.context = word_before(a, repair.a.first, view.GetSame(part, a, count));
    repair.b.context = word_before(b, repair.b.first, view.GetSame(part, b, count));
}

uint32_t repairs_inside(const CVoteAgent *agent, const Stretch &stretch)
{
    if (!agent)
        return 0;
    const std::vector<CVAgentObj> &all = agent->GetAgentArray();
    return uint32_t(std::count_if(all.begin(), all.end(), [&](const CVAgentObj &proposal) {
        return repairs(proposal) && lies_inside(proposal, stretch.first, stretch.count);
    }));
}

uint32_t all_repairs(const CVoteAgent *agent)
{
    return agent ? uint32_t(std::count_if(agent->GetAgentArray().begin(), agent->GetAgentArray().end(), repairs)) : 0;
}

bool worked_on(const CVoteAgent *agent, const CVoteRes *result, const CVoteRes *other)
{
    return !agent || agent->GetResult() == result || agent->GetOther() == other;
}

} // namespace

bool CVSuperior::IsAgentRepaire(const CVoteAgent &agent, uint32_t first, uint32_t count)
{
    const std::vector<CVAgentObj> &all = agent.GetAgentArray();
    return std::any_of(all.begin(), all.end(), [&](const CVAgentObj &proposal) {
        return repairs(proposal) && lies_inside(proposal, first, count);
    });
}

void CVSuperior::CalcAgentRepaireNewPlace(const CVoteAgent &agent, uint32_t &first, uint32_t &count)
{
    // Proposals are compared with the old place, so changes already added cannot disturb the test.
    // With 5 objects from 20, replacing 3 objects at 8 by 1 moves the start to 18, and replacing 1
    // at 21 by 2 makes the count 6.
    const uint32_t oldFirst = first, oldCount = count;
    for (const CVAgentObj &proposal : agent.GetAgentArray()) {
        if (!moves(proposal))
            continue;
        const uint32_t change = proposal.NewObjNum() - proposal.count; // may be negative
        if (proposal.first < oldFirst)
            first += change;
        else if (lies_inside(proposal, oldFirst, oldCount))
            count += change;
    }
}

// False means that an agent belongs to neither result, and `sync` is left untouched. The full run
// at the end also returns true.
bool CVSuperior::NewSynchronize(CVoteSync &sync, const CVoteRes &newA, const CVoteRes &newB, CVoteSync &old,
                                const CVoteAgent *agentA, const CVoteAgent *agentB)
{
    const CVoteRes &a = *old.GetResultA(), &b = *old.GetResultB();
    if (!worked_on(agentA, &a, &b) || !worked_on(agentB, &b, &a))
        return false;
    const CGetVWSync &view = old;
    std::vector<Repair> stretches;
    uint32_t doneA = 0, doneB = 0, foundA = 0, foundB = 0;
    sync.Initialize(&newA, &newB);
    bool fits = true;
    for (uint32_t part = 0; part < view.GetDiffPartNum() && fits; ++part) {
        Repair repair{{view, part, a, agentA}, {view, part, b, agentB}};
        const uint32_t inA = repairs_inside(agentA, repair.a), inB = repairs_inside(agentB, repair.b);
        // A part without repairs needs nothing here: doneA and doneB stay, so the next Append
        // carries it over.
        if (!inA && !inB)
            continue;
        foundA += inA, foundB += inB;
        find_context(repair, old, view, part, doneA);
        const uint32_t keepA = repair.a.first - repair.a.context - doneA,
                       keepB = repair.b.first - repair.b.context - doneB;
        sync.Append(old, doneA, keepA, doneB, keepB);
        // The links must have grown exactly to the new start of the stretch, or the numbers taken
        // over would point to wrong objects.
        fits = sync.GetArray(&newA).ranges.size() == repair.a.from() &&
               sync.GetArray(&newB).ranges.size() == repair.b.from() &&
               uint64_t(repair.a.from()) + repair.a.length() <= newA.GetObjNum() &&
               uint64_t(repair.b.from()) + repair.b.length() <= newB.GetObjNum();
        if (fits)
            sync.SyncronizeFrom(repair.a.from(), repair.a.length(), repair.b.from(), repair.b.length());
        doneA = repair.a.end(), doneB = repair.b.end();
        stretches.push_back(repair);
    }
    if (fits)
        sync.Append(old, doneA, a.GetObjNum() - doneA, doneB, b.GetObjNum() - doneB);
    // A repair outside the differing parts was not counted, so the totals disagree and everything
    // is linked again.
    fits = fits && foundA == all_repairs(agentA) && foundB == all_repairs(agentB) &&
           sync.GetArray(&newA).ranges.size() == newA.GetObjNum() &&
           sync.GetArray(&newB).ranges.size() == newB.GetObjNum();
    if (!fits) {
        sync.Syncronize(&newA, &newB);
        sync.Differ();
        return true;
    }
    sync.CloseSynchronize();
    for (const Repair &repair : stretches)
        sync.DifferFrom(repair.a.from(), repair.a.from() + repair.a.length(), repair.b.from(),
                        repair.b.from() + repair.b.length());
    sync.Prepare4Get();
    return true;
}
