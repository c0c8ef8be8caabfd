// Two agents' proposals as one list, where the second agent worked on what the first one's proposals gave.
//
// Both lists are played through on a row of tokens, one for each object. What the row has become is then told again in
// proposals for the first agent's result. Neither agent changes the order of the objects that stay.
#include <algorithm>

#include "qvkit/vote.h"

namespace {

struct Token {
    uint32_t object = VOTE_NONE;       // that stays, or
    const CVoteAgent *agent = nullptr; // who put it in,
    uint32_t proposal = 0, offset = 0; // with which proposal and as its which object
    uint32_t agents = 0;               // who marked it
    uint32_t flags = 0;                // toggled
    uint32_t flagAgents = 0;

    bool stays() const { return object != VOTE_NONE; }
};
using Row = std::vector<Token>;

// As CSuperior::CreateNewRes applies them.
void play(Row &row, const CVoteAgent &agent)
{
    std::vector<int64_t> shifts(agent.GetObjNum());
    for (uint32_t i = 0; i < agent.GetObjNum(); ++i) {
        const CVAgentObj &proposal = *agent.GetObj(i);
        const int64_t at = proposal.first + shifts[i];
        if (proposal.flags && at >= 1 && at <= int64_t(row.size())) {
            row[size_t(at) - 1].flags ^= proposal.flags;
            row[size_t(at) - 1].flagAgents |= proposal.agents;
        }
        if (at < 0 || at + proposal.count > int64_t(row.size()))
            throw VOTE_ARRAYINDEX_INVALID;
        const auto first = row.begin() + at, end = first + proposal.count;
        if (proposal.IsMark()) {
            std::for_each(first, end, [&](Token &token) { token.agents |= proposal.agents; });
            continue;
        }
        Row added(proposal.NewObjNum());
        for (uint32_t k = 0; k < added.size(); ++k)
            added[k].agent = &agent, added[k].proposal = i, added[k].offset = k;
        row.insert(row.erase(first, end), added.begin(), added.end());
        const int64_t change = int64_t(added.size()) - proposal.count;
        for (uint32_t k = i + 1; k < agent.GetObjNum(); ++k)
            if (agent.GetObj(k)->first >= uint64_t(proposal.first) + proposal.count)
                shifts[k] += change;
    }
}

uint32_t reach(const CVoteAgent &agent)
{
    uint64_t end = 0;
    for (const std::vector<CVAgentObj> *list : {&agent.GetAgentArray(), &agent.GetDNArray()})
        for (const CVAgentObj &entry : *list)
            end = std::max(end, uint64_t(entry.first) + std::max(entry.count, entry.NewObjNum()));
    return uint32_t(end) + 1;
}

} // namespace

void CVoteAgent::OrderedMerge(CVoteAgent first, const CVoteAgent &second)
{
    const CVoteAgent then = second; // it may be this one
    const uint32_t own = bit_;
    Row row(size_t(reach(first)) + reach(then));
    for (uint32_t i = 0; i < row.size(); ++i)
        row[i].object = i;
    const uint32_t end = uint32_t(row.size());
    play(row, first);
    const Row between = row;
    play(row, then);

    proposals_.clear();
    remembered_ = first.remembered_;
    changed_.Empty();
    uint32_t next = 0; // object of the first agent's result
    const auto add = [&](uint32_t count, uint32_t sourceFirst, uint32_t sourceCount, uint32_t agents) -> CVAgentObj & {
        bit_ = agents | own;
        AddObjFromRes(next, count, sourceFirst, sourceCount, 0, false);
        next += count;
        return proposals_.back();
    };
    for (size_t i = 0; i < row.size(); ++i) {
        const Token &token = row[i];
        if (token.stays()) {
            if (token.object > next)
                add(token.object - next, VOTE_NONE, 0, first.bit_ | then.bit_);
            if (token.agents)
                add(1, 0, 0, token.agents);
            next = token.object + 1;
        } else {
            // Everything up to the next object that stays is replaced by the first new one.
            auto stays = std::find_if(row.begin() + ptrdiff_t(i), row.end(), [](auto &other) { return other.stays(); });
            const uint32_t count = (stays == row.end() ? end : stays->object) - next;
            const CVAgentObj &source = *token.agent->GetObj(token.proposal);
            CVAgentObj &made = add(count, source.sourceFirst, 1, source.agents | token.agents);
            if (source.HasText()) {
                made.object = source.object;
                made.sourceFirst = made.sourceCount = VOTE_NONE;
                made.textLength = source.textLength;
                made.textStart = changed_.Append(token.agent->GetString(token.proposal), source.textLength);
            } else
                made.sourceFirst += token.offset;
            made.fromThird = source.fromThird;
        }
        if (token.flags)
            add(0, 0, 0, token.flagAgents).flags = token.flags;
    }
    const auto back = [&](uint32_t position) {
        while (position < between.size() && !between[position].stays())
            ++position;
        return position < between.size() ? between[position].object : end;
    };
    for (CVAgentObj entry : then.remembered_) {
        const uint32_t from = back(entry.first);
        entry.count = back(entry.first + entry.count) - from;
        entry.first = from;
        if (entry.count)
            remembered_.push_back(entry);
    }
    bit_ = own;
}
