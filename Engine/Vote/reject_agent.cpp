// Letters that one engine rejected and the other one read.
//
// A run of rejected letters is widened until it is linked with nothing outside, then the other engine's letters take its
// place, unless these are specks or were rejected too. A rejected speck that the other engine did not see goes; a word or
// line that ended with it ends before it.
#include <algorithm>

#include "chr.h"
#include "qvkit/voteagents.h"

CVoteAgent *CreateRejectAgent(void) { return new (std::nothrow) CVAgentReject; }

void CVAgentReject::AverageSize(const CVoteRes *result, uint16_t &width, uint16_t &height, uint16_t zone)
{
    if (!result)
        throw VOTE_POINTER_INVALID;
    uint32_t widths[256] = {}, heights[256] = {};
    bool any = false;
    for (uint32_t i = 0; i < result->GetObjNum(); ++i) {
        const CVoteObj &object = (*result)[i];
        if (object.zone != zone)
            continue;
        any = true;
        ++widths[std::min<uint16_t>(object.width, 255)];
        ++heights[std::min<uint16_t>(object.height, 255)];
    }
    const auto mode = [&](const uint32_t(&counts)[256]) {
        return any ? uint16_t(std::max_element(counts, counts + 256) - counts) : uint16_t(0xFFFF);
    };
    width = mode(widths);
    height = mode(heights);
}

// Objects of the result, and their partners.
struct CVAgentReject::Run {
    uint32_t first, count, partner = 0, partners = 0;
    bool operator==(const Run &) const = default;
};

namespace {

constexpr uint8_t ENDS = VOTE_WORD_END | VOTE_LINE_END;

uint32_t rejected(const CVoteRes &result, uint32_t first, uint32_t count)
{
    const CVStrI text = result.GetStringIndex(first, count);
    const uint16_t *codes = result.GetString(text);
    return uint32_t(std::count(codes, codes + text.length, uint16_t(CHR_REJECTED)));
}

bool is_rejected(const CVoteRes &result, uint32_t object)
{
    const uint32_t length = CVStrI(result[object]).length;
    return length && rejected(result, object, 1) == length;
}

} // namespace

bool CVAgentReject::isSmall(const CVoteObj &object, uint16_t zone)
{
    auto [size, isNew] = usual_.try_emplace(zone);
    if (isNew) {
        uint16_t width, height;
        AverageSize(result_, width, height, zone);
        size->second = {width, height};
    }
    return object.width <= size->second.cx / 2 && object.height <= size->second.cy / 2;
}

// False where the links cross others, or do not come to an end.
bool CVAgentReject::close(Run &run) const
{
    constexpr int ROUNDS = 16;
    for (int i = 0; i < ROUNDS; ++i) {
        const Run before = run;
        if (!GetSyncObjs(links_, run.first, run.count, &run.partner, &run.partners) || !run.partners ||
            uint64_t(run.partner) + run.partners > other_->GetObjNum() ||
            !GetSyncObjs(back_, run.partner, run.partners, &run.first, &run.count) || !run.count ||
            uint64_t(run.first) + run.count > result_->GetObjNum())
            return false;
        if (run == before)
            return true;
    }
    return false;
}

// How far the agent has come.
struct CVAgentReject::Progress {
    uint32_t free = 0;    // where the objects begin that nothing was decided about
    uint32_t changed = 0; // where the last change ends
    uint8_t ends = ENDS;  // which ends the text has there
};

bool CVAgentReject::DoAgent(CVoteSync &sync, CVoteRes *result)
{
    links_ = &Begin(sync, result);
    back_ = &sync.GetArray(other_);
    usual_.clear();
    const CGetVSync &parts = sync;
    Progress progress;
    for (uint32_t part = 0; part < parts.GetDiffPartNum(); ++part) {
        uint32_t count;
        const uint32_t start = parts.GetDiff(part, *result, count), end = start + count;
        for (uint32_t i = start; i < end; ++i) {
            if (!(links_->GetDiff(i) & (DIFF_TEXT | DIFF_ALONE)) || !is_rejected(*result, i))
                continue;
            if (!links_->GetSyncNum(i))
                dropSpeck(i, progress);
            else if (takeRead(i, end, progress))
                i = std::max(i, progress.free - 1);
        }
    }
    return true;
}

void CVAgentReject::dropSpeck(uint32_t object, Progress &progress)
{
    const CVoteObj &speck = (*result_)[object];
    if (object < progress.free || !isSmall(speck, speck.zone))
        return;
    if (object != progress.changed)
        progress.ends = (*result_)[object - 1].flags;
    const uint8_t lost = speck.flags & ENDS & ~progress.ends;
    AddObjFromRes(object, 1, VOTE_NONE, 0, lost, false);
    progress.ends |= lost;
    progress.free = progress.changed = object + 1;
}

// Whether the other engine's letters took the place of a run of rejected ones, before `end`.
bool CVAgentReject::takeRead(uint32_t object, uint32_t end, Progress &progress)
{
    Run run{object, 0};
    while (run.first + run.count < result_->GetObjNum() && !(links_->GetDiff(run.first + run.count) & DIFF_ORDER) &&
           is_rejected(*result_, run.first + run.count))
        ++run.count;
    const uint32_t rejects = rejected(*result_, object, run.count);
    if (!run.count || !close(run) || run.first < progress.free)
        return false;
    progress.free = run.first + 1;
    if (rejected(*other_, run.partner, run.partners) > rejects || isOfSpecks(run, (*result_)[object].zone))
        return false;
    if (run.first + run.count > end) {
        run.count = end - run.first;
        if (!GetSyncObjs(links_, run.first, run.count, &run.partner, &run.partners) || !run.partners)
            return false;
    }
    AddObjFromRes(run.first, run.count, run.partner, run.partners, 0, false);
    progress.ends = takeEnds(run);
    progress.free = progress.changed = run.first + run.count;
    return true;
}

bool CVAgentReject::isOfSpecks(const Run &run, uint16_t zone)
{
    const uint32_t partners = links_->GetSyncNum(run.first);
    uint32_t specks = 0;
    for (uint32_t i = 0; i < run.partners; ++i)
        specks += isSmall((*other_)[run.partner + i], zone);
    return partners > 1 && specks > partners / 2;
}

// A line ends where it did, and so does a word, unless the other engine goes on with the next letter of this one. Answers
// which ends the text has behind the run now.
uint8_t CVAgentReject::takeEnds(const Run &run)
{
    const uint32_t behind = run.first + run.count, behindThere = run.partner + run.partners;
    const uint8_t old = (*result_)[behind - 1].flags, taken = (*other_)[behindThere - 1].flags;
    const bool goesOn = behind < result_->GetObjNum() && links_->IsItemInArr(behind, behindThere) != VOTE_NONE;
    const uint8_t toggled = (old ^ taken) & VOTE_LINE_END ? (old ^ taken) & ENDS
                            : goesOn                      ? uint8_t(0)
                                                          : old & ~taken & VOTE_WORD_END;
    if (toggled)
        AddObjFromRes(behind, 0, 0, 0, toggled, false);
    return taken ^ toggled;
}
