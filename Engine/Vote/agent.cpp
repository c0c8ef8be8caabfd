// The base of all agents: lists of proposals, and how two lists become one.
//
// LMerge keeps the second list as it is and cuts the proposals of the first one around it.
#include <algorithm>

#include "qvkit/vote.h"

// The base proposes nothing and reports false; what an agent does comes from its override.
bool CVoteAgent::DoAgent(CVoteSync &, CVoteRes *) { return false; }

void CVoteAgent::Free()
{
    result_ = other_ = nullptr;
    proposals_.clear();
    remembered_.clear();
    changed_.Empty();
}

// Only the result in hand and its counterpart are set. Proposals from an earlier run stay until
// Free().
CVSyncArray &CVoteAgent::Begin(CVoteSync &sync, CVoteRes *result)
{
    result_ = result;
    return sync.GetArray(result, &other_);
}

const uint16_t *CVoteAgent::GetString(uint32_t i) const
{
    // A proposal keeps an offset into `changed_` and not a pointer, so it has to be resolved
    // against the agent that owns the text. LMerge() renews the offset for this reason.
    return proposals_[i].HasText() ? changed_.GetString() + proposals_[i].textStart : nullptr;
}

void CVoteAgent::AddObjFromRes(uint32_t first, uint32_t count, uint32_t sourceFirst, uint32_t sourceCount,
                               uint32_t flags, bool fromThird)
{
    CVAgentObj proposal;
    proposal.first = first, proposal.count = count;
    proposal.sourceFirst = sourceFirst, proposal.sourceCount = sourceCount;
    proposal.flags = flags;
    proposal.agents = bit_;
    proposal.fromThird = fromThird;
    proposals_.push_back(proposal);
}

void CVoteAgent::AddObj(uint32_t first, uint32_t count, const uint16_t *text, uint32_t length, const CVoteObj &object,
                        uint32_t flags)
{
    CVAgentObj proposal(object);
    proposal.first = first, proposal.count = count;
    // VOTE_NONE says that no range of a source result stands behind this proposal; head() and
    // tail() test for it before they cut a source range.
    proposal.sourceCount = VOTE_NONE;
    proposal.textLength = length;
    if (text)
        proposal.textStart = changed_.Append(text, length);
    proposal.flags = flags;
    proposal.agents = bit_;
    proposals_.push_back(proposal);
}

void CVoteAgent::AddDNObjFromRes(uint32_t first, uint32_t count, uint32_t sourceFirst, uint32_t sourceCount)
{
    CVAgentObj entry;
    entry.first = first, entry.count = count;
    entry.sourceFirst = sourceFirst, entry.sourceCount = sourceCount;
    entry.agents = bit_;
    // These entries go to a list of their own. LMerge() cuts them around proposals, but they never
    // cut a proposal themselves.
    remembered_.push_back(entry);
}

namespace {

// Two insertions in one place do not disturb each other, nor do neighbours. An insertion inside a range does.
bool overlap(const CVAgentObj &a, const CVAgentObj &b)
{
    const uint64_t endA = uint64_t(a.first) + a.count, endB = uint64_t(b.first) + b.count;
    const uint64_t from = std::max(a.first, b.first), to = std::min(endA, endB);
    // `from` < `to` means shared objects, `from` > `to` a gap between the ranges. Equal values
    // mean that they touch, or that one of them is empty.
    if (from != to)
        return from < to;
    // An insertion at 5 into 3..8 gives from = to = 5, which lies strictly inside, so they
    // overlap. At 3 or 8 it only touches the border and both may stay.
    return (!a.count || !b.count) && from > std::min(a.first, b.first) && to < std::max(endA, endB);
}

CVAgentObj head(const CVAgentObj &cut, uint32_t count)
{
    CVAgentObj piece(cut);
    piece.count = count;
    // The head takes at most as many source objects as it replaces: a cut from 5 objects to 2
    // leaves 2 of 4 source objects. A text of its own stays whole.
    if (!cut.IsMark() && cut.sourceCount != VOTE_NONE)
        piece.sourceCount = std::min(cut.sourceCount, count);
    piece.accepted = false;
    return piece;
}

// What a text of its own replaces goes with the head; here it is only deleted.
CVAgentObj tail(const CVAgentObj &cut, uint32_t first)
{
    CVAgentObj piece;
    // Source and target are taken to run in step. If 10..16 comes from source 20..26 and the tail
    // begins at 13, 3 are skipped and the tail takes 23..26. When the source is no longer than
    // what was skipped, the tail has no source left.
    const uint32_t skipped = first - cut.first;
    piece.first = first;
    piece.count = cut.first + cut.count - first;
    piece.agents = cut.agents;
    piece.fromThird = cut.fromThird;
    if (cut.IsMark())
        piece.sourceFirst = 0;
    else if (!cut.HasText() && cut.sourceCount != VOTE_NONE && cut.sourceCount > skipped) {
        piece.sourceFirst = cut.sourceFirst + skipped;
        piece.sourceCount = cut.sourceCount - skipped;
    }
    return piece;
}

// Cuts the entries around `added`, which may come in where the first of them was.
void merge(std::vector<CVAgentObj> &list, const CVAgentObj &added, bool insert, uint32_t bit)
{
    for (size_t i = 0; i < list.size();) {
        if (!overlap(list[i], added)) {
            ++i;
            continue;
        }
        // This must be a copy, since the entry is erased before the loop goes on.
        const CVAgentObj cut = list[i];
        std::vector<CVAgentObj> pieces;
        if (added.first > cut.first)
            pieces.push_back(head(cut, added.first - cut.first));
        if (cut.first + cut.count > added.first + added.count)
            pieces.push_back(tail(cut, added.first + added.count));
        // The pieces are marked before `added` joins them, so that entry keeps the agents its
        // caller gave it.
        for (CVAgentObj &piece : pieces)
            piece.agents |= bit;
        // `added` goes between head and tail, or to the front when there is no head. Adding 4..6
        // to an entry 0..10 gives 0..4, 4..6 and 6..10. Later overlapping entries are cut too, but
        // it is not inserted again.
        if (insert)
            pieces.insert(pieces.begin() + (added.first > cut.first), added);
        insert = false;
        list.erase(list.begin() + ptrdiff_t(i));
        list.insert(list.begin() + ptrdiff_t(i), pieces.begin(), pieces.end());
        // The step passes over all the pieces. If `added` covers the entry completely and is not
        // inserted, there are none, and `i` already stands on the next entry.
        i += pieces.size();
    }
    // Without an overlap the entry goes to the end, so the list is not kept in order of position.
    if (insert)
        list.push_back(added);
}

} // namespace

void CVoteAgent::LMerge(const CVoteAgent &base, const CVoteAgent &other)
{
    // Merging with itself needs a copy: `base` would overwrite the second list before it was read,
    // and the loop below changes the lists and texts it reads from.
    if (&other == this) {
        const CVoteAgent copy(other);
        return LMerge(base, copy);
    }
    if (this != &base) {
        proposals_ = base.proposals_;
        remembered_ = base.remembered_;
        changed_ = base.changed_;
    }
    for (CVAgentObj &proposal : proposals_)
        proposal.agents |= bit_;
    for (uint32_t i = 0; i < other.GetObjNum(); ++i) {
        CVAgentObj added = other.proposals_[i];
        added.agents |= bit_;
        added.accepted = false;
        if (added.HasText())
            added.textStart = changed_.Append(other.GetString(i), added.textLength);
        // The same proposal is inserted into the proposals but only cuts the remembered entries.
        // It must carry its new text offset by now.
        merge(proposals_, added, true, bit_);
        merge(remembered_, added, false, bit_);
    }
    for (CVAgentObj entry : other.remembered_) {
        entry.agents |= bit_;
        merge(remembered_, entry, true, bit_);
    }
}
