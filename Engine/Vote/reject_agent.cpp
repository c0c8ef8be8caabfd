// Letters that one engine rejected and the other one read.
//
// A run of rejected letters is widened until it is linked with nothing outside, then the other engine's letters take its
// place, unless these are specks or were rejected too. A rejected speck that the other engine did not see goes; a word or
// line that ended with it ends before it.
#include <algorithm>

#include "chr.h"
#include "voteagents.h"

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

bool CVAgentReject::DoAgent(CVoteSync &sync, CVoteRes *result)
{
    links_ = &Begin(sync, result);
    back_ = &sync.GetArray(other_);
    usual_.clear();
    const CGetVSync &parts = sync;
    uint32_t free = 0;    // where the objects begin that nothing was decided about
    uint32_t changed = 0; // where the last change ends
    uint8_t ends = ENDS;  // which ends the text has there
    for (uint32_t part = 0; part < parts.GetDiffPartNum(); ++part) {
        uint32_t count;
        const uint32_t start = parts.GetDiff(part, *result, count), end = start + count;
        for (uint32_t k = start; k < end; ++k) {
            if (!(links_->GetDiff(k) & (DIFF_TEXT | DIFF_ALONE)) || !is_rejected(*result, k))
                continue;
            const uint16_t zone = (*result)[k].zone;
            if (!links_->GetSyncNum(k)) {
                if (k >= free && isSmall((*result)[k], zone)) {
                    if (k != changed)
                        ends = (*result)[k - 1].flags;
                    const uint8_t lost = (*result)[k].flags & ENDS & ~ends;
                    AddObjFromRes(k, 1, VOTE_NONE, 0, lost, false);
                    ends |= lost;
                    free = changed = k + 1;
                }
                continue;
            }
            Run run{k, 0};
            while (k + run.count < result->GetObjNum() && !(links_->GetDiff(k + run.count) & DIFF_ORDER) &&
                   is_rejected(*result, k + run.count))
                ++run.count;
            const uint32_t rejects = rejected(*result, k, run.count);
            if (!run.count || !close(run) || run.first < free)
                continue;
            free = run.first + 1;
            if (rejected(*other_, run.partner, run.partners) > rejects)
                continue;
            uint32_t specks = 0;
            for (uint32_t i = 0; i < run.partners; ++i)
                specks += isSmall((*other_)[run.partner + i], zone);
            const uint32_t own = links_->GetSyncNum(run.first);
            if (own > 1 && specks > own / 2)
                continue;
            if (run.first + run.count > end) {
                run.count = end - run.first;
                if (!GetSyncObjs(links_, run.first, run.count, &run.partner, &run.partners) || !run.partners)
                    continue;
            }
            AddObjFromRes(run.first, run.count, run.partner, run.partners, 0, false);
            // A line ends where it did, and so does a word, unless the other engine goes on with the next letter of this one.
            const uint32_t behind = run.first + run.count, behindThere = run.partner + run.partners;
            const uint8_t old = (*result)[behind - 1].flags;
            ends = (*other_)[behindThere - 1].flags;
            const bool goesOn = behind < result->GetObjNum() && links_->IsItemInArr(behind, behindThere) != VOTE_NONE;
            const uint8_t toggled = (old ^ ends) & VOTE_LINE_END ? (old ^ ends) & ENDS
                                    : goesOn                     ? uint8_t(0)
                                                                 : old & ~ends & VOTE_WORD_END;
            if (toggled) {
                AddObjFromRes(behind, 0, 0, 0, toggled, false);
                ends ^= toggled;
            }
            free = changed = run.first + run.count;
            k = std::max(k, free - 1);
        }
    }
    return true;
}
