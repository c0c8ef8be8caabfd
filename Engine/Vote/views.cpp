// Two linked results cut into stretches that agree and stretches that differ.
//
// Objects that differ are marked with everything they are linked to, and their words with all words linked to these. So a
// stretch without marks is linked only with a stretch without marks, and both sides can be walked together.
#include <algorithm>
#include <atomic>

#include "qvkit/vote.h"

// ---- marks ----

void CGetVSync::mergeVRes(CVoteSync *sync)
{
    struct Entry {
        CVSyncArray *links, *back;
        uint32_t object;
    };
    CVSyncArray &a = sync->GetArray(sync->GetResultA()), &b = sync->GetArray(sync->GetResultB());
    std::vector<Entry> open;
    for (auto [links, back] : {std::pair(&a, &b), std::pair(&b, &a)})
        for (uint32_t i = 0; i < links->objects; ++i)
            if (links->GetDiff(i) & DIFF_ANY) {
                links->ranges[i].difference |= DIFF_GROUP;
                open.push_back({links, back, i});
            }
    while (!open.empty()) {
        Entry entry = open.back();
        open.pop_back();
        for (uint32_t k = 0; k < entry.links->GetSyncNum(entry.object); ++k) {
            uint32_t partner = entry.links->GetFirstItem(entry.object)[k];
            differin_t &difference = entry.back->ranges[partner].difference;
            if (difference & DIFF_GROUP)
                continue;
            difference |= DIFF_GROUP;
            open.push_back({entry.back, entry.links, partner});
        }
    }
}

void CGetWSync::signWord(tagHASH *ranges, const CVoteRes &result, uint32_t object)
{
    uint32_t end = object;
    for (uint32_t i = result.GetWord(&end); i < end; ++i)
        ranges[i].difference |= DIFF_WORD;
}

namespace {

// The words of one side that differ.
class DifferingWords {
public:
    DifferingWords(const CVoteRes &result, CVSyncArray &links) : result_(result), links_(links), marked_(links.objects)
    {
    }

    // The word's objects, or none when it was marked before.
    void mark(uint32_t object, std::vector<uint32_t> &objects)
    {
        if (marked_[object])
            return;
        CGetWSync::signWord(links_.ranges.data(), result_, object);
        uint32_t end = object;
        for (uint32_t i = result_.GetWord(&end); i < end; ++i) {
            marked_[i] = true;
            objects.push_back(i);
        }
    }

    const CVSyncArray &links() const { return links_; }

private:
    const CVoteRes &result_;
    CVSyncArray &links_;
    std::vector<bool> marked_;
};

void mark_partners(const DifferingWords &from, std::vector<uint32_t> &open, DifferingWords &to,
                   std::vector<uint32_t> &found)
{
    for (uint32_t object : open)
        for (uint32_t k = 0; k < from.links().GetSyncNum(object); ++k)
            to.mark(from.links().GetFirstItem(object)[k], found);
    open.clear();
}

} // namespace

void CGetWSync::mergeWRes(CVoteSync *sync)
{
    DifferingWords a(*sync->GetResultA(), sync->GetArray(sync->GetResultA()));
    DifferingWords b(*sync->GetResultB(), sync->GetArray(sync->GetResultB()));
    std::vector<uint32_t> openA, openB;
    for (uint32_t i = 0; i < a.links().objects; ++i)
        if (a.links().GetDiff(i) & (DIFF_GROUP | DIFF_WORD))
            a.mark(i, openA);
    for (uint32_t i = 0; i < b.links().objects; ++i)
        if (b.links().GetDiff(i) & (DIFF_GROUP | DIFF_WORD))
            b.mark(i, openB);
    while (!openA.empty() || !openB.empty()) {
        mark_partners(a, openA, b, openB);
        mark_partners(b, openB, a, openA);
    }
}

// ---- parts ----

namespace {

// One side of the walk.
struct Walk {
    const CVoteRes &result;
    const CVSyncArray &links;
    uint32_t at = 0;
    differin_t differences = 0;
    uint32_t reach = 0; // behind the last partner of what was taken since start()

    bool done() const { return at >= links.objects; }
    bool marked(differin_t mask) const { return !done() && links.GetDiff(at) & mask; }
    bool ended_word() const { return at && result[at - 1].Has(VOTE_WORD_END); }

    void start()
    {
        differences = 0;
        reach = 0;
    }
    void take()
    {
        differences |= links.GetDiff(at);
        for (uint32_t k = 0; k < links.GetSyncNum(at); ++k)
            reach = std::max(reach, links.GetFirstItem(at)[k] + 1);
        ++at;
    }
    void take_marked(differin_t mask)
    {
        while (marked(mask))
            take();
    }
    void take_to(uint32_t end)
    {
        while (at < end && !done())
            take();
    }
    void take_word(differin_t mask)
    {
        while (marked(mask)) {
            take();
            if (ended_word())
                break;
        }
    }
};

// The next objects of both sides that are linked with nothing else.
void take_common(Walk &a, Walk &b)
{
    a.start();
    b.start();
    a.take();
    b.take();
    while ((b.at < a.reach && !b.done()) || (a.at < b.reach && !a.done())) {
        b.take_to(a.reach);
        a.take_to(b.reach);
    }
}

} // namespace

void CGetVSync::start(CVoteSync &sync)
{
    if (!sync.GetResultA() || !sync.GetResultB() || sync.GetArray(sync.GetResultA()).ranges.empty() ||
        sync.GetArray(sync.GetResultB()).ranges.empty())
        throw VOTE_POINTER_INVALID;
    static std::atomic<uint64_t> views;
    sync_ = &sync;
    serial_ = ++views;
}

void CGetVSync::addPart(uint32_t startA, uint32_t startB, uint32_t endA, uint32_t endB, differin_t a, differin_t b)
{
    borders_.insert(borders_.end(), {startA, startB, endA, endB});
    differences_.insert(differences_.end(), {a, b});
}

// The last part has only an agreeing stretch.
void CGetVSync::close()
{
    uint32_t endA = sync_->GetResultA()->GetObjNum(), endB = sync_->GetResultB()->GetObjNum();
    addPart(endA, endB, endA, endB, 0, 0);
}

void CGetVSync::makemergearray(differin_t mask)
{
    Walk a{*sync_->GetResultA(), sync_->GetArray(sync_->GetResultA())};
    Walk b{*sync_->GetResultB(), sync_->GetArray(sync_->GetResultB())};
    while (!a.done() || !b.done()) {
        while (!a.done() && !b.done() && !a.marked(mask) && !b.marked(mask))
            take_common(a, b);
        uint32_t startA = a.at, startB = b.at;
        a.start();
        b.start();
        a.take_marked(mask);
        b.take_marked(mask);
        if (a.at == startA && b.at == startB) { // one side has ended
            a.take_to(a.links.objects);
            b.take_to(b.links.objects);
        }
        if (a.at != startA || b.at != startB)
            addPart(startA, startB, a.at, b.at, a.differences, b.differences);
    }
    close();
}

// Words that agree end with a part of their own. A differing stretch has whole words and everything that they are linked
// to; words without any partner stand alone.
void CGetWSync::makemergeWarray()
{
    Walk a{*sync_->GetResultA(), sync_->GetArray(sync_->GetResultA())};
    Walk b{*sync_->GetResultB(), sync_->GetArray(sync_->GetResultB())};
    while (!a.done() || !b.done()) {
        while (!a.done() && !b.done() && !a.marked(DIFF_WORD) && !b.marked(DIFF_WORD)) {
            take_common(a, b);
            if (b.ended_word())
                addPart(a.at, b.at, a.at, b.at, 0, 0);
        }
        const uint32_t startA = a.at, startB = b.at;
        a.start();
        b.start();
        a.take_word(DIFF_WORD);
        b.take_word(DIFF_WORD);
        while ((b.at < a.reach && !b.done()) || (a.at < b.reach && !a.done())) {
            if (b.at < a.reach) {
                b.take_to(a.reach);
                if (!b.ended_word())
                    b.take_word(DIFF_WORD);
            }
            if (a.at < b.reach) {
                a.take_to(b.reach);
                if (!a.ended_word())
                    a.take_word(DIFF_WORD);
            }
        }
        if (a.at == startA && b.at == startB) {
            a.take_to(a.links.objects);
            b.take_to(b.links.objects);
        } else if (a.at != startA && !a.reach) {
            b.at = startB;
            b.differences = 0;
        } else if (b.at != startB && !b.reach) {
            a.at = startA;
            a.differences = 0;
        }
        if (a.at != startA || b.at != startB)
            addPart(startA, startB, a.at, b.at, a.differences, b.differences);
    }
    close();
}

CGetVSync::CGetVSync(CVoteSync &sync)
{
    start(sync);
    makemergearray(DIFF_GROUP);
}

CGetWSync::CGetWSync(CVoteSync &sync)
{
    start(sync);
    makemergeWarray();
}

CGetVWSync::CGetVWSync(CVoteSync &sync)
{
    start(sync);
    makemergearray(DIFF_WORD);
}

uint32_t CGetVSync::GetSame(uint32_t part, const CVoteRes &result, uint32_t &count) const
{
    size_t side = &result == sync_->GetResultB();
    uint32_t start = part ? borders_[size_t(part) * 4 - 2 + side] : 0;
    count = borders_[size_t(part) * 4 + side] - start;
    return start;
}

uint32_t CGetVSync::GetDiff(uint32_t part, const CVoteRes &result, uint32_t &count) const
{
    size_t side = &result == sync_->GetResultB();
    uint32_t start = borders_[size_t(part) * 4 + side];
    count = borders_[size_t(part) * 4 + 2 + side] - start;
    return start;
}

bool CGetVSync::GetDiffOr(differin_t mask, uint32_t &part) const
{
    for (size_t k = part; k * 2 < differences_.size(); ++k)
        if ((differences_[k * 2] | differences_[k * 2 + 1]) & mask) {
            part = uint32_t(k);
            return true;
        }
    return false;
}

bool CGetVSync::GetDiffAnd(differin_t mask, uint32_t &part) const
{
    for (size_t k = part; k * 2 < differences_.size(); ++k)
        if ((differences_[k * 2] & mask) == mask || (differences_[k * 2 + 1] & mask) == mask) {
            part = uint32_t(k);
            return true;
        }
    return false;
}

differin_t CGetVSync::GetDiffType(uint32_t part) const
{
    return differences_[size_t(part) * 2] | differences_[size_t(part) * 2 + 1];
}

namespace {

template <class View>
View &made(std::unique_ptr<View> &view, CVoteSync &sync)
{
    if (!view)
        view = std::make_unique<View>(sync);
    return *view;
}

} // namespace

CVoteSync::operator CGetVSync &() { return made(objects_, *this); }
CVoteSync::operator CGetWSync &() { return made(words_, *this); }
CVoteSync::operator CGetVWSync &() { return made(differingWords_, *this); }
