// Links between the objects of two results that cover the same place on the page.
//
// Engines cut a page into different shapes, in different numbers and sometimes in another order, so nothing is compared
// by position in the text. An object is linked to every object of the other result that shares half of the smaller box;
// it is looked for only on lines that meet the object's own line.
#include <algorithm>
#include <ctime>
#include <utility>

#include "Ground/stop_point.h"
#include "Vote/text.h"

// ---- partners ----

void CVSyncArray::Alloc(uint32_t count)
{
    objects = count;
    ranges.clear();
    items.clear();
    ranges.reserve(size_t(count) + 2);
    items.reserve(size_t(count) + count / 2 + 1);
}

void CVSyncArray::Grow() { items.reserve(items.capacity() + (objects >= 32 ? objects / 2 : 16)); }

void CVSyncArray::NewHash() { ranges.push_back({uint32_t(items.size()), 0}); }

void CVSyncArray::InsertInCurr(uint32_t partner, uint32_t left, const CVoteRes &other)
{
    auto at = items.end(), first = items.begin() + ranges.back().first;
    while (at != first && other[at[-1]].left > left)
        --at;
    items.insert(at, partner);
}

void CVSyncArray::Append(const CVSyncArray &source, uint32_t first, uint32_t count, uint32_t delta)
{
    for (uint32_t i = first; i < first + count; ++i) {
        NewHash();
        ranges.back().difference = source.GetDiff(i);
        for (uint32_t k = source.ranges[i].first; k < source.ranges[i + 1].first; ++k)
            items.push_back(source.items[k] + delta);
    }
}

// The last entry makes "the first partner of the object behind the last one" the other result's end.
void CVSyncArray::Close(uint32_t otherObjects)
{
    while (ranges.size() < size_t(objects) + 2)
        NewHash();
    items.push_back(otherObjects);
}

uint32_t CVSyncArray::IsItemInArr(uint32_t object, uint32_t partner) const
{
    for (uint32_t k = ranges[object].first; k < ranges[object + 1].first; ++k)
        if (items[k] == partner)
            return k - ranges[object].first;
    return VOTE_NONE;
}

// ---- lines ----

void CVoteSync::Side::findLines(const CVoteRes &result)
{
    constexpr uint32_t FAR = 0xFFFFFFFF;
    const auto nothing = [] {
        CVRect rect;
        rect.left = rect.top = FAR;
        return rect;
    };
    *this = {};
    CVRect rect = nothing();
    for (uint32_t i = 0; i < result.GetObjNum(); ++i) {
        rect.Union(rect, result[i]);
        if (!result[i].Has(VOTE_LINE_END))
            continue;
        lineStarts.push_back(linesEnd);
        lineRects.push_back(rect);
        rect = nothing();
        uint16_t width = 0;
        for (; linesEnd <= i; ++linesEnd) {
            byLeft.push_back(linesEnd);
            width = std::max(width, result[linesEnd].width);
        }
        widest.push_back(width);
        std::stable_sort(byLeft.begin() + lineStarts.back(), byLeft.end(),
                         [&](uint32_t a, uint32_t b) { return result[a].left < result[b].left; });
    }
    links.Alloc(result.GetObjNum());
}

uint32_t CVoteSync::Side::lineEnd(uint32_t line) const
{
    return line + 1 < lineStarts.size() ? lineStarts[line + 1] : linesEnd;
}

uint32_t CVoteSync::Side::lineOf(uint32_t object) const
{
    auto behind = std::upper_bound(lineStarts.begin(), lineStarts.end(), object);
    return behind == lineStarts.begin() ? 0 : uint32_t(behind - lineStarts.begin()) - 1;
}

void CVoteSync::GetLine(const CVoteRes *result, uint32_t object, uint32_t *start, uint32_t *end, uint32_t *line) const
{
    if (object >= result->GetObjNum())
        throw VOTE_ARRAYINDEX_INVALID;
    const Side &lines = side(result);
    *line = lines.lineOf(object);
    *start = lines.lineStarts.empty() ? 0 : lines.lineStarts[*line];
    *end = *line + 1 < lines.lineStarts.size() ? lines.lineStarts[*line + 1] : result->GetObjNum();
}

// ---- linking ----

bool CVoteSync::IsRectsOverlapped(const CVRect *a, const CVRect *b)
{
    CVRect shared;
    return shared.Intersect(*a, *b) && shared.GetArea() >= std::min(a->GetArea(), b->GetArea()) / 2;
}

void CVoteSync::link(Side &from, const CVoteRes &result, const Side &to, const CVoteRes &other, uint32_t first,
                     uint32_t count)
{
    std::vector<uint32_t> lines; // of the other result that meet the current one
    uint32_t lineEnd = 0;
    for (uint32_t i = first; i < first + count; ++i) {
        if (i >= lineEnd || i == first) {
            stop_point();
            lines.clear();
            uint32_t line = from.lineOf(i);
            lineEnd = i < from.linesEnd ? from.lineEnd(line) : VOTE_NONE;
            CVRect shared;
            for (uint32_t k = 0; k < to.lineRects.size() && i < from.linesEnd; ++k)
                if (shared.Intersect(from.lineRects[line], to.lineRects[k]))
                    lines.push_back(k);
        }
        from.links.NewHash();
        const CVRect box = result[i];
        for (uint32_t line : lines) {
            const uint32_t reach = box.left - std::min<uint32_t>(box.left, to.widest[line]);
            auto end = to.byLeft.begin() + to.lineEnd(line);
            auto at = std::lower_bound(to.byLeft.begin() + to.lineStarts[line], end, reach,
                                       [&](uint32_t object, uint32_t left) { return other[object].left < left; });
            for (; at != end && other[*at].left < box.right; ++at) {
                const CVRect partner = other[*at];
                if (IsRectsOverlapped(&box, &partner))
                    from.links.InsertInCurr(*at, partner.left, other);
            }
        }
    }
}

void CVoteSync::dropViews()
{
    objects_.reset();
    words_.reset();
    differingWords_.reset();
}

void CVoteSync::Free()
{
    dropViews();
    resultA_ = resultB_ = nullptr;
    a_ = {}, b_ = {};
}

void CVoteSync::Initialize(const CVoteRes *a, const CVoteRes *b)
{
    Free();
    resultA_ = a, resultB_ = b;
    a_.findLines(*a);
    b_.findLines(*b);
}

void CVoteSync::Syncronize(const CVoteRes *a, const CVoteRes *b)
{
    Initialize(a, b);
    SyncronizeFrom(0, a->GetObjNum(), 0, b->GetObjNum());
    CloseSynchronize();
}

void CVoteSync::SyncronizeFrom(uint32_t firstA, uint32_t countA, uint32_t firstB, uint32_t countB)
{
    link(a_, *resultA_, b_, *resultB_, firstA, countA);
    link(b_, *resultB_, a_, *resultA_, firstB, countB);
}

void CVoteSync::Append(const CVoteSync &source, uint32_t firstA, uint32_t countA, uint32_t firstB, uint32_t countB)
{
    uint32_t shiftA = uint32_t(a_.links.ranges.size()) - firstA, shiftB = uint32_t(b_.links.ranges.size()) - firstB;
    a_.links.Append(source.a_.links, firstA, countA, shiftB);
    b_.links.Append(source.b_.links, firstB, countB, shiftA);
}

namespace {

void keep_only(CVSyncArray &links, const std::vector<uint32_t> &only, const std::vector<uint32_t> &onlyThere)
{
    const uint32_t otherEnd = links.items.back();
    uint32_t kept = 0;
    for (uint32_t i = 0; i < links.objects; ++i) {
        const uint32_t first = std::exchange(links.ranges[i].first, kept), end = links.ranges[i + 1].first;
        for (uint32_t k = first; k < end; ++k) {
            const uint32_t partner = links.items[k];
            if ((only[i] == VOTE_NONE || only[i] == partner) &&
                (onlyThere[partner] == VOTE_NONE || onlyThere[partner] == i))
                links.items[kept++] = partner;
        }
    }
    for (size_t i = links.objects; i < links.ranges.size(); ++i)
        links.ranges[i].first = kept;
    links.items.resize(kept);
    links.items.push_back(otherEnd);
}

} // namespace

uint32_t CVoteSync::EqualWord(const CVoteRes *result, uint32_t first) const
{
    const CVoteRes *there;
    const CVSyncArray &links = GetArray(result, &there), &back = GetArray(there);
    const auto is_equal = [&](uint32_t partner) {
        for (uint32_t i = first, k = partner; i < result->GetObjNum() && k < there->GetObjNum(); ++i, ++k) {
            const bool ends = (*result)[i].Has(VOTE_WORD_END);
            if (!voting::same(voting::text_of(*result, i, 1), voting::text_of(*there, k, 1)) ||
                ends != (*there)[k].Has(VOTE_WORD_END) || links.IsItemInArr(i, k) == VOTE_NONE ||
                back.IsItemInArr(k, i) == VOTE_NONE)
                return false;
            if (ends)
                return true;
        }
        return false;
    };
    for (uint32_t k = 0; k < links.GetSyncNum(first); ++k) {
        const uint32_t partner = links.GetFirstItem(first)[k];
        if ((!partner || (*there)[partner - 1].Has(VOTE_WORD_END)) && is_equal(partner))
            return partner;
    }
    return VOTE_NONE;
}

// Letters of a word that both results have alike are linked with one another only. Where such a letter's box holds a piece
// of the next word, a repair of that word would otherwise take the letter along.
void CVoteSync::PartEqualWords()
{
    const CVoteRes &a = *resultA_, &b = *resultB_;
    std::vector<uint32_t> onlyA(a.GetObjNum(), VOTE_NONE), onlyB(b.GetObjNum(), VOTE_NONE);
    for (uint32_t first = 0, end; first < a.GetObjNum(); first = end) {
        end = first;
        a.GetWord(&end);
        const uint32_t partner = EqualWord(&a, first);
        for (uint32_t i = first; i < end && partner != VOTE_NONE; ++i) {
            onlyA[i] = partner + i - first;
            onlyB[onlyA[i]] = i;
        }
    }
    keep_only(a_.links, onlyA, onlyB);
    keep_only(b_.links, onlyB, onlyA);
    for (Side *side : {&a_, &b_}) {
        side->order.clear();
        for (tagHASH &range : side->links.ranges)
            range.difference = 0;
    }
    Differ();
}

void CVoteSync::CloseSynchronize()
{
    a_.links.Close(resultB_->GetObjNum());
    b_.links.Close(resultA_->GetObjNum());
}

void CVoteSync::MakeDifferences(CVoteRes *a, CVoteRes *b, int32_t *syncTime, int32_t *totalTime)
{
    std::clock_t start = std::clock();
    Syncronize(a, b);
    *syncTime = int32_t(std::clock() - start);
    Differ();
    *totalTime = int32_t(std::clock() - start);
}

// ---- questions ----

const CVSyncArray &CVoteSync::GetArray(const CVoteRes *result, const CVoteRes **other) const
{
    if (other)
        *other = result == resultA_ ? resultB_ : resultA_;
    return side(result).links;
}

CVSyncArray &CVoteSync::GetArray(const CVoteRes *result, const CVoteRes **other)
{
    return const_cast<CVSyncArray &>(std::as_const(*this).GetArray(result, other));
}

uint32_t CVoteSync::GetSyncPairs(uint32_t first, uint32_t count, const CVoteRes *other, uint32_t &partners) const
{
    const CVSyncArray &links = other == resultB_ ? a_.links : b_.links;
    if (uint64_t(first) + count > links.objects)
        throw VOTE_ARRAYINDEX_INVALID;
    partners = 0;
    if (count) {
        auto from = links.items.begin() + links.ranges[first].first;
        auto to = links.items.begin() + links.ranges[first + count].first;
        if (from == to)
            return VOTE_NONE;
        auto [lowest, highest] = std::minmax_element(from, to);
        partners = *highest + 1 - *lowest;
        return *lowest;
    }
    const CVSyncArray &back = side(other).links;
    uint32_t end = *links.GetFirstItem(first), start = first ? *links.GetFirstItem(first - 1) + 1 : 0;
    if (start < end && back.ranges[start].first == back.ranges[end].first)
        partners = end - start;
    return start;
}

uint32_t CVoteSync::while_nodifferent(uint32_t &a, uint32_t &partnerA, uint32_t endA, uint32_t &b, uint32_t &partnerB,
                                      uint32_t endB, uint32_t limit) const
{
    const auto settle = [](const CVSyncArray &links, uint32_t &object, uint32_t &partner, uint32_t end) {
        for (; object < end && partner >= links.GetSyncNum(object); partner = 0)
            ++object;
        return object < end;
    };
    uint32_t steps = 0;
    while (settle(a_.links, a, partnerA, endA) && settle(b_.links, b, partnerB, endB) && steps < limit &&
           a_.links.GetFirstItem(a)[partnerA] == b && b_.links.GetFirstItem(b)[partnerB] == a)
        ++partnerA, ++partnerB, ++steps;
    return steps;
}
