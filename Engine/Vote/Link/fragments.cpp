// Objects become fragments: runs of letters that stand close together, look alike in size and are in or out of order
// together.
#include <algorithm>

#include "Vote/Link/side.h"
#include "chr.h"

namespace voting::link {

// ---- boxes ----

Box Box::shared(const Box &other) const
{
    return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom)};
}

Box Box::united(const Box &other) const
{
    if (other.empty())
        return *this;
    if (empty())
        return other;
    return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
            std::max(bottom, other.bottom)};
}

int32_t Box::overlap(const Box &other) const { return std::min(bottom, other.bottom) - std::max(top, other.top); }

// ---- objects ----

Side::Side(const CGetVSync &view, uint32_t part, const CVoteRes &result)
    : sync_(&view.GetSync()), result_(&result), links_(&view.GetSync().GetArray(&result)),
      lineStarts_(&view.GetSync().GetLineStart(&result)), lineRects_(&view.GetSync().GetLineRects(&result))
{
    uint32_t count;
    first_ = view.GetDiff(part, result, count);
    end_ = first_ + count;
    if (!count || lineStarts_->empty())
        return;
    firstLine_ = pageLine(first_);
    lastLine_ = pageLine(end_ - 1);
    linesStart_ = pageLineStart(firstLine_);
    linesEnd_ = lastLine_ + 1 < pageLines() ? pageLineStart(lastLine_ + 1) : result.GetObjNum();
    collect();
    findLines();
}

uint32_t Side::anchor(uint32_t object) const
{
    while (object-- > 0)
        if (has_partner(object))
            return object;
    return VOTE_NONE;
}

bool Side::is_reject(const CFragment &fragment) const
{
    const CVStrI text = this->text(fragment);
    return text.length == 1 && *codes(text) == CHR_REJECTED;
}

bool Side::is_good_word(uint32_t object) const
{
    uint32_t end = object;
    const uint32_t start = result_->GetWord(&end);
    return sync_->EqualWord(result_, start) != VOTE_NONE ||
           CVSpellExpert(*result_).CheckHyphenWord(*result_, start, end - start);
}

// ---- fragments ----

namespace {

// A narrow letter may lie under the arm of a wide one, a wide one hardly over a narrow one.
bool lie_beside(const CVoteObj &wide, const CVoteObj &narrow, int32_t shared)
{
    return int32_t(wide.width) * 10 <= int32_t(narrow.width) * 21 ||
           (int32_t(wide.width) - shared) * 10 <= int32_t(narrow.width) * 12;
}

bool fit_together(const CVoteObj &last, const CVoteObj &next)
{
    constexpr int32_t LETTER = 8, SMALL_LETTER = 7; // pixels of height; less is a dot or a speck
    const Box a(last), b(next);
    const int32_t larger = std::max(a.height(), b.height()), smaller = std::min(a.height(), b.height());
    const auto wide = [](const Box &box) { return box.width() * 10 > box.height() * 18; };
    if (wide(a) || wide(b) || b.left - a.right > b.height() / 4 || -a.overlap(b) > larger / 2)
        return false;
    const int32_t shared = std::min(a.right, b.right) - std::max(a.left, b.left);
    if (smaller >= LETTER && shared > 0 && !(lie_beside(next, last, shared) && lie_beside(last, next, shared)))
        return false;
    return (smaller < SMALL_LETTER || smaller * 3 >= larger * 2) && a.left + b.width() / 2 <= b.right;
}

} // namespace

bool Side::continues(const CFragment &fragment, uint32_t last, uint32_t next) const
{
    constexpr differin_t OUT_OF_ORDER = DIFF_ORDER | DIFF_ALONE;
    const CVoteRes &objects = *result_;
    const differin_t difference = links_->GetDiff(next), first = links_->GetDiff(fragment.first);
    return !(objects[last].flags & ENDS) &&
           !((objects[next].marks ^ objects[fragment.first].marks) & VOTE_MARK_DROP_CAP) &&
           !(difference & OUT_OF_ORDER) == !(first & OUT_OF_ORDER) && !((difference ^ first) & DIFF_ORDER_INSIDE) &&
           fit_together(objects[last], objects[next]);
}

void Side::collect()
{
    uint8_t before = first_ ? (*result_)[first_ - 1].flags & ENDS : 0;
    for (uint32_t i = first_; i < end_;) {
        CFragment fragment;
        fragment.first = i;
        fragment.box = (*result_)[i];
        fragment.before = before;
        fragment.difference = links_->GetDiff(i) & (DIFF_ORDER | DIFF_ORDER_INSIDE | DIFF_ALONE);
        while (++i < end_ && continues(fragment, i - 1, i))
            fragment.box = fragment.box.united((*result_)[i]);
        fragment.count = i - fragment.first;
        before = fragment.after = (*result_)[i - 1].flags & ENDS;
        fragments.push_back(fragment);
    }
}

uint32_t Side::holder(uint32_t object) const
{
    for (size_t i = fragments.size(); i-- > 0;)
        if (object >= fragments[i].first && object < fragments[i].end())
            return uint32_t(i);
    return VOTE_NONE;
}

bool Side::connect(const Side &other, const CFragment &fragment, Group &group) const
{
    Group found;
    uint32_t known = VOTE_NONE; // neighbours are mostly linked with one fragment
    for (uint32_t i = fragment.first; i < fragment.end(); ++i)
        for (uint32_t k = 0; k < other.links().GetSyncNum(i); ++k) {
            const uint32_t partner = other.links().GetFirstItem(i)[k];
            if (known != VOTE_NONE && partner >= fragments[known].first && partner < fragments[known].end())
                continue;
            known = holder(partner);
            if (known != VOTE_NONE)
                found.push_back(known);
        }
    std::sort(found.rbegin(), found.rend());
    for (uint32_t place : found)
        if (std::find(group.begin(), group.end(), place) == group.end())
            group.push_back(place);
    return !group.empty();
}

Box Side::box_of(const Group &group) const
{
    Box box;
    for (uint32_t place : group)
        box = box.united(fragments[place].box);
    return box;
}

uint32_t Side::largest(const Group &group) const
{
    return *std::max_element(group.begin(), group.end(),
                             [&](uint32_t a, uint32_t b) { return fragments[a].box.area() < fragments[b].box.area(); });
}

void Side::settle(const Group &group, CFragment::Status status)
{
    for (uint32_t place : group)
        if (fragments[place].status == CFragment::OPEN)
            fragments[place].status = status;
}

} // namespace voting::link
