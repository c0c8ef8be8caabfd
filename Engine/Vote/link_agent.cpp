// Text that two engines read in different orders.
//
// The link expert says which order is right. This result then takes the new order, with what was missing, or stays as it is
// but for words that only the other engine read well. Where both orders may stand, the better words win.
#include <algorithm>

#include "Vote/Link/side.h"
#include "qvkit/voteagents.h"

using voting::link::Box;
using voting::link::ENDS;

using Numbers = std::vector<uint32_t>;

CVoteAgent *CreateLinkAgent(void) { return new (std::nothrow) CLinkAgent; }

void CLinkAgent::Free()
{
    sync_ = nullptr;
    CVoteAgent::Free();
}

bool CLinkAgent::isKeep(const CVoteObj *objects, uint32_t count)
{
    return std::any_of(objects, objects + count,
                       [](const CVoteObj &object) { return object.marks & (VOTE_MARK_1 | VOTE_MARK_2); });
}

namespace {

// Places where a text jumps in the other engine's reading.
uint32_t jumps_in(const CVSyncArray &links, const Numbers &order)
{
    uint32_t jumps = 0, last = VOTE_NONE;
    for (uint32_t object : order) {
        const uint32_t count = links.GetSyncNum(object);
        if (!count)
            continue;
        const uint32_t *partners = links.GetFirstItem(object);
        jumps += last != VOTE_NONE && partners[0] != last && partners[0] != last + 1;
        last = partners[count - 1];
    }
    return jumps;
}

// Places where a line goes on over a wide gap, as it does when columns are read across. The order is that of the objects
// [first, first + count); the first of the ends changes those of the object before them.
uint32_t gaps_in(const CVoteRes &result, uint32_t first, uint32_t count, const Numbers &order, const Numbers &ends)
{
    constexpr int64_t WIDE = 5; // heights of a letter
    const uint32_t objects = result.GetObjNum();
    uint32_t gaps = 0, last = first - 1;
    for (size_t i = 0; i <= order.size(); ++i) {
        const uint32_t next = i < order.size() ? order[i] : first + count;
        if (last < objects && next < objects && !((i ? ends[i] : ends[0] ^ result[last].flags) & VOTE_LINE_END)) {
            const CVoteObj &a = result[last], &b = result[next];
            gaps += int64_t(b.left) - a.left - a.width > WIDE * std::max(a.height, b.height);
        }
        last = next;
    }
    return gaps;
}

} // namespace

bool CLinkAgent::DoAgent(CVoteSync &sync, CVoteRes *result)
{
    const CVSyncArray &links = Begin(sync, result);
    sync_ = &sync;
    const CGetWSync &parts = sync;
    const int32_t side = result == sync.GetResultA() ? 1 : 2;
    for (uint32_t part = 0; parts.GetDiffOr(DIFF_ORDER | DIFF_ORDER_INSIDE, part); ++part) {
        uint32_t count, otherCount;
        const uint32_t first = parts.GetDiff(part, *result, count);
        parts.GetDiff(part, *other_, otherCount);
        if (!count || !otherCount)
            continue;
        const CVLinkExpert link(parts, part);
        Numbers order, ends;
        const int32_t good = link.WhichIndexOrderGood(order, ends);
        if (good == 0) {
            compareWords(link);
            continue;
        }
        Numbers old, oldEnds = {0};
        for (uint32_t i = first; i < first + count; ++i) {
            old.push_back(i);
            oldEnds.push_back((*result)[i].flags & ENDS);
        }
        link.GetIndex(side, order);
        link.GetPrevFlag(side, ends);
        // Lines that were taken apart and mixed are worse than lines in the wrong order.
        if (good == side || jumps_in(links, order) > jumps_in(links, old) || tearsWord(first, count, order) ||
            gaps_in(*result, first, count, order, ends) > gaps_in(*result, first, count, old, oldEnds)) {
            oldEnds.erase(oldEnds.begin());
            changeOrderinRes(first, count, old, oldEnds);
        } else
            rebuild(link, side, first, order, ends);
    }
    return true;
}

// Whether the new order parts the letters of a word that both engines read alike.
bool CLinkAgent::tearsWord(uint32_t first, uint32_t count, const Numbers &order) const
{
    Numbers places(count, VOTE_NONE);
    for (uint32_t i = 0; i < order.size(); ++i)
        if (order[i] >= first && order[i] - first < count)
            places[order[i] - first] = i;
    const auto follows = [&](uint32_t object) { // also when both are gone
        const uint32_t place = places[object - first], before = places[object - 1 - first];
        return place == before ? place == VOTE_NONE : before != VOTE_NONE && place == before + 1;
    };
    for (uint32_t object = first, end; object < first + count; object = end) {
        end = object;
        const uint32_t start = result_->GetWord(&end);
        if (start < first || end > first + count || sync_->EqualWord(result_, start) == VOTE_NONE)
            continue;
        for (uint32_t i = start + 1; i < end; ++i)
            if (!follows(i))
                return true;
    }
    return false;
}

void CLinkAgent::changeEnds(uint32_t behind, uint32_t ends)
{
    if (ends && behind)
        AddObjFromRes(behind, 0, 0, 0, ends, false);
}

// The new order fills the places of the old objects, but for those that are deleted.
void CLinkAgent::rebuild(const CVLinkExpert &link, int32_t side, uint32_t first, const Numbers &order,
                         const Numbers &ends)
{
    changeEnds(first, ends[0]);
    CVLinkExpert::Insertion insertion;
    for (uint32_t i = 0; link.GetInsert(side, i, insertion); ++i) {
        AddObjFromRes(insertion.position, 0, insertion.sourceFirst, insertion.sourceCount, 0, false);
        changeEnds(insertion.position, insertion.flags);
    }
    auto nextObject = order.begin();
    auto nextEnds = ends.begin() + 1;
    const auto fill = [&](uint32_t count) {
        changeOrderinRes(first, count, Numbers(nextObject, nextObject + count), Numbers(nextEnds, nextEnds + count));
        nextObject += count;
        nextEnds += count;
        first += count;
    };
    CVLinkExpert::Deletion deletion;
    for (uint32_t i = 0; link.GetDelete(side, i, deletion); ++i) {
        if (deletion.first > first)
            fill(deletion.first - first);
        AddObjFromRes(deletion.first, deletion.count, VOTE_NONE, 0, 0, false);
        first = deletion.first + deletion.count;
    }
    if (nextObject != order.end())
        fill(uint32_t(order.end() - nextObject));
}

void CLinkAgent::compareWords(const CVLinkExpert &link)
{
    for (uint32_t i = link.CheckWordOn(); i-- > 0;) {
        CVLinkExpert::Words words;
        const bool better = link.BetterWords(i, words);
        if (words.result == result_) {
            if (better)
                AddObjFromRes(words.first, words.count, 0, 0, 0, false);
            else
                AddDNObjFromRes(words.first, words.count, words.otherFirst, words.otherCount);
            continue;
        }
        if (!better) {
            AddDNObjFromRes(words.otherFirst, words.otherCount, words.first, words.count);
            continue;
        }
        Numbers order, ends;
        orderObjsIndexes(order, ends, words.first, words.count, words.otherFirst, words.otherCount);
        if (!makesBetterWords(order, ends, words.otherFirst, words.otherCount) ||
            tearsWord(words.otherFirst, words.otherCount, order)) {
            AddDNObjFromRes(words.otherFirst, words.otherCount, words.first, words.count);
            continue;
        }
        changeEnds(words.otherFirst, ends[0]);
        ends.erase(ends.begin());
        changeOrderinRes(words.otherFirst, words.otherCount, order, ends);
    }
}

// The other engine may read better words because its letters are better, not their order.
bool CLinkAgent::makesBetterWords(const Numbers &order, const Numbers &ends, uint32_t first, uint32_t count) const
{
    CVoteRes ordered;
    ordered.SetImage(result_->GetImage());
    ordered.SetCheck(result_->GetCheck());
    for (size_t i = 0; i < order.size(); ++i) {
        const CVStrI text = (*result_)[order[i]];
        CVoteObj object((*result_)[order[i]]);
        object.flags = uint8_t(ends[i + 1]);
        ordered.Append(object, result_->GetString(text), text.length);
    }
    CVSpellExpert::CVChrStat before, after;
    before.DoChrStat(*result_, first, count);
    after.DoChrStat(ordered, 0, ordered.GetObjNum());
    return after.letterWords + after.digitWords > before.letterWords + before.digitWords;
}

// ---- a new order ----

// An object in its new place.
struct CLinkAgent::Item {
    bool fromOther;
    uint32_t object;
    uint8_t ends;
};

void CLinkAgent::changeOrderinRes(uint32_t first, uint32_t count, const Numbers &order, const Numbers &ends)
{
    std::vector<Item> items;
    for (uint32_t start = 0, end; start < order.size(); start = end) {
        for (end = start + 1; end < order.size() && order[end] == order[end - 1] + 1; ++end)
            ;
        addRun(items, order.data() + start, ends.data() + start, end - start);
    }
    for (uint32_t i = 0; i < items.size(); ++i) {
        const Item &item = items[i];
        const uint32_t at = first + std::min(i, count), replaced = i < count;
        if (item.fromOther) {
            AddObjFromRes(at, replaced, item.object, 1, 0, false);
            continue;
        }
        CVoteObj object((*result_)[item.object]);
        if (item.object == at && replaced && (object.flags & ENDS) == item.ends)
            continue; // it stays
        const CVStrI text = (*result_)[item.object];
        object.flags = uint8_t((object.flags & ~ENDS) | item.ends);
        AddObj(at, replaced, result_->GetString(text), text.length, object, 0);
    }
    if (items.size() < count)
        AddObjFromRes(first + uint32_t(items.size()), count - uint32_t(items.size()), VOTE_NONE, 0, 0, false);
}

// Consecutive objects.
void CLinkAgent::addRun(std::vector<Item> &items, const uint32_t *order, const uint32_t *ends, uint32_t count) const
{
    constexpr differin_t CROSSED = DIFF_ORDER | DIFF_ORDER_LOOSE;
    const CVSyncArray &links = sync_->GetArray(result_);
    const uint32_t first = order[0], end = first + count;
    for (uint32_t at = first; at < end;) {
        if ((links.GetDiff(at) & CROSSED) == CROSSED)
            if (const uint32_t next = addWord(items, at, first, at, end)) {
                at = next;
                continue;
            }
        items.push_back({false, at, uint8_t(ends[at - first])});
        ++at;
    }
}

// Takes the other engine's word for the one around an object that is out of order; answers where this one ends, or 0. The
// two words must be linked with each other from end to end. Items have what was added from `first` to `at`.
uint32_t CLinkAgent::addWord(std::vector<Item> &items, uint32_t object, uint32_t first, uint32_t at, uint32_t end) const
{
    const CVSyncArray &links = sync_->GetArray(result_), &back = sync_->GetArray(other_);
    if (!links.GetSyncNum(object))
        return 0;
    const auto fits = [](const CVSyncArray &from, uint32_t start, uint32_t stop, uint32_t otherStart,
                         uint32_t otherStop) {
        return from.GetSyncNum(start) && from.GetSyncNum(stop - 1) && *from.GetFirstItem(start) == otherStart &&
               from.GetFirstItem(stop - 1)[from.GetSyncNum(stop - 1) - 1] + 1 == otherStop;
    };
    const auto inside = [](const Numbers &sorted, uint32_t start, uint32_t stop) {
        return sorted.front() >= start && sorted.back() < stop;
    };
    uint32_t wordEnd = object, otherEnd = *links.GetFirstItem(object);
    const uint32_t word = result_->GetWord(&wordEnd), other = other_->GetWord(&otherEnd);
    if (word < first || wordEnd > end || !fits(links, word, wordEnd, other, otherEnd) ||
        !fits(back, other, otherEnd, word, wordEnd) || at - word > items.size())
        return 0;
    Numbers own = {object}, partners; // everything that hangs together with the object
    for (bool grows = true; grows;) {
        grows = collectLCindexes(own, partners, links.ranges.data(), links.items.data());
        if (!inside(partners, other, otherEnd))
            return 0;
        grows = grows && collectLCindexes(partners, own, back.ranges.data(), back.items.data());
        if (!inside(own, word, wordEnd))
            return 0;
    }
    if (!CVSpellExpert(*other_).CheckHyphenWord(*other_, other, otherEnd - other) ||
        CVSpellExpert(*result_).CheckHyphenWord(*result_, word, wordEnd - word))
        return 0;
    items.resize(items.size() - (at - word));
    for (uint32_t i = other; i < otherEnd; ++i)
        items.push_back({true, i, 0});
    return wordEnd;
}

// ---- the order of a better reading ----

namespace {

int32_t shared_height(const CVoteObj &a, const CVoteObj &b)
{
    const Box both = Box(a).shared(Box(b));
    return both.empty() ? 0 : both.height();
}

// Whether a line ends between two neighbours: the next one lies further left and lower.
bool line_breaks(const CVoteObj &last, const CVoteObj &next)
{
    return last.left > uint32_t(next.left) + next.width && last.top + last.height * 3u / 4 < next.top;
}

// Lines of the new order. Those without objects come from letters that only this result has.
struct Line {
    uint32_t first; // place in the order
    Box box;
};

// Of several partners the one that stands at the object's height and is not much wider.
uint32_t best_partner(const CVoteRes &result, const uint32_t *partners, uint32_t count, const CVoteObj &object)
{
    uint32_t best = partners[0];
    for (uint32_t i = 1; i < count; ++i) {
        const CVoteObj &one = result[partners[i]];
        if (one.width < 2 * object.width &&
            (shared_height(one, object) > shared_height(result[best], object) || result[best].width > 2 * object.width))
            best = partners[i];
    }
    return best;
}

// An order in the making: objects of a result, and what ends before each of them, and behind the last.
struct NewOrder {
    const CVoteRes &own;
    std::vector<uint32_t> &objects, &ends;

    void insert(size_t place, uint32_t object)
    {
        objects.insert(objects.begin() + ptrdiff_t(place), object);
        ends.insert(ends.begin() + ptrdiff_t(place) + 1, own[object].flags & ENDS);
    }
    bool has(uint32_t object) const { return std::find(objects.begin(), objects.end(), object) != objects.end(); }
};

struct Span {
    uint32_t first, end;
};

// What has a partner stands as the other result has it.
void follow(NewOrder &order, const CVoteRes &other, Span words, const CVSyncArray &links, const CVSyncArray &back,
            Span objects)
{
    const CVoteRes &own = order.own;
    for (uint32_t i = words.first; i < words.end; ++i) {
        if (!back.GetSyncNum(i))
            continue;
        const uint32_t partner = best_partner(own, back.GetFirstItem(i), back.GetSyncNum(i), other[i]);
        if (order.has(partner) || partner < objects.first || partner >= objects.end)
            continue;
        if (back.GetSyncNum(i) == 1 && links.GetSyncNum(partner) > 1) { // it comes with the one at its height
            const uint32_t *items = links.GetFirstItem(partner);
            const uint32_t *best =
                std::max_element(items, items + links.GetSyncNum(partner), [&](uint32_t a, uint32_t b) {
                    return shared_height(other[a], own[partner]) < shared_height(other[b], own[partner]);
                });
            if (*best != i)
                continue;
        }
        order.insert(order.objects.size(), partner);
    }
}

// What nobody else read, line by line.
std::vector<Box> own_lines(const CVoteRes &own, const CVSyncArray &links, Span objects)
{
    std::vector<Box> lines;
    Box line;
    for (uint32_t i = objects.first; i < objects.end; ++i) {
        if (!links.GetSyncNum(i))
            line = line.united(own[i]);
        if ((own[i].Has(VOTE_LINE_END) || i + 1 == objects.end) && !line.empty()) {
            lines.push_back(line);
            line = Box();
        }
    }
    return lines;
}

// The order's lines, with those that only this result has, from top to bottom.
std::vector<Line> lines_of(const NewOrder &order, std::vector<Box> ownLines)
{
    std::vector<Line> lines;
    for (uint32_t i = 0; i < order.objects.size(); ++i) {
        if (!i || order.ends[i] & VOTE_LINE_END)
            lines.push_back({i, Box()});
        lines.back().box = lines.back().box.united(order.own[order.objects[i]]);
    }
    for (size_t line = 0; line < lines.size(); ++line)
        for (size_t i = ownLines.size(); i-- > 0;) {
            const Box box = ownLines[i];
            if (lines[line].box.overlap(box) > 0)
                lines[line].box = lines[line].box.united(box);
            else if (box.top < lines[line].box.top) {
                lines.insert(lines.begin() + ptrdiff_t(line), {lines[line].first, box});
                ++line;
            } else
                continue;
            ownLines.erase(ownLines.begin() + ptrdiff_t(i));
        }
    for (const Box &box : ownLines)
        lines.push_back({uint32_t(order.objects.size()), box});
    return lines;
}

// All others go into the line that they share most with, from left to right.
void add_rest(NewOrder &order, std::vector<Line> lines, Span objects)
{
    const CVoteRes &own = order.own;
    for (uint32_t i = objects.first; i < objects.end; ++i) {
        if (order.has(i))
            continue;
        size_t line = 0;
        for (size_t k = 1; k < lines.size(); ++k)
            if (const int32_t shared = lines[k].box.overlap(own[i]);
                shared > 0 && shared > lines[line].box.overlap(own[i]))
                line = k;
        const uint32_t stop = line + 1 < lines.size() ? lines[line + 1].first : uint32_t(order.objects.size());
        uint32_t place = lines.empty() ? 0 : lines[line].first;
        while (place < stop && own[order.objects[place]].left <= own[i].left)
            ++place;
        order.insert(place, i);
        for (size_t k = line + 1; k < lines.size(); ++k)
            ++lines[k].first;
    }
}

// Words and lines end where the objects' new neighbours say so.
void set_ends(NewOrder &order, Span objects)
{
    constexpr uint32_t WIDE_GAP = 5; // widths of a letter
    const CVoteRes &own = order.own;
    const std::vector<uint32_t> &placed = order.objects;
    std::vector<uint32_t> &ends = order.ends;
    ends.back() |= VOTE_WORD_END;
    const uint32_t first = objects.first;
    if (first && placed[0] != first && !own[first - 1].Has(VOTE_LINE_END) &&
        line_breaks(own[first - 1], own[placed[0]]))
        ends[0] |= VOTE_LINE_END;
    for (size_t i = 0; i + 1 < placed.size(); ++i) {
        const CVoteObj &a = own[placed[i]], &b = own[placed[i + 1]];
        if (a.Has(VOTE_LINE_END) || b.Has(VOTE_LINE_END))
            continue;
        const int64_t space = int64_t(b.left) - a.left - a.width;
        if (!(ends[i + 1] & VOTE_WORD_END)) {
            if (space > int64_t(WIDE_GAP) * std::max(a.width, b.width))
                ends[i + 1] |= VOTE_WORD_END;
        } else if (space > 0 && space * 2 < std::min(a.width, b.width))
            ends[i + 1] &= ~uint32_t(VOTE_WORD_END);
        if (line_breaks(a, b))
            ends[i + 1] |= VOTE_LINE_END;
    }
    if (objects.end < own.GetObjNum() && placed.back() != objects.end - 1 &&
        line_breaks(own[placed.back()], own[objects.end]))
        ends.back() |= VOTE_LINE_END;
}

} // namespace

void CLinkAgent::orderObjsIndexes(Numbers &order, Numbers &ends, uint32_t word, uint32_t wordCount, uint32_t first,
                                  uint32_t count) const
{
    const CVSyncArray &links = sync_->GetArray(result_), &back = sync_->GetArray(other_);
    const Span objects{first, first + count};
    order.clear();
    ends = {0};
    NewOrder made{*result_, order, ends};
    follow(made, *other_, {word, word + wordCount}, links, back, objects);
    add_rest(made, lines_of(made, own_lines(*result_, links, objects)), objects);
    if (!order.empty())
        set_ends(made, objects);
}
