// The vote itself: agents repair both results in turn, the last two propose together, and what they propose is applied to
// the better engine's result.
//
// An agent that is missing is left out. Everything made on the way belongs to the call, so a stop or a failure leaves
// nothing behind.
#include <algorithm>
#include <unordered_map>

#include "Ground/stop_point.h"
#include "Platform/ascii.h"
#include "Vote/sure_words.h"
#include "qvkit/vote.h"

// ---- agents ----

CVAgentManager::CVAgentManager(const char *)
{
    for (auto create : {CreateSpellAgent, CreateQuotesAgent, CreateRejectAgent, CreateLinkAgent})
        Add(std::unique_ptr<CVoteAgent>(create()));
}

int32_t CVAgentManager::Compare(const char *a, const char *b)
{
    while (*a && ascii::lower(*a) == ascii::lower(*b))
        ++a, ++b;
    return int32_t(uint8_t(ascii::lower(*a))) - uint8_t(ascii::lower(*b));
}

void CVAgentManager::Add(std::unique_ptr<CVoteAgent> agent)
{
    if (!agent)
        return;
    Remove(agent->GetAgentName());
    agents_.push_back(std::move(agent));
    std::sort(agents_.begin(), agents_.end(),
              [](auto &a, auto &b) { return Compare(a->GetAgentName(), b->GetAgentName()) < 0; });
    for (size_t i = 0; i < agents_.size(); ++i)
        agents_[i]->SetBit(1u << i);
}

void CVAgentManager::Remove(const char *name)
{
    if (const uint32_t known = Find(name); known != VOTE_NONE)
        agents_.erase(agents_.begin() + known);
}

uint32_t CVAgentManager::Find(const char *name) const
{
    auto at = std::find_if(agents_.begin(), agents_.end(),
                           [&](auto &agent) { return Compare(agent->GetAgentName(), name) == 0; });
    return at == agents_.end() ? VOTE_NONE : uint32_t(at - agents_.begin());
}

CSuperior *CreateSuperior(void) { return new (std::nothrow) CSuperior; }
void DestroySuperior(CVSuperior *superior) { delete superior; }
void DestroyAgent(CVoteAgent *agent) { delete agent; }

// ---- applying proposals ----

namespace {

// Removes `count` objects, whose place the ones behind them take. These remember who changed the old ones.
void replace(CVoteRes &result, uint32_t at, uint32_t count)
{
    for (uint32_t i = 0; i < count && at + count + i < result.GetObjNum(); ++i)
        result[at + count + i].changes |= result[at + i].changes;
    result.RemoveObjs(at, count);
}

void apply(CVoteRes &out, const CVAgentObj &proposal, const uint16_t *text, const CVoteRes *source, uint32_t at)
{
    const uint8_t agents = uint8_t(proposal.agents);
    if (proposal.IsMark()) {
        for (uint32_t i = 0; i < proposal.count; ++i)
            out[at + i].changes |= agents;
        return;
    }
    const uint32_t behind = at + proposal.count;
    if (proposal.sourceCount != VOTE_NONE) {
        if (proposal.sourceCount && !source)
            throw VOTE_POINTER_INVALID;
        if (proposal.sourceCount)
            out.InsertObjs(behind, *source, proposal.sourceFirst, proposal.sourceCount);
        for (uint32_t i = 0; i < proposal.sourceCount; ++i)
            out[behind + i].changes |= agents;
        return replace(out, at, proposal.count);
    }
    if (text && proposal.textLength) {
        CVoteObj object(proposal.object);
        object.changes |= agents;
        for (uint32_t i = at; i < behind; ++i)
            object.changes |= out[i].changes;
        out.InsertObj(behind, object, text, proposal.textLength);
    }
    out.RemoveObjs(at, proposal.count);
}

} // namespace

bool CSuperior::CreateNewRes(CVoteAgent *agent, CVoteRes *out, const CVoteRes *third)
{
    const CVoteRes &base = *agent->GetResult();
    *out = base;
    out->SetEngine((std::string(agent->GetAgentName()) + "(" + base.GetEngineName() + ")").c_str());
    std::vector<CVAgentObj> &proposals = agent->GetAgentArray();
    std::vector<int64_t> shifts(proposals.size());
    for (uint32_t i = 0; i < proposals.size(); ++i) {
        CVAgentObj &proposal = proposals[i];
        const int64_t at = int64_t(proposal.first) + shifts[i], objects = out->GetObjNum();
        proposal.accepted = false;
        if (proposal.flags && at >= 1 && at <= objects) {
            CVoteObj &before = (*out)[uint32_t(at) - 1];
            before.flags ^= uint8_t(proposal.flags);
            before.changes |= uint8_t(proposal.agents);
            if (at < objects)
                (*out)[uint32_t(at)].changes |= uint8_t(proposal.agents);
        }
        if (at < 0 || at + proposal.count > objects)
            throw VOTE_ARRAYINDEX_INVALID;
        proposal.accepted = true;
        apply(*out, proposal, agent->GetString(i), proposal.fromThird ? third : agent->GetOther(), uint32_t(at));
        if (int64_t change = int64_t(out->GetObjNum()) - objects)
            for (size_t k = i + 1; k < proposals.size(); ++k)
                if (proposals[k].first >= uint64_t(proposal.first) + proposal.count)
                    shifts[k] += change;
    }
    if (out->GetObjNum())
        (*out)[out->GetObjNum() - 1].flags |= VOTE_LINE_END;
    return true;
}

// ---- the vote ----

bool CSuperior::CVoting::DoDecide_A(CVoteSync &sync, CVoteAgent &first, CVoteAgent &second)
{
    result_ = sync.GetResultA();
    other_ = sync.GetResultB();
    LMerge(second, first);
    return true;
}

namespace {

// Words that both results read alike keep their ends, whatever was mended around them. `out` was made of `base`.
void part_equal_words(CVoteRes &out, const CVoteSync &sync, const CVoteRes &base)
{
    const auto place = [](const CVoteObj &object) { return uint64_t(object.left) << 32 | object.top; };
    std::unordered_map<uint64_t, uint32_t> places;
    for (uint32_t i = 0; i < out.GetObjNum(); ++i)
        places.emplace(place(out[i]), i);
    for (uint32_t first = 0, end; first < base.GetObjNum(); first = end) {
        end = first;
        base.GetWord(&end);
        const auto found = places.find(place(base[first]));
        if (found == places.end() || sync.EqualWord(&base, first) == VOTE_NONE)
            continue;
        const uint32_t at = found->second, last = at + end - first - 1;
        if (last >= out.GetObjNum() || !out[last].SameBox(base[end - 1]))
            continue; // it was taken apart
        if (at)
            out[at - 1].flags |= VOTE_WORD_END;
        out[last].flags |= VOTE_WORD_END;
    }
}

// Both results with their links, as the last agent left them.
class State {
public:
    explicit State(CVoteSync &sync) : sync_(&sync) {}

    CVoteSync &sync() { return *sync_; }
    CVoteRes *a() { return const_cast<CVoteRes *>(sync_->GetResultA()); }
    CVoteRes *b() { return const_cast<CVoteRes *>(sync_->GetResultB()); }

    void repair(CSuperior &superior, CVoteAgent &agent)
    {
        std::unique_ptr<CVoteRes> newA = repaired(superior, agent, a());
        std::unique_ptr<CVoteAgent> agentA = newA ? std::make_unique<CVoteAgent>(agent) : nullptr;
        std::unique_ptr<CVoteRes> newB = repaired(superior, agent, b());
        if (!newA && !newB)
            return;
        auto next = std::make_unique<CVoteSync>();
        const CVoteRes &nextA = newA ? *newA : *a(), &nextB = newB ? *newB : *b();
        if (!CVSuperior::NewSynchronize(*next, nextA, nextB, *sync_, agentA.get(), newB ? &agent : nullptr)) {
            next->Syncronize(&nextA, &nextB);
            next->Differ();
        }
        sync_ = next.get();
        ownSync_ = std::move(next);
        if (newA)
            ownA_ = std::move(newA);
        if (newB)
            ownB_ = std::move(newB);
        agent.Free();
    }

private:
    std::unique_ptr<CVoteRes> repaired(CSuperior &superior, CVoteAgent &agent, CVoteRes *result)
    {
        stop_point();
        agent.Free();
        agent.DoAgent(*sync_, result);
        if (!agent.GetObjNum())
            return nullptr;
        auto out = std::make_unique<CVoteRes>();
        superior.CreateNewRes(&agent, out.get(), nullptr);
        part_equal_words(*out, *sync_, *result);
        return out;
    }

    CVoteSync *sync_;
    std::unique_ptr<CVoteRes> ownA_, ownB_;
    std::unique_ptr<CVoteSync> ownSync_;
};

CVoteAgent *agent_named(CVAgentManager &manager, const char *name)
{
    uint32_t i = manager.Find(name);
    return i == VOTE_NONE ? nullptr : &manager[i];
}

} // namespace

void CSuperior::Conduct_A(CVoteRes &out, CVAgentManager &manager, CVoteSync &sync, const CVoteRes *third)
{
    out.Free();
    if (static_cast<CGetVSync &>(sync).GetDiffPartNum() == 0) {
        out = *sync.GetResultA();
        return;
    }
    manager.FreeExperts();
    State state(sync);
    for (const char *name : {"link.agent", "reject.agent"}) {
        if (CVoteAgent *agent = agent_named(manager, name))
            state.repair(*this, *agent);
        state.sync().PartEqualWords();
    }

    CVoteSync withThird;
    CVoteAgent *quotes = agent_named(manager, "quotes.agent"), *spell = agent_named(manager, "spell.agent");
    if (third && spell) {
        withThird.Syncronize(state.a(), third);
        withThird.PartEqualWords();
    }
    for (CVoteAgent *agent : {quotes, spell}) {
        if (!agent)
            continue;
        stop_point();
        agent->Free();
        agent->setExternalSynch(third ? &withThird : nullptr);
        agent->DoAgent(state.sync(), state.a());
        agent->setExternalSynch(nullptr);
    }
    if (quotes && spell) {
        decider_.SetBit(1u << manager.GetNum());
        decider_.DoDecide_A(state.sync(), *spell, *quotes);
        CreateNewRes(&decider_, &out, third);
    } else if (quotes || spell)
        CreateNewRes(quotes ? quotes : spell, &out, third);
    else
        out = *state.a();
    part_equal_words(out, state.sync(), *state.a());
    out = voting::keep_sure_words(*sync.GetResultA(), out);
    for (CVoteAgent *agent : {quotes, spell}) // they hold results that end here
        if (agent)
            agent->Free();
    decider_.Free();
}
